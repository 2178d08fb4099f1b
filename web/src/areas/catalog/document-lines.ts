import { newKey, type PricedLine } from "../../base";
import type { ProductSummary } from "../../base/api";

export interface DocumentLine extends PricedLine {
  key: number;
  product_uid: string | null;
  description: string;
}

/** For `withKeys`. */
export const lineName = ({ product_uid, description }: Pick<DocumentLine, "product_uid" | "description">) =>
  product_uid ?? description;

/**
 * What the product picker gave, added to a document. The first line of the product that `takes` more gets one unit,
 * on top of `before_milli`.
 */
export function withPicked(
  lines: readonly DocumentLine[],
  product: ProductSummary | null,
  text: string,
  price: Pick<PricedLine, "unit_price_minor" | "gross_price_minor">,
  takes: (line: DocumentLine) => boolean = () => true,
) {
  const there = product && lines.find(line => line.product_uid === product.uid && takes(line));
  if (there) {
    const line = { ...there, qty_milli: there.qty_milli + 1000 };
    return { line, isNew: false, before_milli: there.qty_milli, lines: lines.map(old => (old === there ? line : old)) };
  }
  const line: DocumentLine = {
    key: newKey(),
    product_uid: product?.uid ?? null,
    description: product?.name ?? text,
    qty_milli: 1000,
    ...price,
    discount_ppm: 0,
    taxable: product?.taxable ?? true,
  };
  return { line, isNew: true, before_milli: 0, lines: [...lines, line] };
}
