// The sums that reports, insights, alerts and the dashboard share. Periods include both their days.
import { addMonths, counted, formatMoney, groupBy, lastDayOf, sumOf } from "../../base";
import type { DocLine } from "../../base/api";
import { worth } from "../accounting/sources";
import { liveExpenses } from "../expenses";
import { sorted } from "../operation";
import { importTaxes } from "../own-documents";
import { livePurchases } from "../purchases";
import { lineCost, liveSales, type Sale } from "../sales";
import { clock } from "../state";
import { foundWith, goodOf, movementsOf, onHand, type Product, stock } from "../stock";
import { materialsOf } from "../vat-credit";
import { ratioPpm } from "./table";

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

export const importCreditsIn = (from: string, to: string) =>
  sumOf(
    dated(importTaxes(), tax => tax.day, from, to),
    tax => (tax.recoverable_tax && !tax.is_estimate ? tax.pesos : 0),
  );

/** The net includes what is exempt, and `costed` is its part whose cost is known. */
export function sumSales(sales: Sale[]) {
  const unknown = sumLines(sales.flatMap(linesOf).filter(isUncosted));
  const total = sumOf(sales, sale => sale.totals.total_minor);
  const tax = sumOf(sales, sale => sale.totals.tax_minor);
  const cost = sumOf(sales, sale => sumOf(sale.lines, lineCost));
  const net = total - tax;
  const uncosted = { uncosted: unknown.count, costed: net - unknown.net };
  return { count: sales.length, net, tax, total, cost, margin: net - cost, ...uncosted };
}

const linesOf = (sale: Sale) => sale.lines.map(line => ({ ...line, sale_uid: sale.uid, date: sale.issue_date }));
export const linesIn = (from: string, to: string) => salesIn(from, to).flatMap(linesOf);

/** Nobody had told the goods' cost when they were sold. */
const isUncosted = (line: DocLine) => goodOf(line.product_uid) && line.unit_cost_e4 === null;

export const sumLines = (lines: ReturnType<typeof linesIn>) => ({
  count: new Set(lines.map(line => line.sale_uid)).size,
  qty_milli: sumOf(lines, line => line.qty_milli),
  net: sumOf(lines, line => line.net_minor),
  costed: sumOf(lines, line => (isUncosted(line) ? 0 : line.net_minor)),
  cost: sumOf(lines, lineCost),
  last: lines.at(-1)?.date ?? null,
});

export function uncostedNotes(from: string, to: string) {
  const { net, costed, uncosted } = sumSales(salesIn(from, to));
  const sales = `${counted(uncosted, "venta", "ventas")} (${formatMoney(net - costed)} vendidos)`;
  const text = "la ganancia es a lo más la que ves, y en % no cuenta esa parte.";
  return costed < net ? [`Sin el costo de ${sales}: ${text}`] : [];
}

/** What counts found missing, at its cost. */
export function stockLosses(from: string, to: string) {
  const adjusted = stock.movements.filter(one => one.kind === "ajuste" && one.source_type === "AJU");
  const lost = dated(adjusted, one => one.date, from, to).filter(one => foundWith(one) < 0);
  return -sumOf([...groupBy(lost, one => one.source_uid).values()], worth);
}

/** A result in percent of the sales. What has no known cost counts as if it had cost as much as the rest. */
export const resultPpm = (result: number, sales: number, costed: number, cost: number) =>
  sales === 0 || costed <= 0 ? null : ratioPpm(result, sales)! + ratioPpm(cost, sales)! - ratioPpm(cost, costed)!;

/** As in the books: materials are a cost when they are bought, and a sold service has none by its own card. */
export const materialsIn = (from: string, to: string) => sumOf(purchasesIn(from, to), materialsOf);
export const goodsCostOf = (sale: Sale) => sumOf(sale.lines, line => (goodOf(line.product_uid) ? lineCost(line) : 0));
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
  onHand(product) > 0 && movementsOf(product)[0]!.date <= day && (last_sale ?? "") <= day;

export const toDocument = () => liveSales().filter(sale => sale.documentation_state === "pendiente");
