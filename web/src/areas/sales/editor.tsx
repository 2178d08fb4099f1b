import { type ComponentProps, type ReactNode, useMemo, useRef, useState } from "react";
import {
  choices,
  documentTotals,
  formatMoney,
  netFromGross,
  present,
  priceWithVat,
  proposedDate,
  type Some,
} from "../../base";
import type { BusinessProfile, CustomerSummary, ProductSummary, Receiver } from "../../base/api";
import { call } from "../../core/backend";
import { usePrefs } from "../../core/prefs";
import { navigate, useRoute } from "../../core/router";
import { useSession } from "../../core/session";
import { useStored } from "../../core/stored";
import {
  Card,
  DateField,
  EditorPage,
  field,
  type LineColumn,
  LineEditor,
  type LineEditorHandle,
  Loaded,
  Segmented,
  TextArea,
  useFields,
  useLoad,
  useToast,
} from "../../ui";
import { SettledNotice } from "../business/reason-to-void";
import { MissingVatRate, vatRateOf } from "../business/vat";
import { isBelowCost, MovedProduct, type Products, renamed, vatColumn, withPicked } from "../catalog/document-lines";
import { shelfPrice } from "../catalog/pricing";
import { ProductPicker } from "../catalog/product-picker";
import { CustomerPicker } from "../customers/customer-picker";
import { useCorrection } from "../documents/correction";
import { useFreeLines } from "../documents/free-lines";
import { TypedTotals } from "../documents/typed-totals";
import { missingOf, sumPaid } from "../money/kept-payments";
import { followPromotions, promotionsOn } from "../promotions/promotions";
import {
  asPaid,
  type Draft,
  holdVat,
  type Kind,
  type Line,
  type Opened,
  openDraft,
  receiverOf,
  withCustomer,
} from "./draft";
import { PaymentTermsCard } from "./payment-terms";
import { PromotionsCard, useMissedPromotions } from "./promotions-card";
import { ReceiverCard } from "./receiver";
import { ReferencesCard } from "./references";
import { StockHint } from "./stock";
import "./sales.css";

const TEXTS: Record<Kind, { title: string; subtitle: string }> = {
  COT: {
    title: "Nueva cotización",
    subtitle: "No mueve stock ni dinero. Cuando el cliente acepte, conviértela en venta sin volver a digitar.",
  },
  VEN: { title: "Nueva venta", subtitle: "Queda como borrador hasta que la marques como efectuada." },
  FV: {
    title: "Nueva factura interna",
    subtitle: "Se imprime con el título FACTURA INTERNA y la leyenda “Documento interno — no tributario”.",
  },
};

const priceHeader = (rate_ppm: number | null, withVat: boolean) =>
  rate_ppm ? `Precio unitario ${withVat ? "con" : "sin"} IVA` : "Precio unitario";

function otherPrice(line: Line, rate_ppm: number, withVat: boolean) {
  if (!line.taxable) return "exento de IVA";
  return withVat
    ? `${formatMoney(line.unit_price_minor)} sin IVA`
    : `${formatMoney(priceWithVat(line, rate_ppm))} con IVA`;
}

const usualPrice = ({ price_minor, gross_price_minor }: ProductSummary) => ({
  unit_price_minor: price_minor,
  gross_price_minor,
});

const shownPrice = (line: Line, rate_ppm: number | null, withVat: boolean) =>
  withVat ? priceWithVat(line, rate_ppm) : line.unit_price_minor;

const typedPrice = (price: number, withVat: boolean, rate_ppm: number | null) =>
  withVat
    ? { unit_price_minor: netFromGross(price, rate_ppm), gross_price_minor: price }
    : { unit_price_minor: price, gross_price_minor: null };

