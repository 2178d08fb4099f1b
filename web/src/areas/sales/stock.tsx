import { formatQty, groupBy, present, sumOf } from "../../base";
import { call } from "../../core/backend";

interface Taken {
  product_uid: string | null;
  qty_milli: number;
}

/** The products of a document's lines, by their uid. */
export async function productsOf(lines: readonly Taken[]) {
  const uids = new Set(lines.flatMap(line => line.product_uid ?? []));
  const products = await Promise.all([...uids].map(uid => call("product", { uid }).catch(() => null)));
  return new Map(present(products).map(product => [product.uid, product]));
}

export type Products = Awaited<ReturnType<typeof productsOf>>;

/** What is sold of each product beyond its stock: "Taladro (hay 2)". */
export const shortages = (lines: readonly Taken[], products: Products) =>
  [...groupBy(lines, line => products.get(line.product_uid ?? ""))].flatMap(([product, taken]) =>
    product?.kind === "producto" && sumOf(taken, line => line.qty_milli) > product.sellable_milli
      ? `${product.name} (hay ${formatQty(Math.max(0, product.sellable_milli))})`
      : [],
  );

/** What a line can take from the stock; a service has none. */
export function StockHint({ line, products }: { line: Taken; products: Products }) {
  const product = products.get(line.product_uid ?? "");
  if (product?.kind !== "producto") return null;
  const { sellable_milli: stock } = product;
  return line.qty_milli > stock ? (
    <span className="text-warning">{stock > 0 ? `solo hay ${formatQty(stock)}` : "sin stock"}</span>
  ) : (
    `stock ${formatQty(stock)}`
  );
}
