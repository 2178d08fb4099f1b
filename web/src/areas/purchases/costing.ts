import { grossFromNet, netFromGross } from "../../base";
import { isBoleta } from "../documents/kinds";
import type { Line } from "./lines";

/** How the unit costs of a document are typed and shown. */
export interface Costing {
  rate_ppm: number | null;
  /** Each holds its VAT. */
  withVat: boolean;
  /** So they always do here, and it is no credit but part of the cost. */
  boleta: boolean;
}

export const costingOf = (rate_ppm: number | null, withVat: boolean, kind: string | null = null): Costing => {
  const boleta = isBoleta(kind);
  return { rate_ppm, withVat: boleta || (withVat && rate_ppm !== null), boleta };
};

/** A cost that the program knows, and whether it holds its VAT. */
export interface KnownCost {
  amount_minor: number;
  withVat: boolean;
}

export const shownCost = (known: KnownCost, taxable: boolean, { withVat, rate_ppm }: Costing) =>
  known.withVat === withVat || !taxable
    ? known.amount_minor
    : (withVat ? grossFromNet : netFromGross)(known.amount_minor, rate_ppm);

/** What was typed is copied from the document, and stands however it is read. What was proposed follows. */
export const reread = (lines: readonly Line[], costing: Costing) =>
  lines.map(line => (line.known ? { ...line, unit_price_minor: shownCost(line.known, line.taxable, costing) } : line));

/** The lines as they count. */
export const priced = (lines: readonly Line[], { withVat, boleta, rate_ppm }: Costing): Line[] =>
  lines.map(line => {
    if (boleta) return { ...line, taxable: false };
    if (!withVat || !line.taxable) return line;
    const gross_price_minor = line.unit_price_minor;
    return { ...line, gross_price_minor, unit_price_minor: netFromGross(gross_price_minor, rate_ppm) };
  });
