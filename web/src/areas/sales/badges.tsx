import { formatQty } from "../../base";
import type { DispatchRow, QuoteStatus, SaleListRow } from "../../base/api";
import { Badge, type Tone } from "../../ui";
import type { SaleStates } from "../customers/sale-badges";

export const isEffected = (sale: SaleStates) => ["efectuada", "cerrada"].includes(sale.commercial_state);
export const balanceOf = (sale: SaleListRow) => (isEffected(sale) ? sale.total_minor - sale.paid_minor : 0);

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
