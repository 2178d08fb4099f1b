import { documentAmounts, netFromGross } from "../base";
import type { BuyLineInput, DocLine, LineInput, PurchaseLine } from "../base/api";
import { vatRate } from "./business";
import { catalogOperations } from "./catalog";
import { refuse } from "./operation";
import { stock } from "./stock";

/** The lines of a document, checked and numbered, and its totals. */
export function priceLines(given: LineInput[], price = "precio") {
  if (given.length === 0) refuse("Agrega al menos un producto o servicio.", "sin_lineas");
  const rate_ppm = vatRate();
  const lines = given.map((line, place) => {
    const { qty_milli, discount_ppm, taxable } = line;
    const gross_price_minor = taxable && rate_ppm !== null ? (line.gross_price_minor ?? null) : null;
    const unit_price_minor =
      gross_price_minor === null ? line.unit_price_minor : netFromGross(gross_price_minor, rate_ppm);
    const description = line.description.trim();
    if (!description || qty_milli <= 0 || unit_price_minor < 0 || discount_ppm < 0 || discount_ppm > 1_000_000)
      refuse(
        `Revisa la línea ${place + 1}: necesita descripción, cantidad mayor que cero y ${price}.`,
        "linea_invalida",
      );
    return {
      line_no: place + 1,
      product_uid: line.product_uid || null,
      product_name: null, // told when the document is read
      description,
      qty_milli,
      unit_price_minor,
      discount_ppm,
      gross_price_minor,
      taxable,
      unit_cost_e4: null,
    };
  });
  const amounts = documentAmounts(lines, rate_ppm);
  return {
    lines: lines.map((line, place): DocLine => ({ ...line, ...amounts.lines[place]! })),
    totals: amounts.totals,
  };
}

/** What a line of free text means. */
export const goodsNamed = (name: string) =>
  stock.products.find(product => product.kind === "producto" && product.name === name.trim());

/**
 * Two lines of one name are one product. What is received tells its cost itself. A boleta's lines hold their VAT, so
 * they don't tell what is exempt.
 */
function productNamed(line: BuyLineInput, received: boolean, boleta: boolean) {
  const name = line.description.trim();
  const there = goodsNamed(name);
  if (there) return there.uid;
  const { unit_cost_minor, taxable } = line;
  const cost_minor = received ? null : unit_cost_minor;
  const input = { name, kind: "producto", price_minor: 0, cost_minor, taxable: taxable || boleta };
  return catalogOperations.add_product({ input }).uid;
}

export function priceBuyLines(given: BuyLineInput[], received: boolean, boleta = false) {
  const { lines, totals } = priceLines(
    given.map(line => ({
      ...line,
      product_uid: line.creates_product ? productNamed(line, received, boleta) : line.product_uid,
      unit_price_minor: line.unit_cost_minor,
      gross_price_minor: line.gross_cost_minor,
      discount_ppm: 0,
    })),
    "costo",
  );
  const bought = ({
    line_no,
    product_uid,
    product_name,
    description,
    qty_milli,
    unit_price_minor,
    gross_price_minor,
    taxable,
    net_minor,
  }: DocLine): PurchaseLine => ({
    line_no,
    product_uid,
    product_name,
    description,
    qty_milli,
    unit_cost_minor: unit_price_minor,
    gross_cost_minor: gross_price_minor,
    taxable,
    net_minor,
  });
  return { lines: lines.map(bought), totals };
}
