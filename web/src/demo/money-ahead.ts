// What will come in and go out, and where the money goes.
import { expenseAnalysis } from "../areas/expenses/analysis";
import { accountOutside, isOutside, ownAccounts } from "../areas/money/accounts";
import { DAYS_AHEAD, FREQUENCIES } from "../areas/money/schedules";
import { addDays, addMonths, daysBetween, sumOf } from "../base";
import type {
  AgingBuckets,
  CalendarItem,
  DueRow,
  Frequency,
  MoneyOverview,
  ProjectionWeek,
  RecurringDue,
  RecurringItem,
} from "../base/api";
import { vatRate } from "./business";
import { allDues, type Due, dueRow, payables, receivables } from "./dues";
import { wagesAndTaxes } from "./duties";
import { expenseCategoryOf, isFee, liveExpenses, spending } from "./expenses";
import { accountOf, accountRows, money, validTransfers } from "./money";
import { byUid, change, found, type Operations, refuse, required, sorted, text } from "./operation";
import { payrollCosts } from "./payslips";
import { dayOfMonth, f29Months } from "./periods";
import { livePurchases } from "./purchases";
import { goodsCostOf, sumSales } from "./reports/facts";
import { liveSales } from "./sales";
import { clock, part } from "./state";
import { can } from "./users";
import { expenseNet, materialsOf } from "./vat-credit";

const PROJECTED_WEEKS = 13;

const schedules = part(() => ({ all: [] as Omit<RecurringItem, "category">[] }));

export const recurring = (): RecurringItem[] =>
  sorted(schedules.all, one => `${Number(!one.active)}${one.direction}${one.description}`).map(one => ({
    ...one,
    category: one.category_id ? expenseCategoryOf(one.category_id).name : null,
  }));

export const cash = () => sumOf(ownAccounts(accountRows()), account => account.balance_minor);
export const cashLater = () => sumOf(ownAccounts(accountRows()), account => account.later_minor);

/** Still to be paid back. */
export const loans = () => Math.max(-(accountOutside(accountRows(), "Préstamos recibidos")?.balance_minor ?? 0), 0);

export const dutiesOwed = () => sumOf(wagesAndTaxes(), item => item.amount_minor);

/** What a fee note kept back is in its F29 and counts once. */
export const allOwed = () => loans() + dutiesOwed() + pendingOf(payables().filter(due => !paidWithF29(due)));

/** The wanted day is applied afresh in each month, so it never drifts. */
function nthDate({ frequency, starts_on, day_of_period }: RecurringItem, steps: number) {
  if (frequency === "semanal") return addDays(starts_on, 7 * steps);
  const month = addMonths(starts_on, (steps * 12) / FREQUENCIES[frequency].perYear);
  return dayOfMonth(month, day_of_period ?? Number(starts_on.slice(8)));
}

function allDates(schedule: RecurringItem, last: string) {
  const { starts_on, ends_on } = schedule;
  const dates: string[] = [];
  for (let steps = 0; ; steps++) {
    const date = nthDate(schedule, steps);
    if (date > last || (ends_on && date > ends_on)) return dates;
    if (date >= starts_on) dates.push(date);
  }
}

/** Of two equally near the earlier. */
function nearest(dates: string[], day: string) {
  const distances = dates.map(date => Math.abs(daysBetween(date, day)));
  return dates[distances.indexOf(Math.min(...distances))] ?? null;
}

/** Each expense covers the nearest date that is still open. */
export function openDates(schedule: RecurringItem, first: string, last: string) {
  const { id, direction } = schedule;
  const beyond = addDays(last, 366);
  const open = allDates(schedule, beyond);
  const spent = liveExpenses().filter(one => one.recurring_id === id && one.date <= beyond);
  for (const { date } of direction === "egreso" ? sorted(spent, one => one.date) : [])
    open.splice(open.indexOf(nearest(open, date)!), 1);
  return open.filter(date => date >= first && date <= last);
}

/** Which date an expense of that day covers, and one still nearer that another expense does. */
function recurringDue(id: number, day: string): RecurringDue {
  const schedule = found(
    recurring().find(one => one.id === id),
    "el recurrente",
  );
  const last = addDays(day, 366);
  const date = nearest(openDates(schedule, schedule.starts_on, last), day);
  const any = nearest(allDates(schedule, last), day);
  return { date, taken: any === date ? null : any };
}

