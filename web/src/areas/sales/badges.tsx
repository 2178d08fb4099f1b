import type { DispatchRow, QuoteStatus, SaleListRow, ShipmentStatus } from "../../app/api";
import { Badge, formatQty, type Tone, todayIso } from "../../ui";
import { SHIPMENT_STATUSES } from "./shipment";

type SaleStates = Pick<SaleListRow, "commercial_state" | "payment_state" | "documentation_state" | "due_date">;

export const isDraft = (sale: SaleStates) => ["borrador", "cotizada", "aceptada"].includes(sale.commercial_state);
export const isEffected = (sale: SaleStates) => ["efectuada", "cerrada"].includes(sale.commercial_state);
export const balanceOf = (sale: SaleListRow) => (isEffected(sale) ? sale.total_minor - sale.paid_minor : 0);

function paymentBadge({ payment_state, due_date }: SaleStates) {
  if (payment_state === "pagada") return <Badge tone="success">Pagada</Badge>;
  if (due_date && due_date < todayIso()) return <Badge tone="danger">Atrasada</Badge>;
  return <Badge tone="warning">{payment_state === "abonada" ? "Abonada" : "Por cobrar"}</Badge>;
}

/** What a sale still needs, in short words for lists. */
export function SaleStatusBadges({ sale, compact }: { sale: SaleStates; compact?: boolean }) {
  if (sale.commercial_state === "anulada") return <Badge>Anulada</Badge>;
  if (isDraft(sale)) return <Badge tone="info">Borrador</Badge>;
  return (
    <>
      {paymentBadge(sale)}{" "}
      {sale.documentation_state === "pendiente" && (
        <Badge tone="warning">{compact ? "Pend. doc." : "Pendiente de documentación"}</Badge>
      )}
      {sale.documentation_state === "documentada" && !compact && <Badge>Documentada</Badge>}
    </>
  );
}

const QUOTE_STATUS: Record<QuoteStatus, [Tone, string]> = {
  borrador: ["info", "Borrador"],
  enviada: ["accent", "Enviada"],
  aceptada: ["success", "Aceptada"],
  rechazada: ["neutral", "Rechazada"],
  vencida: ["neutral", "Vencida"],
  convertida: ["success", "Convertida en venta"],
  anulada: ["neutral", "Anulada"],
};

export function QuoteStatusBadge({ status }: { status: QuoteStatus }) {
  const [tone, label] = QUOTE_STATUS[status];
  return <Badge tone={tone}>{label}</Badge>;
}

/** Whether the stock covers what a sale still has to hand over. */
export function DispatchStatusBadge({ row }: { row: DispatchRow }) {
  if (row.missing_milli <= 0) return <Badge tone="success">Listo para despachar</Badge>;
  if (row.reserved_milli <= 0) return <Badge tone="danger">Falta stock</Badge>;
  return (
    <Badge tone="warning">
      Apartado {formatQty(row.reserved_milli)} · faltan {formatQty(row.missing_milli)}
    </Badge>
  );
}

export function ShipmentStatusBadge({ status }: { status: ShipmentStatus }) {
  const { label, tone, icon } = SHIPMENT_STATUSES[status];
  return (
    <Badge tone={tone} icon={icon}>
      {label}
    </Badge>
  );
}
