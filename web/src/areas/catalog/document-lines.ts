import { newKey, type PricedLine } from "../../base";
import type { ProductSummary } from "../../base/api";

export interface DocumentLine extends PricedLine {
  key: number;
  product_uid: string | null;
  description: string;
}

/** What the product picker gave, added to a document. A product that is there already gets one unit more. */
export function withPicked(
  lines: readonly DocumentLine[],
  product: ProductSummary | null,
  text: string,
  unit_price_minor: number,
) {
  const there = product && lines.find(line => line.product_uid === product.uid);
  if (there) {
    const line = { ...there, qty_milli: there.qty_milli + 1000 };
    return { line, lines: lines.map(old => (old === there ? line : old)), isNew: false };
  }
  const line: DocumentLine = {
    key: newKey(),
    product_uid: product?.uid ?? null,
    description: product?.name ?? text,
    qty_milli: 1000,
    unit_price_minor,
    discount_ppm: 0,
    taxable: product?.taxable ?? true,
  };
  return { line, lines: [...lines, line], isNew: true };
}