function occurrences(schedule: RecurringItem, last: string) {
  const { direction, description, category, amount_minor } = schedule;
  return openDates(schedule, clock.today, last).map(
    (date): CalendarItem => ({
      date,
      kind: `${direction}_recurrente`,
      label: description,
      party: category ?? "Recurrente",
      amount_minor,
      link: null,
      overdue: false,
    }),
  );
}

/** What is settled already with a later date, as by a post-dated cheque: its document is due no more. */
function datedLater(last: string): CalendarItem[] {
  const ahead = ({ date }: { date: string }) => date > clock.today && date <= last;
  const outside = (uid: string) => isOutside(accountOf(uid));
  const item = (party: string) => ({ party: `${party} · ya registrado`, overdue: false });
  const dues = allDues();
  return [
    ...money.payments
      .filter(one => ahead(one) && one.status === "vigente" && !outside(one.account_uid))
      .map(({ date, kind, amount_minor, source_uid }) => {
        const { document, party, link } = dues.find(due => due.source_uid === source_uid)!;
        return { ...item(party), date, kind, label: document, amount_minor, link };
      }),
    ...validTransfers()
      .filter(one => ahead(one) && outside(one.from_uid) !== outside(one.to_uid))
      .map(({ date, from_uid, to_uid, amount_minor, notes }) => {
        const arrives = outside(from_uid);
        const kind = arrives ? ("cobro" as const) : ("pago" as const);
        const { name } = accountOf(arrives ? from_uid : to_uid);
        return { ...item(name), date, kind, label: notes ?? "Traspaso", amount_minor, link: null };
      }),
  ];
}

/** What is left of a fee note is its retention, always less than a fifth. Code 151 holds those of its month. */
function paidWithF29({ origin, source_uid, pending_minor, amount_minor }: Due) {
  if (origin !== "gasto" || pending_minor * 5 >= amount_minor) return false;
  const expense = byUid(spending.expenses, source_uid)!;
  const typed = f29Months.byPeriod[expense.date.slice(0, 7)]?.inputs.manual[151] ?? 0;
  return isFee(expense) && typed >= pending_minor;
}

export const comesIn = ({ kind }: CalendarItem) => kind === "cobro" || kind === "ingreso_recurrente";

export function calendar(days = 7 * PROJECTED_WEEKS - 1, more = wagesAndTaxes()) {
  const last = addDays(clock.today, days);
  const dues = [...receivables(), ...payables()]
    .filter(due => due.due_date <= last && !paidWithF29(due))
    .map(
      ({ due_date, kind, document, party, pending_minor, link }): CalendarItem => ({
        date: due_date,
        kind,
        label: document,
        party,
        amount_minor: pending_minor,
        link,
        overdue: due_date < clock.today,
      }),
    );
  return sorted(
    [
      ...datedLater(last),
      ...dues,
      ...more.filter(item => item.date <= last),
      ...recurring().flatMap(one => (one.active ? occurrences(one, last) : [])),
    ],
    item => item.date,
  );
}

function aging(dues: DueRow[]): AgingBuckets {
  const late = (from: number, to: number) =>
    sumOf(dues, due => {
      const days = daysBetween(due.due_date, clock.today);
      return days >= from && days <= to ? due.pending_minor : 0;
    });
  return {
    current_minor: late(-Infinity, 0),
    d1_30_minor: late(1, 30),
    d31_60_minor: late(31, 60),
    d61_90_minor: late(61, 90),
    d90_plus_minor: late(91, Infinity),
  };
}

export const pendingOf = (dues: DueRow[]) => sumOf(dues, due => due.pending_minor);
export const overdue = <Row extends DueRow>(dues: Row[]) => dues.filter(due => due.due_date < clock.today);

