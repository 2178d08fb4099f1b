import type { ComponentProps } from "react";
import { present, type Some } from "../../base";
import type { TaxDirection } from "../../base/api";
import { call } from "../../core/backend";
import { Notice, ReasonDialog, useLoad } from "../../ui";
import { closedBooks, months } from "./closed-books";

const REMEDIES: Record<TaxDirection, string> = {
  venta:
    "si la venta se deshizo, emite en el SII una nota de crédito con fecha de hoy. Si la entrega fue hace menos de " +
    "seis meses, rebaja el IVA de este mes: agrégala a mano a su F29 (tipo 61) si no importas el registro de ventas.",
  compra:
    "si el proveedor anuló su factura, agrega su nota de crédito (tipo 61) al F29 del mes en que la recibas; " +
    "si solo estaba mal anotada, revisa si debes rectificarlo.",
};

interface ReasonToVoidProps extends ComponentProps<typeof ReasonDialog> {
  /** The days on which it and its payments stand in the books. */
  booked: Some<string>;
  /** The days on which it stands in an F29, and on which side of it. */
  taxed?: Some<string>;
  direction?: TaxDirection;
}

/** Asks why something is voided, and says which months keep it all the same. */
export function ReasonToVoid({ booked, taxed = [], direction = "compra", children, ...dialog }: ReasonToVoidProps) {
  const days = { booked: present(booked), taxed: present(taxed) };
  const { closed = [], declared = [] } = useLoad(() => call("settled_months", days), []).data ?? {};
  return (
    <ReasonDialog {...dialog}>
      <div className="stack">
        <p>{children}</p>
        {closed.length > 0 && <Notice tone="warning">{closedBooks(closed)}</Notice>}
        {declared.length > 0 && (
          <Notice tone="warning">
            El F29 de {months(declared)} ya está declarado y no cambia con esto: {REMEDIES[direction]}
          </Notice>
        )}
      </div>
    </ReasonDialog>
  );
}
