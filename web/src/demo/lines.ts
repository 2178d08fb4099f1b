import { documentTotals, lineAmounts } from "../base";
import type { BuyLineInput, DocLine, LineInput, PurchaseLine } from "../base/api";
import { vatRate } from "./business";
import { refuse } from "./operation";

/** The lines of a document, checked and numbered, and its totals. */
export function priceLines(given: LineInput[], price = "precio") {
  if (given.length === 0) refuse("Agrega al menos un producto o servicio.", "sin_lineas");
  const lines = given.map((line, place): DocLine => {
    const { qty_milli, unit_price_minor, discount_ppm, taxable } = line;
    const description = line.description.trim();
    if (!description || qty_milli <= 0 || unit_price_minor < 0 || discount_ppm < 0 || discount_ppm > 1_000_000)
      refuse(
        `Revisa la línea ${place + 1}: necesita descripción, cantidad mayor que cero y ${price}.`,
        "linea_invalida",
      );
    const { net, discount } = lineAmounts(line);
    return {
      line_no: place + 1,
      product_uid: line.product_uid || null,
      description,
      qty_milli,
      unit_price_minor,
      discount_ppm,
      taxable,
      net_minor: net,
      discount_minor: discount,
      unit_cost_e4: null,
    };
  });
  return { lines, totals: documentTotals(lines, vatRate()) };
}

export function priceBuyLines(given: BuyLineInput[]) {
  const { lines, totals } = priceLines(
    given.map(line => ({ ...line, unit_price_minor: line.unit_cost_minor, discount_ppm: 0 })),
    "costo",
  );
  const bought = ({
    line_no,
    product_uid,
    description,
    qty_milli,
    unit_price_minor,
    taxable,
    net_minor,
  }: DocLine): PurchaseLine => ({
    line_no,
    product_uid,
    description,
    qty_milli,
    unit_cost_minor: unit_price_minor,
    taxable,
    net_minor,
  });
  return { lines: lines.map(bought), totals };
}
