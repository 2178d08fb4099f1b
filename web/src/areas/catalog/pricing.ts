import { atRate, MILLION, mulDiv, toClp } from "../../base";
import type { CostSheet } from "../../base/api";

/** What the customer pays for a net price. Without a rate there is no VAT. */
export const grossFromNet = (net: number, rate_ppm: number | null) => net + atRate(net, Math.max(rate_ppm ?? 0, 0));
export const netFromGross = (gross: number, rate_ppm: number | null) =>
  mulDiv(gross, MILLION, MILLION + Math.max(rate_ppm ?? 0, 0));

/** The share of the price that is profit, and the profit beside what was paid. Both without VAT. */
export const marginOnPrice = (price: number, cost: number) => (price > 0 && cost > 0 ? (price - cost) / price : null);
export const markupOnCost = (price: number, cost: number) => (cost > 0 ? (price - cost) / cost : null);

/** 0.125 → 12,5 % */
export const formatRatio = (ratio: number | null, decimals = 1) =>
  ratio === null ? "—" : (ratio * 100).toFixed(decimals).replace(".", ",").replace("-", "−") + " %";

/** A cost per unit in ten-thousandths of a peso, in pesos. */
export const pesosOf = (cost_e4: number) => mulDiv(cost_e4, 1, 10_000);

export const EMPTY_COST_SHEET: CostSheet = {
  purchase_minor: 0,
  currency: "CLP",
  currency_digits: 0,
  fx_rate_e6: 0,
  freight_minor: 0,
  shipping_minor: 0,
  labor_minor: 0,
  other_minor: 0,
  units_milli: 1000,
  pesos_include_tax: false,
};

export const isUsed = (sheet: CostSheet | null) =>
  !!sheet &&
  [sheet.purchase_minor, sheet.freight_minor, sheet.shipping_minor, sheet.labor_minor, sheet.other_minor].some(
    amount => amount > 0,
  );

/** What one unit of a batch costs. The program calculates the same again when it saves. */
export function costSheetTotals(sheet: CostSheet, rate_ppm: number | null) {
  const notes: string[] = [];
  if (sheet.pesos_include_tax && rate_ppm === null)
    notes.push("El negocio no tiene tasa de IVA: los montos en pesos se usan tal cual.");
  const withoutTax = (pesos: number) => netFromGross(Math.max(pesos, 0), sheet.pesos_include_tax ? rate_ppm : null);

  let purchase_clp = 0;
  if (!sheet.currency || sheet.currency.toUpperCase() === "CLP") purchase_clp = withoutTax(sheet.purchase_minor);
  else if (sheet.purchase_minor > 0 && sheet.fx_rate_e6 <= 0)
    notes.push(`Falta el tipo de cambio de ${sheet.currency}: la compra no se sumó.`);
  else purchase_clp = toClp(Math.max(sheet.purchase_minor, 0), sheet.currency_digits, sheet.fx_rate_e6);

  const freight_clp = withoutTax(sheet.freight_minor);
  const shipping_clp = withoutTax(sheet.shipping_minor);
  const labor_clp = Math.max(sheet.labor_minor, 0); // labour carries no VAT
  const other_clp = withoutTax(sheet.other_minor);
  const total_clp = purchase_clp + freight_clp + shipping_clp + labor_clp + other_clp;
  const units_milli = sheet.units_milli > 0 ? sheet.units_milli : 1000;
  const unit_cost_e4 = mulDiv(total_clp, 10_000_000, units_milli);
  return {
    notes,
    purchase_clp,
    freight_clp,
    shipping_clp,
    labor_clp,
    other_clp,
    total_clp,
    units_milli,
    unit_cost_e4,
    unit_cost_clp: pesosOf(unit_cost_e4),
  };
}
