import { Redirect } from "../../core/router";

/** The address of the suppliers, or of one, who is shown over the list. */
export default function OpenSupplier({ uid }: { uid?: string }) {
  return <Redirect to={`/compras?tab=proveedores${uid ? `&ver=${uid}` : ""}`} />;
}
