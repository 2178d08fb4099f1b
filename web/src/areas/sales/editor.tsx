import { useMemo, useRef, useState } from "react";
import { documentTotals, formatMoney, formatPpm, lineAmounts, newKey } from "../../base";
import type { CustomerSummary, ProductSummary, Receiver } from "../../base/api";
import { call } from "../../core/backend";
import { usePrefs } from "../../core/prefs";
import { navigate, useRoute } from "../../core/router";
import {
  Card,
  DateField,
  EditorPage,
  type LineColumn,
  LineEditor,
  type LineEditorHandle,
  Loaded,
  TextArea,
  Totals,
  useLoad,
  useToast,
} from "../../ui";
import { grossFromNet } from "../catalog/pricing";
import { ProductPicker } from "../catalog/product-picker";
import { CustomerPicker } from "../customers/customer-picker";
import { followPromotions } from "../promotions/promotions";
import { type Draft, type Kind, type Line, type Opened, openDraft, receiverOf, withCustomer } from "./draft";
import { PaymentTermsCard } from "./payment-terms";
import { PromotionsCard } from "./promotions-card";
import { ReceiverCard } from "./receiver";
import { ReferencesCard } from "./references";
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

/** Prices are written without VAT; under each stands what the customer pays. */
const columnsFor = (rate_ppm: number | null): LineColumn<Line>[] => [
  { kind: "text", field: "description", header: "Descripción" },
  {
    kind: "qty",
    field: "qty_milli",
    header: "Cantidad",
    width: "5.5rem",
    wrong: line => line.qty_milli <= 0,
    finishes: true,
  },
  {
    kind: "money",
    field: "unit_price_minor",
    header: "Precio unitario",
    finishes: true,
    width: "7.5rem",
    hint: line => !!rate_ppm && line.taxable && `${formatMoney(grossFromNet(line.unit_price_minor, rate_ppm))} con IVA`,
  },
  { kind: "percent", field: "discount_ppm", header: "Desc. %", width: "6rem" },
  {
    key: "total",
    header: "Total",
    width: "6.5rem",
    align: "right",
    render: line => formatMoney(lineAmounts(line).net),
  },
];

export default function EditorRoute({ uid }: { uid?: string }) {
  const { segments, query } = useRoute();
  const quote = segments[0] === "cotizaciones";
  const opened = useLoad(() => openDraft(quote, uid, query), []);
  return <Loaded from={opened}>{data => <Editor {...data} />}</Loaded>;
}

