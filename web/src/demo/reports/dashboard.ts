// The owner's home. What a user may not see is 0, none or empty.
import { sumOf } from "../../base";
import type { HomeDashboard } from "../../base/api";
import { vatRate } from "../business";
import { payables, receivables } from "../dues";
import { cash, overdue, pendingOf } from "../money-ahead";
import { sorted } from "../operation";
import { creditOf } from "../purchases";
import { clock, part } from "../state";
import { goodsByName, onHand, stock } from "../stock";
import { can } from "../users";
import { alerts } from "./alerts";
import {
  atMinimum,
  expensesIn,
  FOR_EVER,
  largestFirst,
  lastTwelveMonths,
  materialsIn,
  purchasesIn,
  salesIn,
  serviceCostIn,
  sumSales,
  toDocument,
  uncostedIn,
} from "./facts";
import { truncatedPpm } from "./table";

const [MOST_LOW_STOCK, MOST_UPCOMING] = [20, 6];
const MARGIN_OF_OLD_SALES = 0.34 / 1.19;

/** What was sold in the months before the detailed records began. Only the chart knows of it. */
export const history = part(() => ({ salesByMonth: {} as Record<string, number> }));

function moneyFigures() {
  const [owed, owing] = can("dinero.ver") ? [receivables(), payables()] : [[], []];
  const ahead = [...owed, ...owing].filter(due => due.due_date >= clock.today);
  return {
    cash_minor: can("dinero.ver") ? cash() : 0,
    receivable_minor: pendingOf(owed),
    receivable_overdue_minor: pendingOf(overdue(owed)),
    payable_minor: pendingOf(owing),
    upcoming_payments: sorted(ahead, due => due.due_date)
      .slice(0, MOST_UPCOMING)
      .map(({ document, party, due_date, pending_minor, kind }) => ({
        label: `${document} · ${party}`,
        date: due_date,
        amount_minor: pending_minor,
        kind,
      })),
  };
}

const lowStock = () =>
  largestFirst(goodsByName().filter(atMinimum), good => good.min_milli - onHand(good))
    .slice(0, MOST_LOW_STOCK)
    .map(good => ({ uid: good.uid, name: good.name, on_hand_milli: onHand(good), min_milli: good.min_milli }));

const stockLosses = (from: string) =>
  stock.movements.filter(
    one => one.date >= from && one.kind === "ajuste" && one.source_type === "AJU" && one.qty_milli < 0,
  ).length;

export function dashboard(): HomeDashboard {
  const [seesSales, seesMoney] = [can("ventas.ver"), can("dinero.ver")];
  const seesMargins = seesSales && can("costos.ver");
  const sales = (from: string, to: string) => (seesSales ? salesIn(from, to) : []);
  const months = lastTwelveMonths();
  const [before, start] = [months[10]!, months[11]!.from];
  const todays = sales(clock.today, clock.today);
  const [today, month] = [sumSales(todays), sumSales(sales(start, FOR_EVER))];
  const [purchases, expenses] = [purchasesIn(start, FOR_EVER), expensesIn(start, FOR_EVER)];
  const month_expenses_minor = seesMoney ? sumOf(expenses, one => one.net_minor) : 0;
  const vatPaid = sumOf(purchases, creditOf) + sumOf(expenses, one => one.tax_minor);
  return {
    today_sales_minor: today.total,
    today_sales_count: today.count,
    today_profit_minor: seesMargins ? today.margin : 0,
    today_customers: new Set(todays.map(sale => sale.customer_uid ?? sale.uid)).size,
    month_sales_minor: month.total,
    month_net_minor: month.net,
    month_margin_ppm: seesMargins ? truncatedPpm(month.margin, month.net) : null,
    month_expenses_minor,
    month_profit_minor: seesMargins
      ? month.margin + serviceCostIn(start, FOR_EVER) - materialsIn(start, FOR_EVER) - month_expenses_minor
      : 0,
    month_stock_losses: seesMargins ? stockLosses(start) : 0,
    month_uncosted_sales: seesMargins ? uncostedIn(start, FOR_EVER).count : 0,
    month_purchases_minor: can("compras.ver") ? sumOf(purchases, one => one.totals.total_minor - creditOf(one)) : 0,
    month_prev_sales_minor: sumSales(sales(before.from, before.to)).total,
    month_prev_same_minor: sumSales(sales(before.from, before.month + clock.today.slice(7))).total,
    tax_estimate_minor: seesSales && seesMoney && vatRate() ? month.tax - vatPaid : null,
    ...moneyFigures(),
    low_stock: can("inventario.ver") || can("productos.ver") ? lowStock() : [],
    pending_documentation: seesSales ? toDocument().length : 0,
    series: months.map(({ month, from, to }) => {
      const [old, { total, margin }] = [(seesSales && history.salesByMonth[month]) || 0, sumSales(sales(from, to))];
      const margin_minor = seesMargins ? Math.round(old * MARGIN_OF_OLD_SALES) + margin : 0;
      return { month, sales_minor: old + total, margin_minor };
    }),
    alerts: alerts(),
  };
}
