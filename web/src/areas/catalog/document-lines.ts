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
 * What the product picker gave, added to a document. A product that is there already gets one unit more; unless it
 * was `read`, the quantity typed next comes on top of `before_milli`.
 */
export function withPicked(
  lines: readonly DocumentLine[],
  product: ProductSummary | null,
  text: string,
  price: Pick<PricedLine, "unit_price_minor" | "gross_price_minor">,
  read = false,
) {
  const there = product && lines.find(line => line.product_uid === product.uid);
  if (there) {
    const line = { ...there, qty_milli: there.qty_milli + 1000 };
    return {
      line,
      isNew: false,
      before_milli: read ? 0 : there.qty_milli,
      lines: lines.map(old => (old === there ? line : old)),
    };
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
