import { mulDiv, sum, toClp } from "../../base";

export interface ExportSale {
  currency_decimals: number;
  rate_e6: number;
  items: readonly { qty_milli: number; unit_price_minor: number; unit_cost_e4: number }[];
  costs_clp: readonly number[];
}

/** What selling abroad leaves, and how much must be sold for it to leave anything. */
export function exportMargin({ currency_decimals, rate_e6, items, costs_clp: costs }: ExportSale) {
  const amounts = items.map(item => mulDiv(item.qty_milli, item.unit_price_minor, 1000));
  const revenue_clp = sum(amounts.map(amount => toClp(amount, currency_decimals, rate_e6)));
  const goods_cost_clp = sum(items.map(item => mulDiv(item.qty_milli, item.unit_cost_e4, 10_000_000)));
  const costs_clp = sum(costs);
  const contribution = revenue_clp - goods_cost_clp;
  const profit_clp = contribution - costs_clp;
  return {
    revenue_minor: sum(amounts),
    revenue_clp,
    goods_cost_clp,
    costs_clp,
    profit_clp,
    margin_ppm: revenue_clp > 0 ? mulDiv(profit_clp, 1_000_000, revenue_clp) : null,
    breakeven_revenue_clp: contribution > 0 ? mulDiv(costs_clp, revenue_clp, contribution) : null,
  };
}

/** The lowest unit price, in the sale's currency, that covers everything. Only a sale of one product has one. */
export function leastUnitPrice(sale: ExportSale): number | null {
  const [only, ...more] = sale.items;
  if (!only || more.length > 0 || only.qty_milli <= 0 || sale.rate_e6 <= 0) return null;
  const { goods_cost_clp, costs_clp } = exportMargin(sale);
  const by = BigInt(only.qty_milli) * BigInt(sale.rate_e6);
  return Number((BigInt(goods_cost_clp + costs_clp) * 10n ** BigInt(9 + sale.currency_decimals) + by - 1n) / by);
}

/** Each Incoterm has the seller pay so many of these, from the first on. */
const SELLER_COSTS = [
  "Flete internacional",
  "Seguro internacional",
  "Entrega en destino",
  "Derechos e impuestos en destino",
];
export const SALE_INCOTERMS = { EXW: 0, FCA: 0, FOB: 0, CFR: 1, CIF: 2, CPT: 1, CIP: 2, DAP: 3, DDP: 4 };
export type SaleIncoterm = keyof typeof SALE_INCOTERMS;

export const missingSellerCosts = (incoterm: SaleIncoterm, labels: readonly string[]) =>
  SELLER_COSTS.slice(0, SALE_INCOTERMS[incoterm]).filter(
    cost => !labels.some(label => label.trim().toLowerCase() === cost.toLowerCase()),
  );
