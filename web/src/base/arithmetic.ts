// What an editor calculates while the user types. The program calculates the same again when it saves.

/** The whole, in parts per million. */
export const MILLION = 1_000_000;

/** Rounded half away from zero. */
export function divRound(value: bigint, by: bigint): number {
  const [size, part] = [value < 0n ? -value : value, by < 0n ? -by : by];
  const rounded = Number((2n * size + part) / (2n * part));
  return value < 0n !== by < 0n && rounded ? -rounded : rounded;
}

/** a × b ÷ c on whole numbers, rounded half away from zero; the product may be of any size. */
export const mulDiv = (a: number, b: number, c: number) => divRound(BigInt(a) * BigInt(b), BigInt(c));

/** That share of an amount. */
export const atRate = (amount: number, rate_ppm: number) => mulDiv(amount, rate_ppm, MILLION);

/** An amount of another currency in pesos. */
export const toClp = (amount_minor: number, decimals: number, rate_e6: number) =>
  mulDiv(amount_minor, rate_e6, 10 ** decimals * MILLION);

/** What the customer pays for a net price, and back. Without a rate there is no VAT. */
export const grossFromNet = (net: number, rate_ppm: number | null) => net + atRate(net, Math.max(rate_ppm ?? 0, 0));
export const netFromGross = (gross: number, rate_ppm: number | null) =>
  mulDiv(gross, MILLION, MILLION + Math.max(rate_ppm ?? 0, 0));

export interface PricedLine {
  qty_milli: number;
  unit_price_minor: number;
  /** With VAT, if the price was given so: a taxed line then counts from it. */
  gross_price_minor?: number | null;
  discount_ppm: number;
  taxable: boolean;
}

/** A line at one of its prices. */
export function lineAmounts(
  { qty_milli, discount_ppm, unit_price_minor }: Omit<PricedLine, "taxable">,
  price = unit_price_minor,
) {
  const full = mulDiv(qty_milli, price, 1000);
  const discount = atRate(full, discount_ppm);
  return { net: full - discount, discount };
}

/** Amounts with VAT, and what each adds to the net of their sum: so the parts make up the whole. */
function shares(rate_ppm: number | null) {
  const all = { gross: 0, net: 0 };
  const netOf = (amount: number) => {
    const before = all.net;
    all.gross += amount;
    all.net = netFromGross(all.gross, rate_ppm);
    return all.net - before;
  };
  return { all, netOf };
}

/**
 * A document's lines and totals. VAT is rounded once: added to the net of the lines priced without it, and taken out
 * of what the others come to. Without a rate every line is exempt.
 */
export function documentAmounts(lines: readonly PricedLine[], rate_ppm: number | null) {
  const totals = { net_minor: 0, exempt_minor: 0, discount_minor: 0, tax_minor: 0, total_minor: 0 };
  const [sold, discounted] = [shares(rate_ppm), shares(rate_ppm)];
  const amounts = lines.map(line => {
    const taxed = line.taxable && rate_ppm !== null;
    const gross = taxed ? (line.gross_price_minor ?? null) : null;
    let { net, discount } = lineAmounts(line, gross ?? undefined);
    if (gross !== null) [net, discount] = [sold.netOf(net), discounted.netOf(discount)];
    totals[taxed ? "net_minor" : "exempt_minor"] += net;
    totals.discount_minor += discount;
    return { net_minor: net, discount_minor: discount };
  });
  totals.tax_minor = atRate(totals.net_minor - sold.all.net, rate_ppm ?? 0) + sold.all.gross - sold.all.net;
  totals.total_minor = totals.net_minor + totals.exempt_minor + totals.tax_minor;
  return { lines: amounts, totals };
}

export const documentTotals = (lines: readonly PricedLine[], rate_ppm: number | null) =>
  documentAmounts(lines, rate_ppm).totals;

type Price = Pick<PricedLine, "unit_price_minor" | "gross_price_minor" | "taxable">;

/** What the customer pays for one. */
export const priceWithVat = ({ unit_price_minor, gross_price_minor, taxable }: Price, rate_ppm: number | null) =>
  taxable && rate_ppm !== null ? (gross_price_minor ?? grossFromNet(unit_price_minor, rate_ppm)) : unit_price_minor;

/**
 * A stored document's lines as they are read: with VAT once a price was given so. The other prices then need the rate
 * that the document was written with.
 */
export function readableLines<Line extends PricedLine & { net_minor: number }>(
  lines: readonly Line[],
  total_minor: number,
  rate_ppm: number | null,
) {
  const given = (line: Line) => typeof line.gross_price_minor === "number";
  const needsRate = lines.some(line => line.taxable && line.unit_price_minor > 0 && !given(line));
  const withVat = lines.some(given) && (!needsRate || documentTotals(lines, rate_ppm).total_minor === total_minor);
  let net = 0;
  const taxed = (amount: number) => {
    const before = grossFromNet(net, rate_ppm);
    net += amount;
    return grossFromNet(net, rate_ppm) - before;
  };
  const read = lines.map(line => {
    if (!withVat || !line.taxable) return { ...line, price: line.unit_price_minor, total: line.net_minor };
    const price = line.gross_price_minor ?? priceWithVat(line, rate_ppm);
    return { ...line, price, total: given(line) ? lineAmounts(line, price).net : taxed(line.net_minor) };
  });
  return { withVat, lines: read };
}
