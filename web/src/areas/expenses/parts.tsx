import { addMonths, formatMoney, formatQty, neither, normalizeText, todayIso } from "../../base";
import type { ExpensePaymentState, ExpenseSummary } from "../../base/api";
import { Badge, Meter, type Tone } from "../../ui";
import { costOf } from "../sales/texts";

const STATES: Record<ExpensePaymentState, [string, Tone]> = {
  pagado: ["Pagado", "success"],
  abonado: ["Abonado", "info"],
  por_pagar: ["Por pagar", "warning"],
  anulado: ["Anulado", "neutral"],
};

export const balanceOf = (expense: ExpenseSummary) =>
  expense.status === "registrado" ? expense.total_minor - expense.paid_minor : 0;

export const isFee = (category: string | undefined) => normalizeText(category ?? "").includes("honorario");

/** What a fee note keeps back is paid with the month's F29. */
export const feeDue = (date: string) => `${addMonths(date.slice(0, 7), 1)}-20`;

/** What is still owed of a fee note is its retention, which has always been less than a fifth. */
export const owesRetention = (expense: ExpenseSummary) =>
  isFee(expense.category) && balanceOf(expense) > 0 && balanceOf(expense) * 5 < expense.total_minor;

export function ExpenseBadge({ expense }: { expense: ExpenseSummary }) {
  const [text, tone] = STATES[expense.payment_state];
  const late = balanceOf(expense) > 0 && !!expense.due_date && expense.due_date < todayIso();
  return <Badge tone={late ? "danger" : tone}>{late ? `${text} · atrasado` : text}</Badge>;
}

/** In place of what follows from the sales, for whoever may not see them. */
export const NEEDS_SALES = "Falta el permiso para ver ventas y costos";

/** Beside the monthly result: what it does not count. */
export const leftOut = (uncosted: number) => `sin contar ${neither("mermas", uncosted > 0 && costOf(uncosted))}`;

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
