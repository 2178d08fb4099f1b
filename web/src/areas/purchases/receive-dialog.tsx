import type { PurchaseOrderDetail } from "../../base/api";
import { call } from "../../core/backend";
import { useToast } from "../../ui";
import { ArrivalsDialog } from "./arrivals-dialog";

interface ReceiveOrderProps {
  order: PurchaseOrderDetail;
  onChange(order: PurchaseOrderDetail): void;
  onClose(): void;
}

export function ReceiveOrderDialog({ order, onChange, onClose }: ReceiveOrderProps) {
  const toast = useToast();
  return (
    <ArrivalsDialog
      title={`Recibir mercadería · ${order.number}`}
      action="Confirmar recepción"
      awaited={order.lines.map(({ line_no, product_uid, description, qty_milli, received_milli }) => ({
        key: line_no,
        description: product_uid ? description : `${description} (sin producto: no entra a bodega)`,
        pending_milli: qty_milli - received_milli,
      }))}
      missing="Revisa las cantidades: escribe solo números (0 si no llegó)."
      onSave={async (arrived, date) => {
        const lines = arrived.map(({ key, ...line }) => ({ line_no: key, ...line }));
        const changed = await call("receive_purchase_order", { uid: order.uid, lines, date });
        const whole = changed.status === "recibida";
        const stocked = order.lines.some(line => line.product_uid);
        toast(
          "success",
          (whole ? `${order.number} recibida completa.` : "Recepción parcial registrada.") +
            (stocked ? ` Stock ${whole ? "y costo promedio actualizados" : "actualizado"}.` : ""),
        );
        onChange(changed);
        onClose();
      }}
      onClose={onClose}
    >
      <p>Escribe lo que llegó de cada producto. Lo que falte queda pendiente en la orden para una próxima entrega.</p>
    </ArrivalsDialog>
  );
}
