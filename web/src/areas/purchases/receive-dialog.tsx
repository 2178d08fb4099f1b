import { useState } from "react";
import { formatQty, todayIso } from "../../base";
import type { PurchaseOrderDetail } from "../../base/api";
import { call } from "../../core/backend";
import { DateField, FormDialog, type LineColumn, LineEditor, useToast } from "../../ui";

interface Arrival {
  key: number;
  description: string;
  pending_milli: number;
  arrived_milli: number | null;
}

const COLUMNS: LineColumn<Arrival>[] = [
  { key: "product", header: "Producto", render: line => line.description },
  { key: "pending", header: "Pendiente", width: "6rem", align: "right", render: line => formatQty(line.pending_milli) },
  { kind: "qty", field: "arrived_milli", header: "Llegó", label: "Cantidad recibida", width: "7rem", optional: true },
];

interface ReceiveOrderProps {
  order: PurchaseOrderDetail;
  onChange(order: PurchaseOrderDetail): void;
  onClose(): void;
}

export function ReceiveOrderDialog({ order, onChange, onClose }: ReceiveOrderProps) {
  const toast = useToast();
  const [date, setDate] = useState<string | null>(todayIso());
  const [lines, setLines] = useState<Arrival[]>(() =>
    order.lines
      .map(line => ({
        key: line.line_no,
        description: line.description,
        pending_milli: line.qty_milli - line.received_milli,
        arrived_milli: line.qty_milli - line.received_milli,
      }))
      .filter(line => line.pending_milli > 0),
  );

  async function receive() {
    const arrived = lines.map(({ key, arrived_milli }) => {
      if (arrived_milli === null) throw new Error("Revisa las cantidades: escribe solo números (0 si no llegó).");
      return { line_no: key, qty_milli: arrived_milli };
    });
    const changed = await call("receive_purchase_order", { uid: order.uid, lines: arrived, date: date ?? "" });
    toast(
      "success",
      changed.status === "recibida"
        ? `${order.number} recibida completa. Stock y costo promedio actualizados.`
        : "Recepción parcial registrada. Stock actualizado.",
    );
    onChange(changed);
    onClose();
  }
  return (
    <FormDialog
      size="lg"
      title={`Recibir mercadería · ${order.number}`}
      action="Confirmar recepción"
      busyAction="Registrando…"
      onSave={receive}
      onClose={onClose}
    >
      <p>Escribe lo que llegó de cada producto. Lo que falte queda pendiente en la orden para una próxima entrega.</p>
      <LineEditor
        fixed
        label="Lo que llegó"
        columns={COLUMNS}
        lines={lines}
        onChange={setLines}
        lineName={line => line.description}
      />
      <div className="columns">
        <DateField label="Fecha de recepción" value={date} onChange={setDate} />
      </div>
    </FormDialog>
  );
}
