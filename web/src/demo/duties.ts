// What is owed to the staff, to their institutions and to the treasury, and what was paid of it.
import { isWagesAndTaxes } from "../areas/money/accounts";
import { addDays, addMonths, counted, daysBetween, formatMonth, groupBy, normalizeText, sumOf } from "../base";
import type { CalendarItem, F29Payment, PendingDuty, PendingPayroll, Right } from "../base/api";
import { DUTY_WORDS } from "../base/tables";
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

/** What nobody has noted by then was paid outside the records, and what is no more than a draft was filed there. */
const [MOST_DAYS_OVERDUE, MOST_DAYS_UNDECLARED] = [60, 15];

const [WAGES, ADVANCES, CONTRIBUTIONS, TAXES] = ["Sueldos", "Anticipo", "Previred", "F29"] as const;

interface Duty {
  kind: typeof WAGES | typeof ADVANCES | typeof CONTRIBUTIONS | typeof TAXES;
  period: string;
  date: string;
  party: string;
  link: string;
  /** To see it. */
  right: Right;
  pending: number;
  /** Of a form, whose amount may still change. */
  isDraft?: boolean;
  /** Of the staff, who may be paid one by one. */
  byPerson?: number[];
  payment?: F29Payment;
}

const labelOf = ({ kind, period }: Duty) => `${kind} ${formatMonth(period)}`;

/** Between an amount and what it may pay. */
const difference = ({ pending, byPerson = [] }: Duty, amount: number) =>
  Math.min(...[pending, ...byPerson.filter(part => part <= pending)].map(part => Math.abs(part - amount)));

interface Payment {
  date: string;
  amount: number;
  notes: string | null;
}

/** What a note says of its payment, as "Previred nov con recargo" does. What it leaves open may be any. */
function purposeOf({ notes }: Payment) {
  // The page writes the duty's name first, and after it what the user adds: after "Otra cosa" perhaps its name.
  const [first = "", ...added] = (notes ?? "").split(" · ");
  const named = first === "Otra cosa" && added.length > 0 && purposeIn(added.join(" · "));
  return named && named.namesADuty ? named : purposeIn(first);
}

function purposeIn(typed: string) {
  const text = normalizeText(typed).replace(/[^\p{L}\p{N}]+/gu, " ");
  const named = DUTY_WORDS.filter(({ words }) => words.some(begin => ` ${text} `.includes(` ${begin}`)));
  const ofAdvance = named.some(({ kind }) => kind === ADVANCES); // "anticipo de sueldo"
  const kinds = named.map(({ kind }) => kind).filter(kind => !ofAdvance || kind !== WAGES);
  const words = text.split(" ");
  const years = words.filter(word => /^20..$/.test(word));
  const months = Array.from({ length: 12 }, (_, month) => String(month + 1).padStart(2, "0")).filter(month =>
    words.some(word => word.length >= 3 && formatMonth(`2000-${month}`).startsWith(word)),
  );
  const leaves = (named: string[], is: string) => named.length === 0 || named.includes(is);
  return {
    namesADuty: kinds.length > 0 && months.length > 0,
    mayBe: ({ kind, period }: Duty) =>
      leaves(kinds, kind) && leaves(years, period.slice(0, 4)) && leaves(months, period.slice(5)),
  };
}

