// What is owed to the staff, to their institutions and to the treasury, and what was paid of it.
import { outsidePlace } from "../areas/money/accounts";
import { addDays, addMonths, counted, daysBetween, formatMonth, groupBy, sumOf } from "../base";
import type { CalendarItem, F29Payment, PendingWages, Right } from "../base/api";
import { business } from "./business";
import { draftOf, taxes } from "./f29-draft";
import { accountOf, money } from "./money";
import { sorted } from "./operation";
import { emittedPayslips } from "./payslips";
import { dueDate, f29Months } from "./periods";
import { previredOperations } from "./previred";
import { livePurchases } from "./purchases";
import { liveSales } from "./sales";
import { clock } from "./state";
import { can } from "./users";

/** A transfer of a duty's very amount may be so many days away from it, and any other one less. */
const [MOST_DAYS_AWAY, MOST_DAYS_AWAY_INEXACT] = [20, 10];
/** What nobody has noted by then was paid outside the records. */
const MOST_DAYS_OVERDUE = 15;
const firstOverdue = () => addDays(clock.today, -MOST_DAYS_OVERDUE);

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
  /** So its amount is certain. */
  declared?: boolean;
  payment?: F29Payment;
}

interface Paid {
  date: string;
  amount: number;
  notes: string | null;
}

/** A duty's name is one of these and its month. */
const [WAGES, ADVANCES, CONTRIBUTIONS, TAXES] = ["Sueldos", "Anticipo", "Previred", "F29"];
const named = (kind: string | undefined, period: string) => `${kind} ${formatMonth(period)}`;

/** As the page proposes it for its payment, also when that is long overdue. */
function namesADuty({ date, notes }: Paid) {
  const MOST_MONTHS_AGO = 24;
  for (let ago = -1; ago <= MOST_MONTHS_AGO; ago++) {
    const period = addMonths(date.slice(0, 7), -ago);
    if ([WAGES, ADVANCES, CONTRIBUTIONS, TAXES].some(kind => notes === named(kind, period))) return true;
  }
  return false;
}

function payrollDuties(periods: string[]): Duty[] {
  const link = (tab: string, period: string) => `/remuneraciones?tab=${tab}&periodo=${period}`;
  const slips = emittedPayslips().filter(slip => slip.pay_date >= `${periods[0]}-01`);
  const wages = [...groupBy(slips, slip => `${slip.pay_date} ${slip.period}`).values()].flatMap(paid => {
    const { pay_date, period } = paid[0]!;
    const duty = { party: counted(paid.length, "liquidación", "liquidaciones"), inParts: true };
    const [pending, advance] = [sumOf(paid, slip => slip.result.to_pay), sumOf(paid, slip => slip.month.advance)];
    return [
      {
        ...duty,
        right: "remuneraciones.ver" as const,
        date: pay_date,
        label: named(WAGES, period),
        link: link("liquidaciones", period),
        pending,
      },
      // Given in the middle of the month, it had a transfer of its own.
      {
        ...duty,
        right: null,
        date: addDays(pay_date, -15),
        label: named(ADVANCES, period),
        link: "",
        pending: advance,
      },
    ];
  });
  const contributions = periods.map((period): Duty => {
    const { due_date, payslips, total } = previredOperations.previred({ period });
    return {
      right: "remuneraciones.ver",
      date: due_date ?? dueDate(period, 13)!,
      label: named(CONTRIBUTIONS, period),
      party: counted(payslips, "liquidación", "liquidaciones"),
      link: link("previred", period),
      pending: total,
    };
  });
  return [...wages, ...contributions];
}

/** On the 20th, unless the profile says otherwise. */
export const f29DueDate = (period: string) => dueDate(period, taxes.profile.due_day ?? 20)!;

/** As long as it may be only late; later it was filed elsewhere. */
const waitsForDeclaration = (period: string, due: string) =>
  due >= clock.today || (due >= firstOverdue() && isF29Late(period));

