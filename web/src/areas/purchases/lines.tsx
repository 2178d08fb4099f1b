import { type Dispatch, type ReactNode, type SetStateAction, useEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import {
  counted,
  documentTotals,
  formatDate,
  formatMoney,
  grossFromNet,
  lineAmounts,
  netFromGross,
  sumOf,
  unitsText,
  withKeys,
} from "../../base";
import type { BuyLineInput, DocTotals, ProductSummary, PurchaseLine } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import {
  Card,
  Checkbox,
  completeLine,
  field,
  type LineColumn,
  LineEditor,
  type LineEditorHandle,
  type Total,
  useLoad,
  writes,
} from "../../ui";
import {
  type DocumentLine,
  lineName,
  MovedProduct,
  type Products,
  renamed,
  useProducts,
  withPicked,
} from "../catalog/document-lines";
import { ProductEditor } from "../catalog/editor";
import { pesosOf } from "../catalog/pricing";
import { ProductPicker } from "../catalog/product-picker";
import { costHeader, isBoleta } from "../documents/kinds";
import { TypedTotals } from "../documents/typed-totals";
import "./purchases.css";

/** A line while it is being written. Its price is what the supplier asks, without discounts. */
export interface Line extends DocumentLine {
  /** What was paid the last time. */
  hint?: string;
  /** It stands in a boleta: its price holds the VAT that it would have beside it on an invoice. */
  printed?: boolean;
  /** Its product is created together with the document. */
  creates_product?: boolean;
}

/** The line as a boleta prints it, or back as an invoice does. */
export function written(line: Line, boleta: boolean, rate_ppm: number): Line {
  const price = line.unit_price_minor;
  if (boleta && line.taxable)
    return { ...line, taxable: false, printed: true, unit_price_minor: grossFromNet(price, rate_ppm) };
  if (!boleta && line.printed)
    return { ...line, taxable: true, printed: false, unit_price_minor: netFromGross(price, rate_ppm) };
  return line;
}

export const editable = (lines: readonly Omit<PurchaseLine, "line_no" | "net_minor">[]) =>
  withKeys(lines, lineName).map(
    ({ key, product_uid, description, qty_milli, unit_cost_minor, taxable }): Line => ({
      key,
      product_uid,
      description,
      qty_milli,
      unit_price_minor: unit_cost_minor,
      discount_ppm: 0,
      taxable,
    }),
  );

export const asInput = (lines: readonly Line[]): BuyLineInput[] =>
  lines.map(({ product_uid, description, qty_milli, unit_price_minor, taxable, creates_product }) => ({
    product_uid,
    description,
    qty_milli,
    unit_cost_minor: unit_price_minor,
    taxable,
    creates_product,
  }));

const VAT: LineColumn<Line> = {
  key: "taxable",
  header: "IVA",
  width: "3rem",
  align: "center",
  render: (line, change) => (
    <Checkbox label={<span className="sr-only">Afecto a IVA</span>} {...field(line, change, "taxable")} />
  ),
};

/** Enter goes through quantity and cost, known or not: whoever copies an invoice types without looking. */
const columnsFor = (
  boleta: boolean,
  taxed: boolean,
  products: Products,
  stocks: boolean,
  create: (line: Line) => ReactNode,
): LineColumn<Line>[] => [
  {
    kind: "text",
    field: "description",
    header: "Descripción",
    hint: line =>
      line.product_uid ? (
        <>
          <MovedProduct arrives={stocks} line={line} products={products}>
            {stocks && create(line)}
          </MovedProduct>
          {line.hint}
        </>
      ) : (
        stocks && (
          <>
            <span className="text-warning">Sin producto: no entrará a bodega.</span> {create(line)}
          </>
        )
      ),
    onFinish: line => renamed(line, products, () => ({ hint: undefined })), // and the cost stays: it is the document's
  },
  { kind: "qty", field: "qty_milli", header: "Cantidad", width: "5.5rem", wrong: line => line.qty_milli <= 0 },
  { kind: "money", field: "unit_price_minor", header: costHeader(boleta, taxed), width: "7.5rem", finishes: true },
  ...(boleta ? [] : [VAT]),
  { key: "total", header: "Total", width: "7rem", align: "right", render: line => formatMoney(lineAmounts(line).net) },
];

interface LinesCardProps {
  lines: Line[];
  setLines: Dispatch<SetStateAction<Line[]>>;
  /** Whose prices are proposed first. */
  supplierUid: string | undefined;
  rate_ppm: number | null;
  boleta?: boolean;
  /** What is bought enters the stock, at once or when it arrives. */
  stocks: boolean;
  above?: ReactNode;
}

export function LinesCard({ lines, setLines, supplierUid, rate_ppm, boleta = false, stocks, above }: LinesCardProps) {
  const rate = rate_ppm ?? 0;
  const { can } = useSession();
  const [missed, setMissed] = useState<Line | null>(null);
  const creates = can("productos.editar");
  const products = useProducts(lines);
  const columns = useMemo(
    () =>
      columnsFor(
        boleta,
        rate_ppm !== null,
        products,
        stocks,
        line =>
          creates && (
            <button type="button" className="link-button" onClick={writes(() => setMissed(line))}>
              Crear producto
            </button>
          ),
      ),
    [boleta, rate_ppm, products, stocks, creates],
  );
  const editor = useRef<LineEditorHandle>(null);
  const picker = useRef<HTMLInputElement>(null);

  // Whoever has said from whom goes on to what.
  const known = useRef(supplierUid);
  useEffect(() => {
    if (supplierUid && supplierUid !== known.current) picker.current?.focus();
    known.current = supplierUid;
  }, [supplierUid]);

  function add(product: ProductSummary | null, text: string, read?: boolean) {
    if (product) products.set(product.uid, product);
    const cost = pesosOf(product?.cost_e4 ?? 0);
    const { line, isNew, before_milli, lines: next } = withPicked(lines, product, text, { unit_price_minor: cost });
    setLines(next.map(one => written(one, boleta, rate)));
    editor.current?.focus(line.key, "qty_milli", before_milli, read);
    if (product && isNew && can("compras.ver")) propose(written(line, boleta, rate), product.uid);
  }

  /** The last price that this supplier asked, or else any; a cost that was typed meanwhile stays. */
  async function propose(line: Line, productUid: string) {
    const prices = await call("price_history", { productUid }).catch(() => []);
    const last = prices.find(price => price.supplier_uid === supplierUid) ?? prices[0];
    if (!last) return;
    const convert = isBoleta(last.doc_kind) === boleta || !(line.taxable || line.printed) ? null : boleta;
    const price =
      convert === null ? last.unit_price_minor : (convert ? grossFromNet : netFromGross)(last.unit_price_minor, rate);
    const entries = prices.length > 1 ? ` (${prices.length} registros)` : "";
    const hint = `Último precio: ${formatMoney(price)} · ${last.supplier_name} · ${formatDate(last.date)}${entries}`;
    const proposed = (old: Line) => (old.unit_price_minor === line.unit_price_minor ? price : old.unit_price_minor);
    completeLine<Line>(setLines, line.key, old => ({ hint, unit_price_minor: proposed(old) }));
  }

  return (
    <Card flush title="Productos y servicios">
      {above}
      <LineEditor
        ref={editor}
        label="Productos y servicios"
        columns={columns}
        lines={lines}
        onChange={setLines}
        lineName={line => line.description}
        adder={picker}
        empty="Escribe parte del nombre y presiona Enter. Luego la cantidad, el costo y Enter para el siguiente."
      >
        <ProductPicker ref={picker} onPick={add} autoFocus={!!supplierUid && lines.length === 0} />
      </LineEditor>
      {missed && (
        <MissedProduct
          name={missed.description}
          rate_ppm={rate_ppm}
          onSaved={product => {
            products.set(product.uid, product);
            flushSync(() => setMissed(null)); // while its panel is open, nothing behind it takes the focus
            const { uid: product_uid, name: description } = product;
            completeLine<Line>(setLines, missed.key, () => ({ product_uid, description, hint: undefined }));
            editor.current?.focus(missed.key, "qty_milli");
          }}
          onClose={() => setMissed(null)}
        />
      )}
    </Card>
  );
}

interface MissedProductProps {
  name: string;
  rate_ppm: number | null;
  onSaved(product: ProductSummary): void;
  onClose(): void;
}

/** Creates the product of a line that was written before there was one: the line keeps its quantity and price. */
function MissedProduct({ rate_ppm, ...editor }: MissedProductProps) {
  const categories = useLoad(() => call("product_categories"), []);
  return categories.data && <ProductEditor categories={categories.data} rate={rate_ppm} {...editor} />;
}

interface SummaryCardProps {
  lines: readonly Line[];
  rate_ppm: number | null;
  taxLabel?: string;
  children?: ReactNode;
}

export function SummaryCard({ lines, rate_ppm, taxLabel = "IVA crédito", children }: SummaryCardProps) {
  const units = sumOf(lines, line => line.qty_milli);

  return (
    <Card title="Resumen">
      <TypedTotals totals={documentTotals(lines, rate_ppm)} rate_ppm={rate_ppm} taxLabel={taxLabel} />
      {lines.length > 0 && (
        <p className="small muted purchase-below">
          {counted(lines.length, "línea", "líneas")} · {unitsText(units)}
          {children}
        </p>
      )}
    </Card>
  );
}

/** The amounts of a stored order or document. */
export const totalItems = (
  { net_minor, exempt_minor, tax_minor, total_minor }: DocTotals,
  taxLabel = "IVA crédito (estimado)",
): (Total | false)[] => [
  tax_minor > 0 && { label: "Neto", value: formatMoney(net_minor) },
  exempt_minor > 0 && { label: tax_minor > 0 ? "Exento" : "Subtotal", value: formatMoney(exempt_minor) },
  tax_minor > 0 && { label: taxLabel, value: formatMoney(tax_minor) },
  { label: "Total", value: formatMoney(total_minor), strong: true },
];