function payrollDuties(periods: string[]): Duty[] {
  const link = (tab: string, period: string) => `/remuneraciones?tab=${tab}&periodo=${period}`;
  const slips = emittedPayslips().filter(slip => slip.pay_date >= `${periods[0]}-01`);
  const together = groupBy(
    sorted(slips, slip => `${slip.pay_date} ${slip.period}`),
    slip => `${slip.pay_date} ${slip.period}`,
  );
  const wages = [...together.values()].flatMap(paid => {
    const { pay_date, period } = paid[0]!;
    const owe = (kind: Duty["kind"], date: string, byPerson: number[]): Duty => ({
      ...{ kind, period, date, byPerson, right: "remuneraciones.ver" },
      party: counted(paid.length, "liquidación", "liquidaciones"),
      link: link("liquidaciones", period),
      pending: sumOf(byPerson, part => part),
    });
    return [
      owe(
        WAGES,
        pay_date,
        paid.map(slip => slip.result.to_pay),
      ),
      // Given in the middle of the month, it had a transfer of its own.
      owe(
        ADVANCES,
        addDays(pay_date, -15),
        paid.map(slip => slip.month.advance),
      ),
    ];
  });
  const contributions = periods.map((period): Duty => {
    const { due_date, payslips, total } = previredOperations.previred({ period });
    return {
      ...{ kind: CONTRIBUTIONS, period, right: "remuneraciones.ver" },
      date: due_date ?? dueDate(period, 13)!,
      party: counted(payslips, "liquidación", "liquidaciones"),
      link: link("previred", period),
      pending: total,
    };
  });
  return [...wages, ...contributions];
}

/** On the 20th, unless the profile says otherwise. */
export const f29DueDate = (period: string) => dueDate(period, taxes.profile.due_day ?? 20)!;

/** Drafts count from this day on: those that were to be declared earlier are left out. */
function taxDuties(periods: string[], firstDraft: string): Duty[] {
  const { today } = clock;
  return periods.flatMap(period => {
    const [date, declared] = [f29DueDate(period), f29Months.byPeriod[period]?.declared];
    const waits = date >= today || (date >= firstDraft && isF29Late(period));
    if (period > today.slice(0, 7) || !(declared || waits)) return [];
    return [
      {
        ...{ kind: TAXES, period, date, right: "contabilidad.ver" as const, isDraft: !declared },
        party: declared ? "declarado" : "según su borrador de hoy",
        link: `/contabilidad?tab=f29&periodo=${period}`,
        pending: declared ? declared.declared_91 : (draftOf(period).result.codes[91] ?? 0),
      },
    ];
  });
}

/** What went to «Sueldos e impuestos». A transfer back undoes the latest one of its amount. */
function transfersSince(day: string) {
  const isTheirs = (uid: string) => isWagesAndTaxes(accountOf(uid));
  const transfers: Payment[] = [];
  for (const { from_uid, to_uid, date, amount_minor: amount, notes } of sorted(money.transfers, one => one.date)) {
    if (date < day) continue;
    if (isTheirs(to_uid)) transfers.push({ date, amount, notes });
    const undone = isTheirs(from_uid) && [...transfers].reverse().find(one => one.amount === amount);
    if (undone) undone.amount = 0;
  }
  return transfers;
}

/** What is paid late bears a fine and interest. A form may be declared with another amount than its draft has. */
function isAbout({ kind, pending, date, isDraft }: Duty, payment: Payment) {
  const margin = Math.trunc((pending * 15) / 100);
  return (
    (kind === TAXES || (kind === CONTRIBUTIONS && date < payment.date)) &&
    payment.amount <= pending + margin &&
    payment.amount >= pending - (isDraft ? margin : 0)
  );
}

/**
 * A transfer pays the duty that its note names, else that of its very amount, else what is late and a little less. One
 * that leaves a doubt pays nothing: what was paid can be noted again, but nobody asks for what seems to be paid.
 */