/** Prices are written without VAT or with it; under each stands the other. Some lines may be `exempt`. */
const columnsFor = (
  rate_ppm: number | null,
  withVat: boolean,
  exempt: boolean,
  products: Products,
): Some<LineColumn<Line>> => [
  {
    kind: "text",
    field: "description",
    header: "Descripción",
    hint: line => <MovedProduct line={line} products={products} />,
    onFinish: line => renamed(line, products, product => ({ taxable: product.taxable, ...usualPrice(product) })),
  },
  {
    kind: "qty",
    field: "qty_milli",
    header: "Cantidad",
    width: "5rem",
    wrong: line => line.qty_milli <= 0,
    finishes: true,
    hint: line => <StockHint line={line} products={products} />,
  },
  {
    kind: "money",
    field: "unit_price_minor",
    header: priceHeader(rate_ppm, withVat),
    label: "Precio unitario",
    finishes: true,
    width: "7rem",
    instead: {
      shown: line => shownPrice(line, rate_ppm, withVat),
      typed: (price, line) => typedPrice(price, line.taxable && withVat, rate_ppm),
    },
    hint: line => (
      <>
        {!!rate_ppm && otherPrice(line, rate_ppm, withVat)}
        {isBelowCost(line, products) && <div className="text-warning">queda bajo el costo</div>}
      </>
    ),
  },
  exempt && vatColumn((line, taxable) => typedPrice(shownPrice(line, rate_ppm, withVat), taxable && withVat, rate_ppm)),
  { kind: "percent", field: "discount_ppm", header: "Desc. %", width: "6.25rem" },
  {
    key: "total",
    header: "Total",
    width: "7rem",
    align: "right",
    render: line => {
      const { total_minor, tax_minor } = documentTotals([line], rate_ppm);
      return formatMoney(withVat ? total_minor : total_minor - tax_minor);
    },
  },
];

type Entry = "neto" | "bruto";
const PRICE_ENTRIES = choices({ neto: "Precios sin IVA", bruto: "Precios con IVA" });

export default function EditorRoute({ uid }: { uid?: string }) {
  const { segments, query } = useRoute();
  const quote = segments[0] === "cotizaciones";
  const opened = useLoad(() => openDraft(quote, uid, query), []);
  return <Loaded from={opened}>{data => <Editor {...data} />}</Loaded>;
}

/** Most businesses sell nothing without VAT: only who asked for it, now or for an earlier sale, chooses it by line. */
function useExempts(start: readonly Line[]) {
  const [stored, store] = useStored<{ exentos: boolean }>("orvane.ventas", { exentos: false });
  const [asked, setAsked] = useState(() => start.some(line => !line.taxable));
  const shown = asked || !!stored?.exentos;
  return {
    shown,
    show: () => setAsked(true),
    remember: (sold: readonly Line[]) => shown && sold.some(line => !line.taxable) && store({ exentos: true }),
  };
}

