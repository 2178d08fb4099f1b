// Emitted payslips, their contributions and the F29 among the payments to come.
import { outsidePlace } from "../areas/money/accounts";
import { addDays, addMonths, counted, daysBetween, formatMonth, groupBy, sumOf } from "../base";
import type { CalendarItem, Right } from "../base/api";
import { draftOf, taxes } from "./f29";
import { accountOf, money } from "./money";
import { sorted } from "./operation";
import { emittedPayslips } from "./payslips";
import { dueDate, f29Months } from "./periods";
import { previredOperations } from "./previred";
import { clock } from "./state";
import { can } from "./users";

/** A transfer of a duty's very amount may be so many days away from it, and any other one less. */
const [MOST_DAYS_AWAY, MOST_DAYS_AWAY_INEXACT] = [20, 10];
const MOST_DAYS_OVERDUE = 15;

interface Duty {
  /** To see it; none for what is due no more. */
  right: Right | null;
  date: string;
  label: string;
  party: string;
  link: string;
  pending: number;
  /** Person by person; the institutions and the treasury are paid at once. */
  inParts?: boolean;
}

interface Paid {
  date: string;
  amount: number;
  notes: string | null;
}

function payrollDuties(periods: string[]): Duty[] {
  const link = (tab: string, period: string) => `/remuneraciones?tab=${tab}&periodo=${period}`;
  const slips = emittedPayslips().filter(slip => slip.pay_date >= `${periods[0]}-01`);
  const wages = [...groupBy(slips, slip => `${slip.pay_date} ${slip.period}`).values()].flatMap(paid => {
    const { pay_date, period } = paid[0]!;
    const duty = { party: counted(paid.length, "liquidación", "liquidaciones"), inParts: true };
    const label = `Sueldos ${formatMonth(period)}`;
    const [pending, advance] = [sumOf(paid, slip => slip.result.to_pay), sumOf(paid, slip => slip.month.advance)];
    return [
      {
        ...duty,
        right: "remuneraciones.ver" as const,
        date: pay_date,
        label,
        link: link("liquidaciones", period),
        pending,
      },
      // Given in the middle of the month, it had a transfer of its own.
      { ...duty, right: null, date: addDays(pay_date, -15), label, link: "", pending: advance },
    ];
  });
  const contributions = periods.map((period): Duty => {
    const { due_date, payslips, total } = previredOperations.previred({ period });
    return {
      right: "remuneraciones.ver",
      date: due_date ?? dueDate(period, 13)!,
      label: `Previred ${formatMonth(period)}`,
      party: counted(payslips, "liquidación", "liquidaciones"),
      link: link("previred", period),
      pending: total,
    };
  });
  return [...wages, ...contributions];
}

/** A draft that nobody declared in time may have been filed elsewhere. */
function taxDuties(periods: string[]): Duty[] {
  const { today } = clock;
  const months = periods.map(period => ({
    period,
    date: dueDate(period, taxes.profile.due_day ?? 20)!,
    declared: f29Months.byPeriod[period]?.declared,
  }));
  return months
    .filter(({ period, date, declared }) => period <= today.slice(0, 7) && (declared || date >= today))
    .map(({ period, date, declared }) => ({
      right: "contabilidad.ver",
      date,
      label: `F29 ${formatMonth(period)}`,
      party: declared ? "declarado" : "según su borrador de hoy",
      link: `/contabilidad?tab=f29&periodo=${period}`,
      pending: declared ? declared.declared_91 : (draftOf(period).result.codes[91] ?? 0),
    }));
}

/** What went to «Sueldos e impuestos». A transfer back undoes the latest one of its amount. */
function transfersSince(day: string) {
  const isTheirs = (uid: string) => outsidePlace(accountOf(uid)) === outsidePlace({ name: "Sueldos e impuestos" });
  const transfers: Paid[] = [];
  for (const { from_uid, to_uid, date, amount_minor: amount, notes } of sorted(money.transfers, one => one.date)) {
    if (date < day) continue;
    if (isTheirs(to_uid)) transfers.push({ date, amount, notes });
    const undone = isTheirs(from_uid) && [...transfers].reverse().find(one => one.amount === amount);
    if (undone) undone.amount = 0;
  }
  return transfers;
}

/** A transfer pays the duty that its note names, or that of its very amount, or the nearest one. */
function settle(duties: Duty[], transfers: Paid[]) {
  const nearest = (date: string, mostDays: number, fits: (duty: Duty) => boolean) => {
    const away = (duty: Duty) => Math.abs(daysBetween(duty.date, date));
    return duties
      .filter(duty => duty.pending > 0 && away(duty) <= mostDays && fits(duty))
      .sort((a, b) => away(a) - away(b))[0];
  };
  const pay = (duty: Duty, transfer: Paid) => {
    const part = Math.min(duty.pending, transfer.amount);
    duty.pending -= part;
    transfer.amount -= part;
  };
  for (const transfer of transfers) {
    const named = duties.filter(duty => duty.right && duty.label === transfer.notes);
    for (const duty of named) pay(duty, transfer);
    if (named.length > 0) transfer.amount = 0;
  }
  for (const transfer of transfers) {
    const duty = nearest(transfer.date, MOST_DAYS_AWAY, duty => duty.pending === transfer.amount);
    if (duty) duty.pending = transfer.amount = 0;
  }
  for (const transfer of transfers) {
    // What was declared may differ from what is known here.
    const isAbout = ({ pending }: Duty) => transfer.amount <= 2 * pending && pending <= 2 * transfer.amount;
    while (transfer.amount > 0) {
      const duty = nearest(transfer.date, MOST_DAYS_AWAY_INEXACT, duty => !!duty.inParts || isAbout(duty));
      if (!duty) break;
      if (duty.inParts) pay(duty, transfer);
      else duty.pending = transfer.amount = 0;
    }
  }
}

/** Each for whoever may see it, less what was paid of it. */
export function wagesAndTaxes(): CalendarItem[] {
  const { today } = clock;
  const periods = [-2, -1, 0, 1].map(months => addMonths(today.slice(0, 7), months));
  const duties = [...payrollDuties(periods), ...taxDuties(periods)];
  settle(duties, transfersSince(`${periods[1]}-01`));
  // What nobody has noted by then was paid outside the records.
  const first = addDays(today, -MOST_DAYS_OVERDUE);
  return duties
    .filter(({ right, date, pending }) => pending > 0 && right && can(right) && date >= first)
    .map(({ date, label, party, link, pending }) => ({
      ...{ date, label, party, link, kind: "sueldos_e_impuestos", amount_minor: pending, overdue: date < today },
    }));
}