function settle(duties: Duty[], transfers: Payment[]) {
  const payments = transfers.filter(one => one.amount > 0).map(one => ({ ...one, ...purposeOf(one) }));
  type Named = (typeof payments)[number];
  /** Until so many days after the duty's own, and before it. */
  const best = (payment: Named, mostLate: number, mostEarly: number, fits: (duty: Duty) => boolean) => {
    const days = (duty: Duty) => daysBetween(duty.date, payment.date);
    return duties
      .filter(duty => duty.pending > 0 && days(duty) <= mostLate && -days(duty) <= mostEarly)
      .filter(duty => payment.mayBe(duty) && fits(duty))
      .sort(
        (a, b) =>
          difference(a, payment.amount) - difference(b, payment.amount) || Math.abs(days(a)) - Math.abs(days(b)),
      )[0];
  };
  const pay = (duty: Duty, payment: Named) => {
    const part = Math.min(duty.pending, payment.amount);
    const person = duty.byPerson?.indexOf(part) ?? -1;
    if (person >= 0) duty.byPerson!.splice(person, 1);
    duty.pending -= part;
    duty.payment = { date: payment.date, amount_minor: part + (duty.payment?.amount_minor ?? 0) };
    payment.amount -= part;
  };
  for (const payment of payments) {
    if (!payment.namesADuty) continue;
    let last: Duty | undefined;
    while (payment.amount > 0) {
      const duty = best(payment, 300, 60, () => true);
      if (!duty) break;
      pay(duty, payment);
      last = duty;
    }
    if (last) last.payment!.amount_minor += payment.amount;
    payment.amount = 0;
  }
  for (const exact of [true, false])
    for (const payment of payments) {
      if (payment.amount === 0) continue;
      const duty = best(payment, MOST_DAYS_OVERDUE, 15, duty =>
        exact ? difference(duty, payment.amount) === 0 : isAbout(duty, payment),
      );
      if (!duty) continue;
      pay(duty, payment);
      if (exact) continue;
      duty.pending = 0;
      duty.payment!.amount_minor += payment.amount;
      payment.amount = 0;
    }
}

function dutiesOf(first: string, months: number, firstDraft: string) {
  const periods = Array.from({ length: months }, (_, month) => addMonths(first, month));
  const duties = [...payrollDuties(periods), ...taxDuties(periods, firstDraft)];
  settle(duties, transfersSince(`${first}-01`));
  return duties;
}

/** Two months before and after it too: which transfer paid what is decided among them all. */
const dutiesAround = (period: string) =>
  dutiesOf(addMonths(period, -2), 5, addDays(clock.today, -MOST_DAYS_UNDECLARED));

/** Those of a year, the last one first. */
export function pendingDuties(): PendingDuty[] {
  const duties = dutiesOf(addMonths(clock.today.slice(0, 7), -11), 12, "").filter(
    duty => duty.pending > 0 && can(duty.right),
  );
  const named = groupBy(
    duties.sort((a, b) => b.date.localeCompare(a.date)),
    labelOf,
  );
  return [...named].map(([label, same]) => ({ label, amount_minor: sumOf(same, duty => duty.pending) }));
}

/** Of the month's payslips, not noted as paid yet. */
export function pendingPayroll(period: string): PendingPayroll {
  const duties = dutiesAround(period).filter(duty => duty.period === period);
  const left = (kind: string) => sumOf(duties, duty => (duty.kind === kind ? duty.pending : 0));
  return { wages_minor: left(WAGES), advances_minor: left(ADVANCES), contributions_minor: left(CONTRIBUTIONS) };
}

/** That of a declared month, if one was found. */
export const f29Payment = (period: string) =>
  dutiesAround(period).find(duty => duty.kind === TAXES && duty.period === period)?.payment ?? null;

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

/** What is due, each for whoever may see it; for a while also what is overdue. */
export function wagesAndTaxes(): CalendarItem[] {
  const { today } = clock;
  const first = addDays(today, -MOST_DAYS_OVERDUE);
  return dutiesAround(addMonths(today.slice(0, 7), -1))
    .filter(({ kind, right, date, pending }) => pending > 0 && kind !== ADVANCES && can(right) && date >= first)
    .map(duty => {
      const { date, party, link, pending } = duty;
      return {
        ...{ date, party, link, label: labelOf(duty), kind: "sueldos_e_impuestos" },
        ...{ amount_minor: pending, overdue: date < today },
      };
    });
}