function Editor({ kind, document, voided, draft: start, promotions: all, products, ...opened }: Opened) {
  const [entry, setEntry] = useState<Entry>(opened.pricesWithVat ? "bruto" : "neto");
  const [business, setBusiness] = useState(opened.business);
  const [typed, change, setDraft] = useFields(start, start);
  const uid = document?.uid;
  const promotions = promotionsOn(typed.issue_date, all);
  const draft = { ...typed, lines: followPromotions(promotions, typed.lines, typed.customer) };
  const [keepReceiver, setKeepReceiver] = useState(false);
  const adder = useRef<HTMLInputElement>(null);
  const lines = useRef<LineEditorHandle>(null);
  const { can } = useSession();
  const toast = useToast();

  const quote = kind === "COT";
  const { customer } = draft;
  const rate_ppm = vatRateOf(business);
  const withVat = entry === "bruto" && rate_ppm !== null;
  const free = useFreeLines({
    title: quote ? "¿Cotizar a $0?" : "¿Vender a $0?",
    price: priceHeader(rate_ppm, withVat),
  });
  const correction = useCorrection("venta");
  const missed = useMissedPromotions(promotions, rate_ppm);
  const exempts = useExempts(start.lines);
  const columns = useMemo(
    () => columnsFor(rate_ppm, withVat, rate_ppm !== null && exempts.shown, products),
    [rate_ppm, withVat, exempts.shown, products],
  );
  const totals = documentTotals(draft.lines, rate_ppm);

  // Whoever has said for whom goes on to what.
  const choose = (next: Draft) => {
    setDraft(next);
    if (next.customer || next.prospect) adder.current?.focus();
  };
  const add = (product: ProductSummary | null, text: string, read?: boolean) => {
    if (product) products.set(product.uid, product);
    const price = product ? usualPrice(product) : { unit_price_minor: 0 };
    // What was haggled over a line is not the price of the next units.
    const usual = ({ unit_price_minor, taxable, discount_ppm, promoted_ppm = 0 }: Line) =>
      unit_price_minor === price.unit_price_minor && taxable === product?.taxable && discount_ppm === promoted_ppm;
    const { line, before_milli, lines: next } = withPicked(draft.lines, product, text, price, usual);
    change({ lines: next });
    lines.current?.focus(line.key, "qty_milli", before_milli, read);
  };

  const chooseExempt = () => {
    exempts.show();
    lines.current?.focus(draft.lines[0]!.key, "taxable");
  };

  const takeRate = (business: BusinessProfile) => {
    setBusiness(business);
    if (business.prices_with_vat === null) return;
    setEntry(business.prices_with_vat ? "bruto" : "neto");
    if (business.prices_with_vat) change({ lines: holdVat(draft.lines, vatRateOf(business)) });
  };
  /** For a new document it is the business's choice, and the next one begins so. */
  const chooseEntry = (next: Entry) => {
    setEntry(next);
    if (document || !can("config.editar")) return;
    call("update_business", { patch: { prices_with_vat: next === "bruto" } }, null).catch(() => {});
  };

  /** The voided sale that was typed again, if it is one, is made anew. */
  async function typedAgain(sold: readonly Line[]) {
    if (!customer || document) return null;
    const [found] = await call("voided_sales_alike", {
      customerUid: customer.uid,
      date: draft.issue_date ?? "",
      totalMinor: documentTotals(sold, rate_ppm).total_minor,
      productUids: present(sold.map(line => line.product_uid)),
    });
    if (!found) return null;
    const corrected = await call("sale", { uid: found.uid });
    const paid = sumPaid(corrected.payments) - missingOf(corrected.beyond);
    const corrects = await correction.corrects(
      found.number,
      <p>
        Anulaste{" "}
        <strong>
          {found.number} de {formatMoney(found.total_minor)}
        </strong>
        , del mismo cliente y día. Si esta es la misma venta corregida, toma su lugar
        {paid > 0 && (
          <>
            , y conserva los <strong>{formatMoney(paid)}</strong> que ya te habían pagado
          </>
        )}
        .
      </p>,
    );
    return corrects ? corrected : null;
  }

  async function save() {
    const sold = await missed.settle(draft.lines, customer);
    if (sold !== draft.lines) change({ lines: sold });
    await free.allow(sold);
    exempts.remember(sold);
    const written = { ...draft, lines: sold };
    if (quote) {
      const saved = await call("save_quote", { input: quoteInput(written), uid }, document);
      toast("success", `${saved.number} guardada.`);
      return navigate(`/cotizaciones/${saved.uid}`, true);
    }
    if (keepReceiver && customer && draft.receiver)
      await call("update_customer", { uid: customer.uid, input: withReceiver(customer, draft.receiver) }, customer);
    const replaced = voided ?? (await typedAgain(sold));
    if (replaced && !written.terms.payment) written.terms = asPaid(replaced, written.terms);
    const input = { ...saleInput(written, kind), replaces_uid: replaced?.uid };
    const saved = await call("save_sale", { input, uid }, document);
    toast("success", `${saved.number} guardada como borrador. Ahora puedes marcarla como efectuada.`);
    navigate(`/ventas/${saved.uid}`, true);
  }

  return (
    <EditorPage
      back={{ label: "Volver", to: "/ventas" }}
      title={document ? `Editar ${document.number}` : TEXTS[kind].title}
      subtitle={TEXTS[kind].subtitle}
      action={quote ? "Guardar cotización" : "Guardar y continuar"}
      disabled={draft.lines.length === 0}
      onSave={save}
      side={
        <>
          <Summary totals={totals} rate_ppm={rate_ppm} ruleSource={business?.tax_rule_source}>
            {totals.tax_minor > 0 && !exempts.shown && (
              <button type="button" className="link-button small sale-legend" onClick={chooseExempt}>
                ¿Algo no lleva IVA?
              </button>
            )}
          </Summary>
          <PromotionsCard
            promotions={promotions}
            lines={draft.lines}
            customer={customer}
            products={products}
            onChange={lines => change({ lines })}
          />
          {!quote && <SettledNotice day={draft.issue_date} direction="venta" />}
        </>
      }
    >
      <MissingVatRate
        business={business}
        priced={draft.lines.some(line => line.taxable && line.unit_price_minor > 0)}
        onSaved={takeRate}
      />
      <Head quote={quote} draft={draft} change={change} onChoose={choose} />
      <Card
        flush
        title="Productos y servicios"
        actions={
          rate_ppm !== null && (
            <Segmented
              bare
              label="Cómo escribes los precios"
              value={entry}
              onChange={chooseEntry}
              options={PRICE_ENTRIES}
            />
          )
        }
      >
        <LineEditor
          ref={lines}
          label="Productos y servicios"
          columns={columns}
          lines={draft.lines}
          onChange={lines => change({ lines })}
          lineName={line => line.description}
          adder={adder}
          empty={
            "Consejo: escribe parte del nombre (“tala 18”) o el código y presiona Enter, o usa un lector de códigos. " +
            "Luego escribe la cantidad y Enter de nuevo para el siguiente producto."
          }
        >
          <ProductPicker
            selling
            priceOf={withVat ? product => shelfPrice(product, rate_ppm) : undefined}
            ref={adder}
            onPick={add}
            autoFocus
          />
        </LineEditor>
      </Card>
      {!quote && (
        <SaleConditions
          kind={kind}
          draft={draft}
          change={change}
          total={totals.total_minor}
          keep={keepReceiver}
          onKeep={setKeepReceiver}
        />
      )}
      <Card>
        <TextArea
          label="Observaciones"
          optional
          placeholder="Condiciones, plazo de entrega, notas para el cliente…"
          {...field(draft, change, "notes")}
        />
      </Card>
      {missed.dialog}
      {free.dialog}
      {correction.dialog}
    </EditorPage>
  );
}

