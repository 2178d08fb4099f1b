// What is owed to the staff, to their institutions and to the treasury, and what was paid of it.
import { isWagesAndTaxes } from "../areas/money/accounts";
import {
  addDays,
  addMonths,
  counted,
  daysBetween,
  formatMonth,
  groupBy,
  localIso,
  normalizeText,
  sumOf,
} from "../base";
import type { CalendarItem, F29Payment, PendingDuty, PendingPayroll, Right } from "../base/api";
import { business } from "./business";
import { expenseCategoryOf, liveExpenses } from "./expenses";
import { draftOf, taxes } from "./f29-draft";
import { accountOf, money, paymentsOf, validTransfers } from "./money";
import { sorted } from "./operation";
import { emittedPayslips, stillToEmit } from "./payslips";
import { type Declaration, dueDate, f29Months } from "./periods";
import { previredOperations } from "./previred";
import { livePurchases } from "./purchases";
import {
  ADVANCES,
  CONTRIBUTIONS,
  type DutyKind,
  OTHER_THING,
  type Purpose,
  purposeIn,
  purposeOf,
  TAXES,
  WAGES,
} from "./purpose";
import { liveSales } from "./sales";
import { clock } from "./state";
import { can } from "./users";

/** What nobody has noted by then was paid outside the records, unless others of its kind are noted there. */
const MOST_DAYS_OVERDUE = 60;

interface Duty {
  kind: DutyKind;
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
  correction?: Declaration;
  payment?: F29Payment;
}

const labelOf = ({ kind, period }: Pick<Duty, "kind" | "period">) => `${kind} ${formatMonth(period)}`;

/** Between an amount and what it may pay. */
const difference = ({ pending, byPerson = [] }: Duty, amount: number) =>
  Math.min(...[pending, ...byPerson.filter(part => part <= pending)].map(part => Math.abs(part - amount)));

type Payment = Purpose & {
  /** Among all transfers. */
  place: number;
  date: string;
  amount: number;
  /** Of it, to the business. */
  returned: number;
  /** The last one that it paid. */
  paid?: Duty;
  mostFine: number;
};

/** An advance may have been noted as another thing, before its payslip existed. */
const mayBeFor = ({ kind, mayBe, amount, date }: Payment, duty: Duty) =>
  mayBe(duty) ||
  (duty.kind === ADVANCES && kind === OTHER_THING && difference(duty, amount) === 0 && date <= addDays(duty.date, 15));

const payrollLink = (tab: string, period: string) => `/remuneraciones?tab=${tab}&periodo=${period}`;

