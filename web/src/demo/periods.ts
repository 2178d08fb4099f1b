// Months as payroll and taxes count them, and those whose F29 is declared.
import { addDays, addMonths, lastDayOf } from "../base";
import type { F29Declared, F29Inputs, F29Source, TaxDirection } from "../base/api";
import { refuse } from "./operation";
import { part } from "./state";

interface F29Month {
  inputs: F29Inputs;
  declared: F29Declared | null;
  /** Until it is declared again. */
  reopened?: F29Declared | null;
}

/** What a month was declared with, once this many transfers had been noted. */
export interface Declaration {
  period: string;
  at: string;
  amount: number;
  transfers: number;
}

export const f29Months = part(() => ({
  byPeriod: {} as Record<string, F29Month>,
  /** Each time that a month was declared otherwise than before. */
  declarations: [] as Declaration[],
  registers: [] as { period: string; source: F29Source }[],
}));

/** The authority's, which stands for the business's own records. */
export const registerOf = (period: string, direction: TaxDirection) =>
  f29Months.registers.find(one => one.period === period && one.source.direction === direction)?.source;

/**
 * The last declaration of a day's month before something was voided, if it had that with the business's own records.
 * It stands until the month is reopened or declared anew.
 */
export function declaredBetween(noted: string, voided: string, direction: TaxDirection, day: string) {
  const period = day.slice(0, 7);
  const all = f29Months.declarations.filter(one => one.period === period);
  const at = all.filter(one => one.at <= voided).at(-1)?.at;
  if (!at || at < noted || registerOf(period, direction)) return null;
  return { at, stands: at === all.at(-1)!.at && !!f29Months.byPeriod[period]?.declared };
}

export const checkedPeriod = (given: string) =>
  /^2[01]\d\d-(0[1-9]|1[0-2])$/.test(given) ? given : refuse("El período debe tener el formato AAAA-MM.");

/** Once a month's F29 is declared, nothing that it was made from changes. */
export function openPeriod(given: string) {
  if (f29Months.byPeriod[checkedPeriod(given)]?.declared)
    refuse("Este F29 está marcado como declarado: reábrelo para cambiarlo.", "estado");
  return given;
}

/** A day that the month lacks is its last. */
export function dayOfMonth(period: string, day: number) {
  const wanted = addDays(`${period}-01`, Math.min(day, 31) - 1);
  return wanted.startsWith(period) ? wanted : lastDayOf(period);
}

/** What a month owes falls due in the next. Day 0 is none. */
export const dueDate = (period: string, day: number | null) => (day ? dayOfMonth(addMonths(period, 1), day) : null);
