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

export interface PricedLine {
  qty_milli: number;
  unit_price_minor: number;
  discount_ppm: number;
  taxable: boolean;
}

export function lineAmounts(line: Omit<PricedLine, "taxable">) {
  const gross = mulDiv(line.qty_milli, line.unit_price_minor, 1000);
  const discount = atRate(gross, line.discount_ppm);
  return { gross, discount, net: gross - discount };
}

/** Totals of a document; without a tax rate every line is exempt. Tax is rounded once, on the sum. */
export function documentTotals(lines: readonly PricedLine[], rate_ppm: number | null) {
  const totals = { net_minor: 0, exempt_minor: 0, discount_minor: 0, tax_minor: 0, total_minor: 0 };
  for (const line of lines) {
    const { discount, net } = lineAmounts(line);
    totals.discount_minor += discount;
    totals[line.taxable && rate_ppm !== null ? "net_minor" : "exempt_minor"] += net;
  }
  totals.tax_minor = atRate(totals.net_minor, rate_ppm ?? 0);
  totals.total_minor = totals.net_minor + totals.exempt_minor + totals.tax_minor;
  return totals;
}
