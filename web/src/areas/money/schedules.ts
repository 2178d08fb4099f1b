import { formatDate, sumOf } from "../../base";
import type { Frequency, RecurringDirection, RecurringItem } from "../../base/api";

export const FREQUENCIES: Record<Frequency, { label: string; perYear: number }> = {
  semanal: { label: "Semanal", perYear: 52 },
  mensual: { label: "Mensual", perYear: 12 },
  bimestral: { label: "Cada 2 meses", perYear: 6 },
  trimestral: { label: "Cada 3 meses", perYear: 4 },
  anual: { label: "Anual", perYear: 1 },
};

export const yearlyAmount = (item: Pick<RecurringItem, "amount_minor" | "frequency">) =>
  item.amount_minor * FREQUENCIES[item.frequency].perYear;

/** Of the active ones, rounded once. */
export function monthlyTotal(items: readonly RecurringItem[], direction: RecurringDirection) {
  const counting = items.filter(item => item.active && item.direction === direction);
  return Math.round(sumOf(counting, yearlyAmount) / 12);
}

export const dayIn = (date: string) => Number(date.slice(8));

export function scheduleText({ frequency, day_of_period, starts_on, ends_on }: RecurringItem) {
  const when =
    frequency === "semanal"
      ? `Cada semana desde ${formatDate(starts_on)}`
      : `${FREQUENCIES[frequency].label}, el día ${day_of_period ?? dayIn(starts_on)}`;
  return ends_on ? `${when} hasta ${formatDate(ends_on)}` : when;
}