function wagesSince(first: string): Duty[] {
  const slips = emittedPayslips().filter(slip => slip.pay_date >= `${first}-01`);
  const together = groupBy(
    sorted(slips, slip => `${slip.pay_date} ${slip.period}`),
    slip => `${slip.pay_date} ${slip.period}`,
  );
  return [...together.values()].flatMap(paid => {
    const { pay_date, period } = paid[0]!;
    const owe = (kind: Duty["kind"], date: string, byPerson: number[]): Duty => ({
      ...{ kind, period, date, byPerson, right: "remuneraciones.ver" },
      party: counted(paid.length, "liquidación", "liquidaciones"),
      link: payrollLink("liquidaciones", period),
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
}

function contributionsOf(period: string): Duty {
  const { due_date, payslips, total } = previredOperations.previred({ period });
  return {
    ...{ kind: CONTRIBUTIONS, period, right: "remuneraciones.ver" },
    date: due_date ?? dueDate(period, 13)!,
    party: counted(payslips, "liquidación", "liquidaciones"),
    link: payrollLink("previred", period),
    pending: total,
  };
}

/** On the 20th, unless the profile says otherwise. */
export const f29DueDate = (period: string) => dueDate(period, taxes.profile.due_day ?? 20)!;

/** What was declared first, and what each correction added, by month. Lately corrected months are among them. */
function declarationsOf(periods: string[]) {
  const since = addDays(clock.today, -MOST_DAYS_OVERDUE);
  const declared = new Map<string, Declaration[]>();
  for (const one of f29Months.declarations) {
    const last = f29Months.byPeriod[one.period]?.declared;
    if (!last || !(periods.includes(one.period) || (last.at ?? "") >= since)) continue;
    const parts = declared.get(one.period) ?? [];
    let more = one.amount - sumOf(parts, part => part.amount);
    for (const part of [...parts].reverse()) {
      const less = Math.min(part.amount, Math.max(-more, 0));
      part.amount -= less;
      more += less;
    }
    if (parts.length === 0 || more > 0) parts.push({ ...one, amount: more });
    declared.set(one.period, parts);
  }
  return new Map(sorted([...declared], ([period]) => period));
}

const formDuty = (period: string, date: string, party: string, pending: number): Duty => ({
  ...{ kind: TAXES, period, date, party, pending, right: "contabilidad.ver" },
  link: `/contabilidad?tab=f29&periodo=${period}`,
});

const declaredDuties = (periods: string[]) =>
  [...declarationsOf(periods)].flatMap(([period, parts]) =>
    parts.map((part, place) => {
      const [due, day] = [f29DueDate(period), localIso(new Date(part.at))];
      if (place === 0) return formDuty(period, due, "declarado", part.amount);
      return { ...formDuty(period, day > due ? day : due, "rectificado", part.amount), correction: part };
    }),
  );

function drafted(period: string): Duty {
  const { sources, checks, expected_minor } = draftOf(period);
  const lacksSales = sources[0]!.source === "orvane" && checks.some(({ code }) => code === 538);
  const party = lacksSales ? "según su borrador, sin las ventas por documentar" : "según su borrador de hoy";
  return { ...formDuty(period, f29DueDate(period), party, expected_minor), isDraft: true };
}

/**
 * What came back is part of the nearest transfer before it that its note leaves open. Within a week the one with that
 * amount, or with a person who is paid it, goes first.
 */
function takeBack(payments: Payment[], back: Payment, duties: Duty[]) {
  const away = (payment: Payment) => {
    const isLikely =
      payment.amount - payment.returned === back.amount ||
      duties.some(duty => mayBeFor(payment, duty) && duty.byPerson?.includes(back.amount));
    return (payment.agreesWith(back) ? 0 : 1e6) + daysBetween(payment.date, back.date) + (isLikely ? 0 : 7);
  };
  const [origin] = payments
    .filter(payment => payment.amount - payment.returned >= back.amount)
    .reverse()
    .sort((a, b) => away(a) - away(b));
  if (origin) origin.returned += back.amount;
}

/** What went to «Sueldos e impuestos» and did not come back. */
function paymentsSince(day: string, duties: Duty[]) {
  const isTheirs = (uid: string) => isWagesAndTaxes(accountOf(uid));
  const payments: Payment[] = [];
  const places = new Map(money.transfers.map((one, place) => [one, place + 1]));
  const placed = validTransfers().map(one => ({ ...one, place: places.get(one)! }));
  for (const { from_uid, to_uid, date, amount_minor: amount, notes, place } of sorted(placed, one => one.date)) {
    if (date < day) continue;
    const payment = { ...purposeOf(notes), date, amount, place, returned: 0, mostFine: 0 };
    if (isTheirs(from_uid)) takeBack(payments, payment, duties);
    else if (isTheirs(to_uid)) payments.push(payment);
  }
  return payments.filter(({ amount, returned }) => returned < amount);
}

/** Whoever noted a payment of this kind by then would have noted this one too. */
const areNoted = (payments: Payment[], kind: DutyKind, due: string) =>
  payments.some(payment => payment.kind === kind && payment.date <= addDays(due, MOST_DAYS_OVERDUE));

/** What is paid late bears a fine and interest: so much in the first two months. */
const [FINE_PERCENT, MOST_FINE_PERCENT] = [15, 50];
const percentOf = (amount: number, percent: number) => Math.trunc((amount * percent) / 100);

const isOfForm = (one: Duty, { kind, period }: Duty) => one.kind === TAXES && kind === TAXES && one.period === period;

const isBefore = (payment: Payment, { correction }: Duty) =>
  !!correction && (payment.place <= correction.transfers || payment.date < localIso(new Date(correction.at)));

/** A form may be declared with another amount than its draft has. */
function isAbout({ kind, date, isDraft }: Duty, pending: number, payment: Payment) {
  const margin = percentOf(pending, FINE_PERCENT);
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
function settle(duties: Duty[], payments: Payment[]) {
  /** What is left over from a payment may be its fine, and a correction is seldom paid before it is marked. */
  const mayPay = (payment: Payment, duty: Duty) => {
    const { amount: rest, paid } = payment;
    const before = isBefore(payment, duty);
    if (paid && isOfForm(paid, duty))
      return (
        rest > payment.mostFine ||
        (rest >= duty.pending && !before) ||
        (rest === duty.pending && payment.date <= paid.date)
      );
    const isForEarlier = (other: Duty) =>
      isOfForm(other, duty) && !isBefore(payment, other) && isAbout(other, other.pending, payment);
    return !before || rest === duty.pending || (isAbout(duty, duty.pending, payment) && !duties.some(isForEarlier));
  };
  /** Until so many days after the duty's own, and before it. */
  const best = (payment: Payment, mostLate: number, mostEarly: number, fits: (duty: Duty) => boolean) => {
    const days = (duty: Duty) => daysBetween(duty.date, payment.date);
    return duties
      .filter(duty => duty.pending > 0 && days(duty) <= mostLate && -days(duty) <= mostEarly)
      .filter(duty => mayBeFor(payment, duty) && fits(duty) && mayPay(payment, duty))
      .sort(
        (a, b) =>
          difference(a, payment.amount) - difference(b, payment.amount) || Math.abs(days(a)) - Math.abs(days(b)),
      )[0];
  };
  const spend = (payment: Payment) => {
    payment.amount -= payment.returned;
    payment.returned = 0;
    while (payment.amount > 0) {
      const duty = best(payment, 300, 60, () => true);
      if (!duty) return;
      const part = Math.min(duty.pending, payment.amount);
      const person = duty.byPerson?.indexOf(part) ?? -1;
      if (person >= 0) duty.byPerson!.splice(person, 1);
      duty.pending -= part;
      duty.payment = { date: payment.date, amount_minor: part + (duty.payment?.amount_minor ?? 0) };
      payment.amount -= part;
      payment.paid = duty;
      const isLong = daysBetween(duty.date, payment.date) > MOST_DAYS_OVERDUE;
      const whole = duty.pending + duty.payment.amount_minor;
      payment.mostFine += percentOf(whole, isLong ? MOST_FINE_PERCENT : FINE_PERCENT);
    }
  };
  /** What is left to pay of the whole form. */
  const form = (duty: Duty) => sumOf(duties, one => (one === duty || isOfForm(one, duty) ? one.pending : 0));

  for (const payment of payments) if (payment.namesADuty) spend(payment);
  for (const exact of [true, false])
    for (const payment of payments) {
      const { amount, paid } = payment;
      if (amount === 0 || paid) continue;
      const duty = best(payment, MOST_DAYS_OVERDUE, 15, duty =>
        exact
          ? difference(duty, amount) === 0 || form(duty) === amount
          : isAbout(duty, duty.pending, payment) || isAbout(duty, form(duty), payment),
      );
      if (!duty) continue;
      Object.assign(payment, purposeIn(labelOf(duty)));
      spend(payment);
      if (duty.isDraft && !exact) duty.pending = 0;
    }
  for (const { paid, amount } of payments) if (paid) paid.payment!.amount_minor += amount;
}

/** Of those due before `since`, only what no payment names, though others of its kind are noted. */
function settled(first: string, months: number, since = "") {
  const { today } = clock;
  const periods = Array.from({ length: months }, (_, month) => addMonths(first, month));
  const declared = declaredDuties(periods);
  const known = [...wagesSince(first), ...declared];
  const day = [first, ...known.map(duty => duty.period)].sort()[0]!;
  const payments = paymentsSince(`${day}-01`, known);
  const seemsOwed = (kind: DutyKind, period: string, due: string) =>
    due >= since ||
    (areNoted(payments, kind, due) && !payments.some(one => one.namesADuty && one.mayBe({ kind, period })));
  const contributions = periods.filter(period => seemsOwed(CONTRIBUTIONS, period, dueDate(period, 13)!));
  const drafts = periods.filter(period => {
    const due = f29DueDate(period);
    if (declared.some(duty => duty.period === period) || period > today.slice(0, 7)) return false;
    return due >= today || (seemsOwed(TAXES, period, due) && isF29Late(period));
  });
  const duties = [...known, ...contributions.map(contributionsOf), ...drafts.map(drafted)];
  settle(duties, payments);
  return { duties, payments };
}

/** Two months before and after it too: which transfer paid what is decided among them all. */
const dutiesAround = (period: string) => settled(addMonths(period, -2), 5).duties;

/** Those of a year, and what is to be paid ahead. */
const dutiesOfYear = (since?: string) => settled(addMonths(clock.today.slice(0, 7), -11), 13, since);

/** Those of a year, the last one first. */
export function pendingDuties(): PendingDuty[] {
  const duties = dutiesOfYear().duties.filter(duty => duty.pending > 0 && can(duty.right));
  const named = groupBy(
    duties.sort((a, b) => b.date.localeCompare(a.date)),
    labelOf,
  );
  const pending = [...named].map(([label, same]) => ({ label, amount_minor: sumOf(same, duty => duty.pending) }));
  const month = clock.today.slice(0, 7);
  const advance = labelOf({ kind: ADVANCES, period: month });
  if (can("remuneraciones.ver") && !named.has(advance) && stillToEmit(month).length > 0)
    pending.push({ label: advance, amount_minor: 0 });
  return pending;
}

/** Of the month's payslips, not noted as paid yet. */
export function pendingPayroll(period: string): PendingPayroll {
  const duties = dutiesAround(period).filter(duty => duty.period === period);
  const left = (kind: string) => sumOf(duties, duty => (duty.kind === kind ? duty.pending : 0));
  return { wages_minor: left(WAGES), advances_minor: left(ADVANCES), contributions_minor: left(CONTRIBUTIONS) };
}

/** A fine and its interest are also an expense, which is paid from where the form's money went. */
function notedFines(period: string) {
  const fines = liveExpenses().filter(
    one =>
      one.date >= f29DueDate(period) &&
      normalizeText(expenseCategoryOf(one.category_id).name).includes("impuesto") &&
      purposeOf(one.description).mayBe({ kind: TAXES, period }),
  );
  const payments = fines.flatMap(one => paymentsOf(one.uid));
  return sumOf(payments, one => (isWagesAndTaxes(accountOf(one.account_uid)) ? one.amount_minor : 0));
}

/** What was paid of a declared month, and what is left. */
export function f29Payment(period: string) {
  const parts = dutiesAround(period).filter(duty => duty.kind === TAXES && duty.period === period);
  const payments = parts.flatMap(({ payment = [] }) => payment);
  const date = payments
    .map(one => one.date)
    .sort()
    .at(-1);
  return {
    unpaid_minor: sumOf(parts, one => one.pending),
    noted_fines_minor: notedFines(period),
    payment: date ? { date, amount_minor: sumOf(payments, one => one.amount_minor) } : null,
  };
}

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

/** What is due, each for whoever may see it; what is overdue for a while, or for a year where payments are noted. */
export function wagesAndTaxes(): CalendarItem[] {
  const { today } = clock;
  const first = addDays(today, -MOST_DAYS_OVERDUE);
  const items: CalendarItem[] = [];
  const { duties, payments } = dutiesOfYear(first);
  for (const duty of duties) {
    const { date, party, link, pending } = duty;
    if (pending <= 0 || duty.kind === ADVANCES || !can(duty.right)) continue;
    if (date < first && !areNoted(payments, duty.kind, date)) continue;
    const [label, last] = [labelOf(duty), items.at(-1)];
    if (duty.correction && last?.label === label) last.amount_minor += pending;
    else
      items.push({
        ...{ date, party, link, label, kind: "sueldos_e_impuestos" },
        ...{ amount_minor: pending, overdue: date < today },
      });
  }
  return items;
}
