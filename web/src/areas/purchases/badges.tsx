import { formatDays, joined, todayIso } from "../../base";
import type { OrderStatus, PurchaseSummary } from "../../base/api";
import { Badge, type Tone } from "../../ui";

const ORDER_STATUS: Record<OrderStatus, [Tone, string]> = {
  borrador: ["info", "Borrador"],
  emitida: ["accent", "Emitida · por recibir"],
  despachada_proveedor: ["accent", "Despachada · por recibir"],
  parcial: ["warning", "Recibida en parte"],
  recibida: ["success", "Recibida"],
  cerrada: ["neutral", "Cerrada"],
  anulada: ["neutral", "Anulada"],
};

export function OrderStatusBadge({ status }: { status: OrderStatus }) {
  const [tone, label] = ORDER_STATUS[status];
  return <Badge tone={tone}>{label}</Badge>;
}

type Payable = Pick<PurchaseSummary, "status" | "payment_state" | "due_date">;

export function PurchaseDocBadge({ document: { status, payment_state, due_date } }: { document: Payable }) {
  if (status === "anulada") return <Badge>Anulado</Badge>;
  if (payment_state === "pagada") return <Badge tone="success">Pagado</Badge>;
  if (due_date && due_date < todayIso()) return <Badge tone="danger">Vencido</Badge>;
  return <Badge tone="warning">{payment_state === "abonada" ? "Abonado · por pagar" : "Por pagar"}</Badge>;
}

type Named = Pick<PurchaseSummary, "doc_kind" | "doc_number">;

/** The supplier's own document, for lists: "Factura 1234"; empty when nothing of it was written down. */
export const documentName = ({ doc_kind, doc_number }: Named) => joined(" ", doc_kind, doc_number);

export const documentTitle = ({ doc_kind, doc_number }: Named) =>
  joined(" ", doc_kind, doc_number && `Nº ${doc_number}`) || "Documento de compra";

/** What is still owed for it. */
export const balanceOf = ({ status, total_minor, paid_minor }: PurchaseSummary) =>
  status === "registrada" ? total_minor - paid_minor : 0;

export const termsText = (days: number) => (days > 0 ? formatDays(days) : "Contado");
