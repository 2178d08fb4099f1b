// The sums that reports, insights, alerts and the dashboard share. Periods include both their days.
import { addMonths, formatMoney, groupBy, lastDayOf, mulDiv, sumOf } from "../../base";
import { liveExpenses } from "../expenses";
import { sorted } from "../operation";
import { livePurchases, materialsOf } from "../purchases";
import { liveSales, type Sale } from "../sales";
import { clock } from "../state";
import { goodOf, onHand, type Product, stock } from "../stock";

export const FOR_EVER = "9999-12-31";

export const dated = <T>(list: T[], dateOf: (one: T) => string, from: string, to: string) =>
  list.filter(one => dateOf(one) >= from && dateOf(one) <= to);

/** A copy with the largest first. */
export const largestFirst = <T>(list: Iterable<T>, size: (one: T) => number) =>
  [...list].sort((a, b) => size(b) - size(a));

/** Each month that the period touches, with its days that are inside it. */
export function monthsOf(from: string, to: string) {
  const months: { month: string; from: string; to: string }[] = [];
  for (let month = from.slice(0, 7); month <= to.slice(0, 7); month = addMonths(month, 1)) {
    const [first, last] = [`${month}-01`, lastDayOf(month)];
    months.push({ month, from: from > first ? from : first, to: to < last ? to : last });
  }
  return months;
}

export const lastTwelveMonths = () => monthsOf(`${addMonths(clock.today, -11)}-01`, lastDayOf(clock.today));

/** The oldest first. */
export const salesIn = (from: string, to: string) =>
  sorted(
    dated(liveSales(), sale => sale.issue_date, from, to),
    sale => sale.issue_date,
  );
export const purchasesIn = (from: string, to: string) => dated(livePurchases(), one => one.issue_date, from, to);
export const expensesIn = (from: string, to: string) => dated(liveExpenses(), one => one.date, from, to);

/** The net includes what is exempt. */
export function sumSales(sales: Sale[]) {
  const total = sumOf(sales, sale => sale.totals.total_minor);
  const tax = sumOf(sales, sale => sale.totals.tax_minor);
  const cost = sumOf(sales, sale => sale.cost_minor);
  return { count: sales.length, net: total - tax, tax, total, cost, margin: total - tax - cost };
}

export const linesIn = (from: string, to: string) =>
  salesIn(from, to).flatMap(sale => sale.lines.map(line => ({ ...line, sale_uid: sale.uid, date: sale.issue_date })));

export const sumLines = (lines: ReturnType<typeof linesIn>) => ({
  count: new Set(lines.map(line => line.sale_uid)).size,
  qty_milli: sumOf(lines, line => line.qty_milli),
  net: sumOf(lines, line => line.net_minor),
  cost: sumOf(lines, line => mulDiv(line.qty_milli, line.unit_cost_e4 ?? 0, 10_000_000)),
  last: lines.at(-1)?.date ?? null,
});

/** Of goods that were sold before they had a cost. */
export const uncostedIn = (from: string, to: string) =>
  sumLines(linesIn(from, to).filter(line => goodOf(line.product_uid) && !line.unit_cost_e4));

export function uncostedNotes(from: string, to: string) {
  const { net } = uncostedIn(from, to);
  return net > 0
    ? [`Incluye ${formatMoney(net)} de productos que al venderse aún no tenían costo: la ganancia real es menor.`]
    : [];
}

/** As in the books: materials are a cost when they are bought, and a sold service has none by its own card. */
export const materialsIn = (from: string, to: string) => sumOf(purchasesIn(from, to), materialsOf);
export const serviceCostIn = (from: string, to: string) =>
  sumLines(linesIn(from, to).filter(line => !goodOf(line.product_uid))).cost;

/** Answers the function that tells what was sold of a product. */
export function soldIn(from: string, to: string) {
  const lines = groupBy(linesIn(from, to), line => line.product_uid);
  return ({ uid }: Product) => sumLines(lines.get(uid) ?? []);
}

export const productsByName = () => sorted(stock.products, product => product.name);
export const productLink = (product: Product) => `/inventario/producto/${product.uid}`;
export const atMinimum = (good: Product) => good.min_milli > 0 && onHand(good) <= good.min_milli;

/** It has stock, was there by that day, and has not been sold after it. */
export const idleSince = (day: string, product: Product, last_sale: string | null) =>
  onHand(product) > 0 && product.created_at.slice(0, 10) <= day && (last_sale ?? "") <= day;

export const toDocument = () => liveSales().filter(sale => sale.documentation_state === "pendiente");