function taxDuties(periods: string[]): Duty[] {
  const { today } = clock;
  const months = periods.map(period => ({
    period,
    date: f29DueDate(period),
    declared: f29Months.byPeriod[period]?.declared,
  }));
  return months
    .filter(
      ({ period, date, declared }) => period <= today.slice(0, 7) && (declared || waitsForDeclaration(period, date)),
    )
    .map(({ period, date, declared }) => ({
      right: "contabilidad.ver",
      date,
      label: named(TAXES, period),
      party: declared ? "declarado" : "según su borrador de hoy",
      link: `/contabilidad?tab=f29&periodo=${period}`,
      pending: declared ? declared.declared_91 : (draftOf(period).result.codes[91] ?? 0),
      declared: !!declared,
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
    const part = duty.inParts ? Math.min(duty.pending, transfer.amount) : transfer.amount;
    if (part === 0) return;
    duty.pending = Math.max(duty.pending - part, 0);
    duty.payment = { date: transfer.date, amount_minor: part + (duty.payment?.amount_minor ?? 0) };
    transfer.amount -= part;
  };
  for (const transfer of transfers) {
    for (const duty of duties) if (duty.label === transfer.notes) pay(duty, transfer);
    if (namesADuty(transfer)) transfer.amount = 0;
  }
  for (const transfer of transfers) {
    const duty = nearest(transfer.date, MOST_DAYS_AWAY, duty => duty.pending === transfer.amount);
    if (duty) pay(duty, transfer);
  }
  for (const transfer of transfers) {
    // What is declared later may differ from what is known here, and what is paid late has its interest.
    const isAbout = ({ pending, declared }: Duty) =>
      pending <= transfer.amount * (declared ? 1 : 2) && transfer.amount <= 2 * pending;
    while (transfer.amount > 0) {
      const duty = nearest(transfer.date, MOST_DAYS_AWAY_INEXACT, duty => !!duty.inParts || isAbout(duty));
      if (!duty) break;
      pay(duty, transfer);
      if (!duty.inParts) duty.pending = 0;
    }
  }
}

/** Of a month, the one before it and the two that follow: which transfer paid what is decided among them all. */
function dutiesAround(period: string) {
  const periods = [-1, 0, 1, 2].map(months => addMonths(period, months));
  const duties = [...payrollDuties(periods), ...taxDuties(periods)];
  settle(duties, transfersSince(`${period}-01`));
  return duties;
}

/** Of the month's payslips, not noted as paid yet. */
export function pendingWages(period: string): PendingWages {
  const duties = dutiesAround(period);
  const left = (kind: string | undefined) =>
    sumOf(duties, duty => (duty.label === named(kind, period) ? duty.pending : 0));
  return { wages_minor: left(WAGES), advances_minor: left(ADVANCES) };
}

/** That of a declared month, if one was found. */
export const f29Payment = (period: string) =>
  dutiesAround(period).find(duty => duty.label === named(TAXES, period))?.payment ?? null;

/** Its day has passed without a declaration, though the business was at work in that month. */
export function isF29Late(period: string) {
  const { declared, reopened } = f29Months.byPeriod[period] ?? {};
  const within = (date: string) => date.startsWith(period);
  return (
    f29DueDate(period) < clock.today &&
    !(declared || reopened) &&
    (liveSales().some(one => within(one.issue_date)) ||
      livePurchases().some(one => within(one.issue_date)) ||
      emittedPayslips().some(one => within(one.pay_date)) ||
      taxes.documents.some(one => one.period === period))
  );
}

/** The latest ones in a row, the last one first. */
export function lateF29Months() {
  const MOST_MONTHS = 12;
  const late: string[] = [];
  for (let ago = 1; ago <= MOST_MONTHS && business.profile.tax_enabled; ago++) {
    const period = addMonths(clock.today.slice(0, 7), -ago);
    if (isF29Late(period)) late.push(period);
    else if (ago > 1) break; // the day of the month before may be still to come
  }
  return late;
}

/** Each for whoever may see it. */
export function wagesAndTaxes(): CalendarItem[] {
  const { today } = clock;
  const first = firstOverdue();
  return dutiesAround(addMonths(today.slice(0, 7), -1))
    .filter(({ right, date, pending }) => pending > 0 && right && can(right) && date >= first)
    .map(({ date, label, party, link, pending }) => ({
      ...{ date, label, party, link, kind: "sueldos_e_impuestos", amount_minor: pending, overdue: date < today },
    }));
}
