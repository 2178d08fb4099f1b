import { type Dispatch, type ReactNode, type SetStateAction, useEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import {
  counted,
  documentTotals,
  formatDate,
  formatMoney,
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
  completeLine,
  type LineColumn,
  LineEditor,
  type LineEditorHandle,
  type Total,
  useLoad,
  writes,
} from "../../ui";
import { CostsWithVat, netNote } from "../catalog/cost-field";
import {
  type DocumentLine,
  lineName,
  MovedProduct,
  type Products,
  renamed,
  useProducts,
  vatColumn,
  withPicked,
} from "../catalog/document-lines";
import { ProductEditor } from "../catalog/editor";
import { pesosOf } from "../catalog/pricing";
import { ProductPicker } from "../catalog/product-picker";
import { costHeader, isBoleta } from "../documents/kinds";
import { TypedTotals } from "../documents/typed-totals";
import { type Costing, type KnownCost, priced, shownCost } from "./costing";
import "./purchases.css";

/** A line while it is being written. Its price is what the supplier asks, without discounts. */
export interface Line extends DocumentLine {
  /** What was paid the last time. */
  last?: KnownCost & { source: string };
  /** Its price as the program proposed it, until another one is typed. */
  known?: KnownCost;
  /** Its price was typed on a boleta, so it holds its VAT. */
  printed?: boolean;
  /** Its product is created together with the document. */
  creates_product?: boolean;
}

export const editable = (lines: readonly Omit<PurchaseLine, "line_no" | "net_minor">[]) =>
  withKeys(lines, lineName).map(
    ({ key, product_uid, description, qty_milli, unit_cost_minor, gross_cost_minor, taxable }): Line => ({
      key,
      product_uid,
      description,
      qty_milli,
      unit_price_minor: gross_cost_minor ?? unit_cost_minor,
      discount_ppm: 0,
      taxable,
    }),
  );

/** Whether the costs of a stored document were typed with their VAT. */
export const typedWithVat = (lines: readonly Pick<PurchaseLine, "gross_cost_minor">[] = []) =>
  lines.some(line => line.gross_cost_minor !== null);

export const asInput = (lines: readonly Line[], costing: Costing): BuyLineInput[] =>
  priced(lines, costing).map(line => ({
    product_uid: line.product_uid,
    description: line.description,
    qty_milli: line.qty_milli,
    unit_cost_minor: line.unit_price_minor,
    gross_cost_minor: line.gross_price_minor,
    taxable: line.taxable,
    creates_product: line.creates_product,
  }));

const VAT = vatColumn<Line>();

function lastPrice({ last, taxable }: Line, costing: Costing) {
  return last && `Último precio: ${formatMoney(shownCost(last, taxable, costing))} · ${last.source}`;
}

/** What a cost with VAT is without it. On a boleta, only where the program had it so. */
const netBelow = ({ unit_price_minor, taxable, known }: Line, { withVat, boleta, rate_ppm }: Costing) =>
  withVat && taxable && unit_price_minor > 0 && (!boleta || known?.withVat === false)
    ? netNote(netFromGross(unit_price_minor, rate_ppm))
    : null;

/** Enter goes through quantity and cost, known or not: whoever copies an invoice types without looking. */
const columnsFor = (
  costing: Costing,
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
          {lastPrice(line, costing)}
        </>
      ) : (
        stocks && (
          <>
            <span className="text-warning">Sin producto: no entrará a bodega.</span> {create(line)}
          </>
        )
      ),
    onFinish: line => renamed(line, products, () => ({ last: undefined })), // and the cost stays: it is the document's
  },
  { kind: "qty", field: "qty_milli", header: "Cantidad", width: "5.5rem", wrong: line => line.qty_milli <= 0 },
  {
    kind: "money",
    field: "unit_price_minor",
    header: costHeader(costing.withVat, costing.rate_ppm !== null),
    width: "7.5rem",
    finishes: true,
    instead: {
      shown: line => line.unit_price_minor,
      typed: unit_price_minor => ({ unit_price_minor, known: undefined, printed: costing.boleta }),
    },
    hint: line => netBelow(line, costing),
  },
  ...(costing.boleta ? [] : [VAT]),
  { key: "total", header: "Total", width: "7rem", align: "right", render: line => formatMoney(lineAmounts(line).net) },
];

interface LinesCardProps {
  lines: Line[];
  setLines: Dispatch<SetStateAction<Line[]>>;
  /** Whose prices are proposed first. */
  supplierUid: string | undefined;
  costing: Costing;
  onWithVat(withVat: boolean): void;
  /** What is bought enters the stock, at once or when it arrives. */
  stocks: boolean;
  above?: ReactNode;
}

export function LinesCard(props: LinesCardProps) {
  const { lines, setLines, supplierUid, costing, onWithVat, stocks, above } = props;
  const { rate_ppm, withVat, boleta } = costing;
  const { can } = useSession();
  const [missed, setMissed] = useState<Line | null>(null);
  const creates = can("productos.editar");
  const products = useProducts(lines);
  const columns = useMemo(
    () =>
      columnsFor(
        { rate_ppm, withVat, boleta },
        products,
        stocks,
        line =>
          creates && (
            <button type="button" className="link-button" onClick={writes(() => setMissed(line))}>
              Crear producto
            </button>
          ),
      ),
    [rate_ppm, withVat, boleta, products, stocks, creates],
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
    const known = { amount_minor: pesosOf(product?.cost_e4 ?? 0), withVat: false };
    const unit_price_minor = shownCost(known, product?.taxable ?? true, costing);
    const { line, isNew, before_milli, lines: next } = withPicked(lines, product, text, { unit_price_minor });
    setLines(isNew ? next.map(one => (one === line ? { ...one, known } : one)) : next);
    editor.current?.focus(line.key, "qty_milli", before_milli, read);
    if (product && isNew && can("compras.ver")) propose(line.key, product.uid);
  }

  /** The last price that this supplier asked, or else any; a cost that was typed meanwhile stays. */
  async function propose(key: number, productUid: string) {
    const prices = await call("price_history", { productUid }).catch(() => []);
    const last = prices.find(price => price.supplier_uid === supplierUid) ?? prices[0];
    if (!last) return;
    const known = { amount_minor: last.unit_price_minor, withVat: isBoleta(last.doc_kind) };
    const entries = prices.length > 1 ? ` (${prices.length} registros)` : "";
    const source = `${last.supplier_name} · ${formatDate(last.date)}${entries}`;
    completeLine<Line>(setLines, key, old => ({
      last: { ...known, source },
      ...(old.known && { known, unit_price_minor: shownCost(known, old.taxable, costing) }),
    }));
  }

  return (
    <Card
      flush
      title="Productos y servicios"
      actions={rate_ppm !== null && !boleta && <CostsWithVat value={withVat} onChange={onWithVat} />}
    >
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
            completeLine<Line>(setLines, missed.key, () => ({ product_uid, description, last: undefined }));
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

export const totalsOf = (lines: readonly Line[], costing: Costing) =>
  documentTotals(priced(lines, costing), costing.boleta ? null : costing.rate_ppm);

interface SummaryCardProps {
  lines: readonly Line[];
  costing: Costing;
  taxLabel?: string;
  children?: ReactNode;
}

export function SummaryCard({ lines, costing, taxLabel = "IVA crédito", children }: SummaryCardProps) {
  const units = sumOf(lines, line => line.qty_milli);

  return (
    <Card title="Resumen">
      <TypedTotals
        totals={totalsOf(lines, costing)}
        rate_ppm={costing.boleta ? null : costing.rate_ppm}
        taxLabel={taxLabel}
      />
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
