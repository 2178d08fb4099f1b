// Months as payroll and taxes count them, and those whose F29 is declared.
import { addDays, addMonths, lastDayOf } from "../base";
import type { F29Declared, F29Inputs } from "../base/api";
import { refuse } from "./operation";
import { part } from "./state";

interface F29Month {
  inputs: F29Inputs;
  declared: F29Declared | null;
}

export const f29Months = part(() => ({ byPeriod: {} as Record<string, F29Month> }));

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