interface PartProps {
  draft: Draft;
  change(part: Partial<Draft>): void;
}

function Head({ quote, draft, change, onChoose }: PartProps & { quote: boolean; onChoose(next: Draft): void }) {
  const { customer, prospect } = draft;
  return (
    <Card>
      <div className="document-head">
        <CustomerPicker
          customer={customer}
          onChange={next => onChoose(withCustomer(draft, next))}
          walkIn={!quote}
          {...(quote && { prospect, onProspect: prospect => onChoose({ ...draft, prospect }) })}
        />
        <div className="document-dates">
          <DateField label="Fecha" {...field(draft, change, "issue_date")} />
          {quote && (
            <DateField
              far
              label="Válida hasta"
              value={validUntil(draft)}
              onChange={valid_until => change({ valid_until })}
            />
          )}
        </div>
      </div>
    </Card>
  );
}

interface SaleConditionsProps extends PartProps {
  kind: Kind;
  total: number;
  /** What is typed about the receiver goes into the customer's file too. */
  keep: boolean;
  onKeep(keep: boolean): void;
}

function SaleConditions({ kind, draft, change, total, keep, onKeep }: SaleConditionsProps) {
  const { customer, receiver, terms } = draft;
  return (
    <>
      <PaymentTermsCard
        terms={terms}
        onChange={part => change({ terms: { ...terms, ...part } })}
        issueDate={draft.issue_date}
        customerUid={customer?.uid ?? null}
        total={total}
      />
      {kind === "FV" && customer && receiver && (
        <ReceiverCard
          receiver={receiver}
          onChange={part => change({ receiver: { ...receiver, ...part } })}
          differs={differ(receiver, receiverOf(customer))}
          keep={keep}
          onKeep={onKeep}
        />
      )}
      <ReferencesCard references={draft.references} onChange={references => change({ references })} />
    </>
  );
}

function Summary({
  children,
  ...props
}: Omit<ComponentProps<typeof TypedTotals>, "taxLabel"> & { children: ReactNode }) {
  const { term } = usePrefs();

  return (
    <Card title="Resumen">
      <TypedTotals {...props} taxLabel={term("impuesto")} />
      {children}
      <p className="small faint sale-legend">DOCUMENTO INTERNO — NO TRIBUTARIO</p>
    </Card>
  );
}

const differ = (one: Receiver, other: Receiver) =>
  (Object.keys(other) as (keyof Receiver)[]).some(key => (one[key] || null) !== (other[key] || null));

const commonInput = ({ customer, issue_date, notes, lines }: Draft) => ({
  customer_uid: customer?.uid ?? null,
  issue_date: issue_date ?? "",
  notes,
  lines: lines.map(({ key, promoted_ppm, ...line }) => line),
});

const validUntil = ({ valid_until, issue_date }: Draft) => proposedDate(valid_until, issue_date, 15);

const quoteInput = (draft: Draft) => ({
  ...commonInput(draft),
  prospect_name: draft.prospect,
  valid_until: validUntil(draft),
});

function saleInput(draft: Draft, kind: Kind) {
  const references = draft.references.map(({ key, ...reference }) => reference);
  const terms = { ...draft.terms, references, receiver: kind === "FV" ? draft.receiver : null };
  return { ...commonInput(draft), doc_type: kind, terms };
}

/** The customer's file with what was typed for this document. */
function withReceiver(customer: CustomerSummary, receiver: Receiver) {
  const { name, rut, phone, activity, address, commune, city, region, contact, email } = receiver;
  return {
    ...customer,
    name: name || customer.name,
    rut: rut || null,
    phone: phone || customer.phone,
    business_activity: activity,
    address,
    commune,
    city,
    region,
    contact_name: contact,
    invoice_email: email && email !== customer.email ? email : customer.invoice_email,
  };
}