function Editor({ kind, uid, number, draft: start, business, promotions }: Opened) {
  const [typed, setDraft] = useState(start);
  const draft = { ...typed, lines: followPromotions(promotions, typed.lines, typed.customer) };
  const [keepReceiver, setKeepReceiver] = useState(false);
  const products = useRef<HTMLInputElement>(null);
  const lines = useRef<LineEditorHandle>(null);
  const costs = useRef(new Map<string, number>()); // of the products picked here
  const toast = useToast();

  const quote = kind === "COT";
  const { customer } = draft;
  const rate_ppm = business?.tax_enabled ? business.tax_rate_ppm : null;
  const columns = useMemo(() => columnsFor(rate_ppm), [rate_ppm]);
  const totals = documentTotals(draft.lines, rate_ppm);
  const change = (part: Partial<Draft>) => setDraft(old => ({ ...old, ...part }));

  // Whoever has said for whom goes on to what.
  const choose = (next: Draft) => {
    setDraft(next);
    if (next.customer || next.prospect) products.current?.focus();
  };
  const add = (product: ProductSummary | null, text: string) => {
    if (product) costs.current.set(product.uid, product.cost_e4);
    const there = product && draft.lines.find(line => line.product_uid === product.uid);
    const line = there
      ? { ...there, qty_milli: there.qty_milli + 1000 }
      : {
          key: newKey(),
          product_uid: product?.uid ?? null,
          description: product?.name ?? text,
          qty_milli: 1000,
          unit_price_minor: product?.price_minor ?? 0,
          discount_ppm: 0,
          taxable: product?.taxable ?? true,
        };
    change({ lines: there ? draft.lines.map(old => (old === there ? line : old)) : [...draft.lines, line] });
    lines.current?.focus(line.key, "qty_milli");
  };

  async function save() {
    const input = {
      customer_uid: customer?.uid ?? null,
      issue_date: draft.issue_date ?? "",
      notes: draft.notes,
      lines: draft.lines.map(({ key, promoted_ppm, ...line }) => line),
    };
    if (quote) {
      const saved = await call("save_quote", {
        input: { ...input, prospect_name: draft.prospect, valid_until: draft.valid_until },
        uid,
      });
      toast("success", `${saved.number} guardada.`);
      navigate(`/cotizaciones/${saved.uid}`, true);
      return;
    }
    if (keepReceiver && customer && draft.receiver)
      await call("update_customer", { uid: customer.uid, input: withReceiver(customer, draft.receiver) });
    const terms = {
      ...draft.terms,
      references: draft.references.map(({ key, ...reference }) => reference),
      receiver: kind === "FV" ? draft.receiver : null,
    };
    const saved = await call("save_sale", { input: { ...input, doc_type: kind, terms }, uid });
    toast("success", `${saved.number} guardada como borrador. Ahora puedes marcarla como efectuada.`);
    navigate(`/ventas/${saved.uid}`, true);
  }

  return (
    <EditorPage
      back={{ label: "Volver", to: "/ventas" }}
      title={number ? `Editar ${number}` : TEXTS[kind].title}
      subtitle={TEXTS[kind].subtitle}
      action={quote ? "Guardar cotización" : "Guardar y continuar"}
      disabled={draft.lines.length === 0}
      onSave={save}
      side={
        <>
          <Summary totals={totals} rate_ppm={rate_ppm} ruleSource={business?.tax_rule_source} />
          <PromotionsCard
            promotions={promotions}
            lines={draft.lines}
            customer={customer}
            costs={costs.current}
            onChange={lines => change({ lines })}
          />
        </>
      }
    >
      <Card>
        <div className="document-head">
          <CustomerPicker
            customer={customer}
            onChange={next => choose(withCustomer(draft, next))}
            walkIn={!quote}
            autoFocus={quote && !customer && !draft.prospect}
            {...(quote && {
              prospect: draft.prospect,
              onProspect: (prospect: string | null) => choose({ ...draft, prospect }),
            })}
          />
          <div className="document-dates">
            <DateField label="Fecha" value={draft.issue_date} onChange={issue_date => change({ issue_date })} />
            {quote && (
              <DateField
                label="Válida hasta"
                value={draft.valid_until}
                onChange={valid_until => change({ valid_until })}
              />
            )}
          </div>
        </div>
        {!quote && !customer && (
          <p className="small muted sale-hint">Sin cliente = venta a cliente ocasional (solo al contado).</p>
        )}
      </Card>
      <Card flush title="Productos y servicios">
        <LineEditor
          ref={lines}
          label="Productos y servicios"
          columns={columns}
          lines={draft.lines}
          onChange={lines => change({ lines })}
          lineName={line => line.description}
          adder={products}
          empty={
            "Consejo: escribe parte del nombre (“tala 18”) y presiona Enter. " +
            "Luego escribe la cantidad y Enter de nuevo para el siguiente producto."
          }
        >
          <ProductPicker ref={products} onPick={add} autoFocus={!quote || !!customer} />
        </LineEditor>
      </Card>
      {!quote && (
        <>
          <PaymentTermsCard
            terms={draft.terms}
            onChange={terms => change({ terms: { ...draft.terms, ...terms } })}
            issueDate={draft.issue_date}
            customerUid={customer?.uid ?? null}
            total={totals.total_minor}
          />
          {kind === "FV" && customer && draft.receiver && (
            <ReceiverCard
              receiver={draft.receiver}
              onChange={receiver => change({ receiver: { ...draft.receiver!, ...receiver } })}
              differs={JSON.stringify(draft.receiver) !== JSON.stringify(receiverOf(customer))}
              keep={keepReceiver}
              onKeep={setKeepReceiver}
            />
          )}
          <ReferencesCard references={draft.references} onChange={references => change({ references })} />
        </>
      )}
      <Card>
        <TextArea
          label="Observaciones"
          optional
          placeholder="Condiciones, plazo de entrega, notas para el cliente…"
          value={draft.notes}
          onChange={notes => change({ notes })}
        />
      </Card>
    </EditorPage>
  );
}

interface SummaryProps {
  totals: ReturnType<typeof documentTotals>;
  rate_ppm: number | null;
  ruleSource?: string | null;
}

function Summary({ totals, rate_ppm, ruleSource }: SummaryProps) {
  const { term } = usePrefs();
  const taxed = rate_ppm !== null;
  return (
    <Card title="Resumen">
      <Totals
        items={[
          totals.discount_minor > 0 && { label: "Descuentos", value: `− ${formatMoney(totals.discount_minor)}` },
          !taxed && { label: "Subtotal", value: formatMoney(totals.exempt_minor) },
          taxed && { label: term("neto"), value: formatMoney(totals.net_minor) },
          taxed && totals.exempt_minor > 0 && { label: term("exento"), value: formatMoney(totals.exempt_minor) },
          taxed && {
            label: `${term("impuesto")} (${formatPpm(rate_ppm, 2)})`,
            value: formatMoney(totals.tax_minor),
            title: ruleSource ?? undefined,
          },
          { label: "Total", value: formatMoney(totals.total_minor), strong: true },
        ]}
      />
      <p className="small faint sale-legend">DOCUMENTO INTERNO — NO TRIBUTARIO</p>
    </Card>
  );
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
