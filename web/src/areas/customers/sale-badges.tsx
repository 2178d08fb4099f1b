import { todayIso } from "../../base";
import type { SaleListRow } from "../../base/api";
import { Badge } from "../../ui";

export type SaleStates = Pick<SaleListRow, "commercial_state" | "payment_state" | "documentation_state" | "due_date">;

export const isDraft = (sale: SaleStates) => ["borrador", "cotizada", "aceptada"].includes(sale.commercial_state);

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
