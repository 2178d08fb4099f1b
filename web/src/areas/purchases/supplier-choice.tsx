import type { SupplierSummary } from "../../base/api";
import { call } from "../../core/backend";

/** The supplier of a document that is being written. Whoever may not read suppliers knows only his name. */
export type Supplier = Pick<SupplierSummary, "uid" | "name"> & Partial<SupplierSummary>;

/** The supplier that an order or the address names; without him the form still works. */
export const readSupplier = async (uid: string | undefined, name?: string): Promise<Supplier | null> =>
  uid ? call("supplier", { uid }).catch(() => (name ? { uid, name } : null)) : null;

export function chosen(supplier: Supplier | null): Supplier {
  if (!supplier) throw new Error("Elige el proveedor.");
  return supplier;
}