export function moneyOverview(): MoneyOverview {
  const { today } = clock;
  const [owed, owing, items, cash_minor] = [receivables(), payables(), calendar(), cash()];
  /** In so many days from a day on; what is overdue counts as due today. */
  function flows(first: number, days: number) {
    const within = items.filter(item => {
      const day = Math.max(0, daysBetween(today, item.date));
      return day >= first && day < first + days;
    });
    const inflow_minor = sumOf(within, item => (comesIn(item) ? item.amount_minor : 0));
    return { inflow_minor, outflow_minor: sumOf(within, item => item.amount_minor) - inflow_minor };
  }
  const projection: ProjectionWeek[] = [];
  for (let day = 0; day < 7 * PROJECTED_WEEKS; day += 7) {
    const [week, opening_minor] = [flows(day, 7), projection.at(-1)?.closing_minor ?? cash_minor];
    projection.push({
      start: addDays(today, day),
      end: addDays(today, day + 6),
      opening_minor,
      ...week,
      closing_minor: opening_minor + week.inflow_minor - week.outflow_minor,
    });
  }
  const lowest_minor = Math.min(cash_minor, ...projection.map(week => week.closing_minor));
  const short =
    lowest_minor < Math.min(0, cash_minor) ? projection.find(week => week.closing_minor === lowest_minor) : undefined;
  const month = flows(0, DAYS_AHEAD + 1);
  return {
    today,
    accounts: accountRows(),
    cash_minor,
    later_minor: cashLater(),
    receivable_minor: pendingOf(owed),
    receivable_overdue_minor: pendingOf(overdue(owed)),
    receivable_aging: aging(owed),
    payable_minor: pendingOf(owing),
    payable_overdue_minor: pendingOf(overdue(owing)),
    loans_minor: loans(),
    duties_minor: dutiesOwed(),
    owed_minor: allOwed(),
    payable_aging: aging(owing),
    next30_in_minor: month.inflow_minor,
    next30_out_minor: month.outflow_minor,
    in30_minor: cash_minor + month.inflow_minor - month.outflow_minor,
    projection,
    shortfall_week: short?.start ?? null,
    lowest_minor,
    receivables: owed.map(dueRow),
    payables: owing.map(dueRow),
  };
}

export const moneyAheadOperations = {
  money_overview: moneyOverview,
  money_calendar: ({ days }) => calendar(Math.min(Math.max(days, 1), 366)),
  recurring,
  recurring_due: ({ id, date }) => recurringDue(id, date),
  save_recurring: change("recurrente.guardar", ({ input }) => {
    const { amount_minor, starts_on, active, category_id = null, day_of_period = null } = input;
    const description = required(
      input.description,
      "Describe el movimiento (hasta 120 caracteres).",
      "validacion",
      120,
    );
    const ends_on = text(input.ends_on);
    if (amount_minor <= 0) refuse("El monto debe ser mayor que cero.", "monto");
    if (day_of_period !== null && (day_of_period < 1 || day_of_period > 31)) refuse("El día debe estar entre 1 y 31.");
    if (ends_on && ends_on < starts_on) refuse("La fecha de término es anterior al inicio.");
    const fields = {
      description,
      amount_minor,
      starts_on,
      ends_on,
      active,
      category_id,
      day_of_period,
      direction: input.direction as RecurringItem["direction"],
      frequency: input.frequency as Frequency,
    };
    if (input.id) Object.assign(found(schedules.all[input.id - 1], "el recurrente"), fields);
    else schedules.all.push({ ...fields, id: schedules.all.length + 1 });
    return recurring();
  }),
  expense_insights({ months }) {
    const facts = {
      today: clock.today,
      sales: liveSales().map(sale => ({ date: sale.issue_date, ...sumSales([sale]), cost: goodsCostOf(sale) })),
      expenses: liveExpenses().map(expense => ({
        date: expense.date,
        category_id: expense.category_id,
        net: expenseNet(expense),
        total: expense.total_minor,
      })),
      materials: livePurchases().map(one => ({ date: one.issue_date, net: materialsOf(one) })),
      payroll: payrollCosts(),
      payables_30d_minor: sumOf(calendar(DAYS_AHEAD, []), item => (item.kind === "pago" ? item.amount_minor : 0)),
    };
    return expenseAnalysis(facts, spending.categories, recurring(), cash(), vatRate(), months, can);
  },
} satisfies Operations;
