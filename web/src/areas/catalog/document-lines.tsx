import { type ReactNode, useMemo } from "react";
import { newKey, normalizeText, type PricedLine, present } from "../../base";
import type { ProductSummary } from "../../base/api";
import { call } from "../../core/backend";
import { Checkbox, type LineColumn, TwoLines, useLoad } from "../../ui";

export interface DocumentLine extends PricedLine {
  key: number;
  product_uid: string | null;
  description: string;
}

type NamedLine = Pick<DocumentLine, "product_uid" | "description">;

/** For `withKeys`. */
export const lineName = ({ product_uid, description }: NamedLine) => product_uid ?? description;

/** The products of a document's lines, by their uid. */
export async function productsOf(lines: readonly Pick<DocumentLine, "product_uid">[]) {
  const uids = new Set(lines.flatMap(line => line.product_uid ?? []));
  const products = await Promise.all([...uids].map(uid => call("product", { uid }).catch(() => null)));
  return new Map(present(products).map(product => [product.uid, product]));
}

export type Products = Awaited<ReturnType<typeof productsOf>>;

/** For a form: those of its first lines. What is chosen later is to be set in it. */
export function useProducts(lines: readonly Pick<DocumentLine, "product_uid">[]): Products {
  const stored = useLoad(() => productsOf(lines), []).data;
  return useMemo(() => new Map(stored), [stored]);
}

interface FreeText {
  line_no: number;
  product_uid: string | null;
  description: string;
}

/** The lines of free text that have the name of goods: they were written before there was such a product. */
export async function goodsNamed(lines: readonly FreeText[]) {
  const named = lines.map(async ({ line_no, product_uid, description }) => {
    if (product_uid) return null;
    const query = description.trim();
    const products = await call("search_products", { query }).catch(() => []);
    const product = products.find(one => one.kind === "producto" && one.name === query);
    return product ? { line_no, product } : null;
  });
  return present(await Promise.all(named));
}

/** For a column's `onFinish`: another product's name, written over that of a line's own, means that product. */
export function renamed<Part>(
  { product_uid, description }: NamedLine,
  products: Products,
  take: (product: ProductSummary) => Part,
) {
  if (!product_uid) return null;
  const text = normalizeText(description);
  const means = async () => {
    const found = await call("search_products", { query: description.trim() }).catch(() => []);
    const named = found.filter(({ name }) => normalizeText(name) === text);
    const product = named.find(({ uid }) => uid === product_uid) ?? named[0];
    if (!product || product.uid === product_uid) return null;
    products.set(product.uid, product);
    return { product_uid: product.uid, description: product.name, ...take(product) };
  };
  return means();
}

/**
 * The name of a line's product, unless its text says it. Of goods that arrive, "Pan integral" could be another product
 * than "Pan", so there it must be the same.
 */
export function nameBehind(description: string, product: string | null | undefined, arrives = false) {
  if (!product) return null;
  const [text, name] = [normalizeText(description), normalizeText(product)];
  return (arrives ? text === name : ` ${text} `.includes(` ${name} `)) ? null : product;
}

interface DescriptionProps {
  line: { description: string; product_name: string | null };
  arrives?: boolean;
  exempt?: boolean;
  children?: ReactNode;
}

/** The text of a stored line, and the product behind it. */
export function Description({
  line: { description, product_name },
  arrives,
  exempt,
  children = description,
}: DescriptionProps) {
  const name = nameBehind(description, product_name, arrives);
  const text = (
    <>
      {children}
      {exempt && <span className="muted"> (exento)</span>}
    </>
  );
  return name ? <TwoLines main={text} sub={`Producto: ${name}`} /> : text;
}

interface MovedProductProps {
  line: NamedLine;
  products: Products;
  arrives?: boolean;
  /** Where it can be given its own product. */
  children?: ReactNode;
}

/** Below a text that was written over a product's name, and is no other product's. */
export function MovedProduct({ line: { product_uid, description }, products, arrives, children }: MovedProductProps) {
  const name = nameBehind(description, products.get(product_uid ?? "")?.name, arrives);
  return (
    name && (
      <div>
        <span className="text-warning">Sigue siendo {name}.</span> {children}
      </div>
    )
  );
}

/** Whether each line bears VAT, and what else changes with that. */
export const vatColumn = <Line extends DocumentLine>(
  follow?: (line: Line, taxable: boolean) => Partial<Line>,
): LineColumn<Line> => ({
  key: "taxable",
  header: "IVA",
  width: "3rem",
  align: "center",
  render: (line, change) => (
    <Checkbox
      label={<span className="sr-only">Afecto a IVA</span>}
      value={line.taxable}
      onChange={taxable => change({ ...follow?.(line, taxable), taxable } as Partial<Line>, true)}
    />
  ),
});

/** What the customer pays for it, without VAT, is less than what it cost. A cost that is hidden or unknown is 0. */
export const isBelowCost = (
  line: Pick<DocumentLine, "product_uid" | "unit_price_minor" | "discount_ppm">,
  products: Products,
) =>
  line.unit_price_minor * (1_000_000 - line.discount_ppm) < (products.get(line.product_uid ?? "")?.cost_e4 ?? 0) * 100;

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
