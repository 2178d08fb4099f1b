import { useState } from "react";
import { formatQty, pluralQty, todayIso } from "../../base";
import type { DispatchRow } from "../../base/api";
import { call } from "../../core/backend";
import { Button, DateField, FormDialog, QtyField, useToast } from "../../ui";

/** Only what is set apart in the warehouse can leave it. */
export const DispatchButton = ({ row, onClick }: { row: DispatchRow; onClick(): void }) => (
  <Button size="sm" variant="secondary" disabled={row.reserved_milli <= 0} onClick={onClick}>
    Despachar
  </Button>
);

interface DispatchDialogProps {
  row: DispatchRow;
  /** Takes everything that is still to dispatch. */
  onDone(pending: DispatchRow[]): void;
  onClose(): void;
}

export function DispatchDialog({ row, onDone, onClose }: DispatchDialogProps) {
  const [quantity, setQuantity] = useState<number | null>(
    row.reserved_milli > 0 ? Math.min(row.pending_milli, row.reserved_milli) : row.pending_milli,
  );
  const [date, setDate] = useState<string | null>(todayIso());
  const toast = useToast();

  async function dispatch() {
    if (!quantity) throw new Error("Escribe la cantidad a despachar.");
    const pending = await call("dispatch_items", { id: row.id, qtyMilli: quantity, date });
    toast("success", `Despachado ${formatQty(quantity)} ${row.unit} de ${row.product_name}.`);
    onDone(pending);
  }
  return (
    <FormDialog once title={`Despachar ${row.sale_number}`} action="Despachar" onSave={dispatch} onClose={onClose}>
      <p>
        {row.product_name} para <strong>{row.customer ?? "cliente ocasional"}</strong>: faltan despachar{" "}
        {formatQty(row.pending_milli)} {row.unit} y hay {pluralQty(row.reserved_milli, "apartado", "apartados")} en
        bodega. Al despachar se descuenta del stock.
      </p>
      <div className="columns">
        <QtyField label="Cantidad a despachar" suffix={row.unit} value={quantity} onChange={setQuantity} autoFocus />
        <DateField label="Fecha" value={date} onChange={setDate} />
      </div>
    </FormDialog>
  );
}
