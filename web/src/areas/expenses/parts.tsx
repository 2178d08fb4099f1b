import { formatMoney, formatQty, todayIso } from "../../base";
import type { ExpenseInsights, ExpensePaymentState, ExpenseSummary } from "../../base/api";
import { Badge, Meter, type Tone } from "../../ui";

const STATES: Record<ExpensePaymentState, [string, Tone]> = {
  pagado: ["Pagado", "success"],
  abonado: ["Abonado", "info"],
  por_pagar: ["Por pagar", "warning"],
  anulado: ["Anulado", "neutral"],
};

export const balanceOf = (expense: ExpenseSummary) =>
  expense.status === "registrado" ? expense.total_minor - expense.paid_minor : 0;

export function ExpenseBadge({ expense }: { expense: ExpenseSummary }) {
  const [text, tone] = STATES[expense.payment_state];
  const late = balanceOf(expense) > 0 && !!expense.due_date && expense.due_date < todayIso();
  return <Badge tone={late ? "danger" : tone}>{late ? `${text} · atrasado` : text}</Badge>;
}

/** In place of what follows from the sales, for whoever may not see them. */
export const NEEDS_SALES = "Falta el permiso para ver ventas y costos";

/** Beside the monthly result, which is without them. */
export const withoutMaterials = ({ avg_materials_minor: materials }: ExpenseInsights) =>
  materials > 0 && `sin contar ${formatMoney(materials)} en materiales y servicios comprados`;

/** "2,5 × $1.990"; null for one unit. */
export const quantityText = (quantity: number, unit: number) =>
  quantity === 1000 ? null : `${formatQty(quantity)} × ${formatMoney(unit)}`;

interface MeterProps {
  value: number;
  max: number;
  label: string;
}

/** Warns as a budget runs out. */
export function SpendingMeter(meter: MeterProps) {
  const used = meter.value / meter.max;
  return <Meter {...meter} tone={used > 1 ? "danger" : used > 0.9 ? "warning" : undefined} />;
}

/** Turns green as a goal is reached. */
export function GoalMeter(meter: MeterProps) {
  const reached = meter.value / meter.max;
  return <Meter {...meter} tone={reached >= 1 ? "success" : reached >= 0.8 ? "warning" : "danger"} />;
}
