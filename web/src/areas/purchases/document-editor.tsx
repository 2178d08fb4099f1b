import { useState } from "react";
import { addDays, formatMoney, joined, present, todayIso } from "../../base";
import type { PurchaseDetail, PurchaseOrderDetail, PurchaseSummary } from "../../base/api";
import { call } from "../../core/backend";
import { navigate, useRoute } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Card,
  Checkbox,
  DateField,
  EditorPage,
  FieldFrame,
  field,
  Loaded,
  Notice,
  SelectField,
  TextArea,
  TextField,
  useConfirmation,
  useFields,
  useLoad,
  useToast,
} from "../../ui";
import { SettledNotice } from "../business/reason-to-void";
import { useVat } from "../business/vat";
import { useCorrection } from "../documents/correction";
import { useFreeLines } from "../documents/free-lines";
import { costHeader, givesCredit, isBoleta, isGuide, TAX_DOCUMENT_KINDS } from "../documents/kinds";
import { useCounted } from "../inventory/counted";
import { KeepPayments, missingOf, sumPaid, useReallyPaid } from "../money/kept-payments";
import { type PaidWith, PaymentFields, paidOn, USUAL_PAYMENT } from "../money/payment-fields";
import { SupplierPicker } from "../suppliers/supplier-picker";
import { documentTitle } from "./badges";
import { costingOf, reread } from "./costing";
import { asInput, editable, type Line, LinesCard, SummaryCard, totalsOf, typedWithVat } from "./lines";
import { useNewProducts } from "./new-products";
import { chosen, readSupplier, type Supplier } from "./supplier-choice";

interface Opened {
  /** The order that the document belongs to, and what was registered for it before. */
  order: PurchaseOrderDetail | null;
  earlier: PurchaseDetail[];
  supplier: Supplier | null;
  /** A voided one that is registered anew, or the guide whose invoice this is. */
  replaced: PurchaseDetail | null;
}

export default function DocumentEditorPage() {
  const { query } = useRoute();
  const opened = useLoad(async (): Promise<Opened> => {
    const replaced = query.de ? await call("purchase", { uid: query.de }) : null;
    const orderUid = replaced ? replaced.order_uid : query.oc;
    const order = orderUid ? await call("purchase_order", { uid: orderUid }) : null;
    const known = replaced ?? order;
    const [supplier, earlier] = await Promise.all([
      readSupplier(known?.supplier_uid ?? query.proveedor, known?.supplier_name),
      Promise.all((order?.purchases ?? []).map(({ uid }) => call("purchase", { uid: uid! }))),
    ]);
    return { order, earlier, supplier, replaced };
  }, []);
  return <Loaded from={opened}>{data => <DocumentEditor {...data} />}</Loaded>;
}

/** What arrived is what the supplier charges; before anything arrives, what was ordered. Each of it once. */
function linesOf({ lines }: PurchaseOrderDetail) {
  const arrived = lines.some(line => line.received_milli > 0);
  const open = lines.map(line => ({
    ...line,
    qty_milli: (arrived ? line.received_milli : line.qty_milli) - line.invoiced_milli,
  }));
  return editable(open.filter(line => line.qty_milli > 0)).map(line => ({
    ...line,
    known: { amount_minor: line.unit_price_minor, withVat: line.taxable && typedWithVat(lines) },
  }));
}

function proposalOf(order: PurchaseOrderDetail) {
  const arrived = order.receipts.length > 0;
  if (linesOf(order).length === 0) return `Ya está registrado todo lo ${arrived ? "recibido" : "pedido"}.`;
  const left = order.purchases.length > 0 ? " que faltaba registrar" : "";
  return `Se copiaron las cantidades ${arrived ? "recibidas" : "pedidas"}${left}.`;
}

/** A boleta's lines don't tell which of them would bear VAT on an invoice. */
const replacedLines = ({ lines, doc_kind }: PurchaseDetail) =>
  editable(lines).map(line => (isBoleta(doc_kind) ? { ...line, taxable: true, printed: true } : line));

/** The guide still counts until its invoice is registered. */
const guideOf = ({ replaced }: Opened) => (replaced?.status === "registrada" ? replaced : null);

function formOf(opened: Opened) {
  const { order, supplier, replaced } = opened;
  const corrected = guideOf(opened) ? null : replaced;
  return {
    supplier,
    date: (corrected?.issue_date ?? todayIso()) as string | null,
    /** Only when it was typed. */
    due: corrected?.due_date ?? null,
    kind: corrected?.doc_kind ?? TAX_DOCUMENT_KINDS[0]!,
    number: corrected ? numberOf(corrected) : "",
    notes: replaced?.notes ?? "",
    withVat: typedWithVat((replaced ?? order)?.lines),
  };
}

type Form = ReturnType<typeof formOf>;

/** What voiding it left of its number. */
const numberOf = ({ doc_number, number }: Pick<PurchaseSummary, "doc_number" | "number">) =>
  doc_number?.replace(` (anulado ${number})`, "") ?? "";

/** What entered the stock in another way would else enter it twice. */
const received = ({ received_stock, lines }: PurchaseDetail) =>
  received_stock || lines.every(line => !line.product_uid);

function DocumentEditor(opened: Opened) {
  const { order, replaced } = opened;
  const { can } = useSession();
  const guide = guideOf(opened);
  const earlier = opened.earlier.filter(one => one.uid !== guide?.uid);
  const { rate_ppm, missing } = useVat();
  const toast = useToast();
  const [form, set] = useFields(() => formOf(opened));
  const [lines, setLines] = useState<Line[]>(() => (replaced ? replacedLines(replaced) : order ? linesOf(order) : []));
  const costing = costingOf(rate_ppm, form.withVat, form.kind);
  const { boleta } = costing;
  const [atOnce, setAtOnce] = useState<AtOnce>({
    receives: !replaced || received(replaced),
    keeps: !!replaced && replaced.paid_minor > 0,
    pays: false,
    paid: USUAL_PAYMENT,
  });
  const free = useFreeLines({
    title: "¿Comprar a $0?",
    price: costHeader(costing.withVat, rate_ppm !== null),
    meant: "Está bien si es un regalo o una muestra.",
  });
  const missed = useNewProducts();
  const correction = useCorrection("compra");
  const { reallyPaid, dialog: paidDialog } = useReallyPaid("compra");
  const doubted = useConfirmation({
    title: "¿Está bien así?",
    action: "Registrar igual",
    hint: "Lo que registres cambia tu stock, tus costos y lo que debes.",
    declined: "Corrige el documento antes de registrarlo.",
  });

  const counted = useCounted({ moves: stock => `Hay ${stock}: llegó después`, allMove: "Llegó después de contar" });

  const mayReceive = !order && !guide?.received_stock && can("compras.recibir");
  const stocks = mayReceive && atOnce.receives;
  const paymentDay = paidOn(atOnce.paid, form.date && form.date < todayIso() ? form.date : todayIso());
  const change = (next: Partial<Form>) => {
    const { kind, withVat } = { ...form, ...next };
    const printed = boleta && !isBoleta(kind) && lines.some(line => line.printed);
    if (next.kind !== undefined || next.withVat !== undefined)
      setLines(reread(lines, costingOf(rate_ppm, withVat || printed, kind)));
    set({ ...next, withVat: withVat || printed });
  };

  async function place(supplierUid: string, bought: readonly Line[]) {
    const { total_minor } = totalsOf(bought, costing);
    if (replaced)
      return {
        replaces_uid: replaced.uid,
        keeps_minor: atOnce.keeps ? await reallyPaid(replaced.payments, replaced.beyond, total_minor) : 0,
      };
    const [found] = await call("voided_alike", {
      supplierUid,
      date: form.date ?? "",
      totalMinor: total_minor,
      productUids: present(bought.map(line => line.product_uid)),
      docNumber: form.number,
    });
    const number = form.number.trim();
    const keeps = !!found && found.paid_minor > 0 && !atOnce.pays;
    const isSame = !!found && !!number && number === numberOf(found) && form.kind === found.doc_kind;
    if (!found || (isSame && !keeps)) return { replaces_uid: null };
    const voided = await call("purchase", { uid: found.uid });
    const corrects = await correction.corrects(
      voided.number,
      <p>
        Anulaste{" "}
        <strong>
          {joined(" ", voided.doc_kind, numberOf(voided))} de {formatMoney(voided.total_minor)}
        </strong>{" "}
        ({voided.number}), del mismo proveedor. Si esta es la misma compra corregida, toma su lugar, también en el costo
        de lo que ya vendiste
        {keeps && (
          <>
            , y conserva los <strong>{formatMoney(sumPaid(voided.payments) - missingOf(voided.beyond))}</strong> que ya
            habías pagado
          </>
        )}
        .
      </p>,
    );
    if (!corrects) return { replaces_uid: null };
    return {
      replaces_uid: voided.uid,
      keeps_minor: keeps ? await reallyPaid(voided.payments, voided.beyond, total_minor) : 0,
    };
  }

  async function save() {
    const supplier_uid = chosen(form.supplier).uid;
    await free.allow(lines);
    const bought = stocks ? await missed.complete(lines) : lines;
    const input = {
      supplier_uid,
      doc_kind: form.kind,
      doc_number: form.number,
      issue_date: form.date ?? "",
      due_date: form.due,
      order_uid: order?.uid ?? null,
      receive_stock: stocks,
      lines: asInput(bought, costing),
      notes: form.notes,
      paid_method: atOnce.pays ? atOnce.paid.method : null,
      paid_account_uid: atOnce.pays ? atOnce.paid.account : null,
      paid_on: atOnce.pays ? paymentDay : null,
      ...(await place(supplier_uid, bought)),
    };
    const saved = await doubted.run(confirmed =>
      counted.run(count_holds => call("register_purchase", { input: { ...input, confirmed, count_holds } }, guide)),
    );
    const kept = !!input.keeps_minor && "Conserva lo que ya habías pagado.";
    const stocked = saved.received_stock && "La mercadería ya está en bodega.";
    toast("success", joined(" ", `${saved.number} registrado.`, stocked, kept));
    navigate(`/compras/doc/${saved.uid}`, true);
  }

  return (
    <EditorPage
      back={{ label: "Volver", to: "/compras" }}
      title="Registrar documento de compra"
      subtitle="La factura o boleta que te entregó el proveedor. Queda en “Dinero que debes” hasta que la pagues."
      action="Registrar documento"
      busyAction="Registrando…"
      disabled={lines.length === 0 || (atOnce.pays && !paymentDay)}
      onSave={save}
      side={
        <>
          <SummaryCard lines={lines} costing={costing} taxLabel={isGuide(form.kind) ? "IVA" : undefined}>
            <br />
            El total debe ser el del documento{!costing.withVat && ", salvo unos pesos por redondeo"}.
            {!costing.withVat && rate_ppm !== null && " Si es mayor, marca «Los costos incluyen IVA»."}
          </SummaryCard>
          <AtOnceCard
            mayReceive={mayReceive}
            replaced={replaced}
            day={form.date}
            date={paymentDay}
            value={atOnce}
            onChange={setAtOnce}
          />
          <SettledNotice day={form.date} taxed={givesCredit(form.kind)} />
        </>
      }
    >
      {!boleta && missing}
      <Head order={order} replaced={replaced} guide={guide} form={form} set={change} />
      <LinesCard
        lines={lines}
        setLines={setLines}
        supplierUid={form.supplier?.uid}
        costing={costing}
        onWithVat={withVat => change({ withVat })}
        stocks={stocks}
        above={earlier.length > 0 && <Earlier documents={earlier} />}
      />
      <Card>
        <TextArea
          label="Observaciones"
          optional
          placeholder="Notas internas sobre esta compra"
          {...field(form, set, "notes")}
        />
      </Card>
      {free.dialog}
      {missed.dialog}
      {correction.dialog}
      {paidDialog}
      {doubted.dialog}
      {counted.dialog}
    </EditorPage>
  );
}

interface HeadProps {
  order: PurchaseOrderDetail | null;
  replaced: PurchaseDetail | null;
  guide: PurchaseDetail | null;
  form: Form;
  set(change: Partial<Form>): void;
}

function hintOf(kind: string) {
  if (isBoleta(kind)) return "Costos con IVA, como vienen: no da crédito fiscal";
  return isGuide(kind) && "El crédito fiscal viene con su factura: regístrala después desde esta guía";
}

function Head({ order, replaced, guide, form, set }: HeadProps) {
  const { supplier, date, due } = form;
  const terms = supplier?.payment_terms_days ?? 0;
  return (
    <Card>
      <div className="stack">
        <div className="document-head">
          {order ? (
            <FieldFrame label="Proveedor">
              <div className="box">
                <strong>{order.supplier_name}</strong>
              </div>
            </FieldFrame>
          ) : (
            <SupplierPicker supplier={supplier} onChange={supplier => set({ supplier })} autoFocus={!supplier} />
          )}
          <div className="document-dates">
            <DateField label="Fecha del documento" {...field(form, set, "date")} />
            <DateField far label="Vence" value={due ?? (date && addDays(date, terms))} onChange={due => set({ due })} />
          </div>
        </div>
        <div className="columns">
          <SelectField
            label="Tipo de documento"
            hint={hintOf(form.kind)}
            {...field(form, set, "kind")}
            options={TAX_DOCUMENT_KINDS}
          />
          <TextField
            label="Número"
            optional
            placeholder="Ej. 8841"
            {...field(form, set, "number")}
            autoFocus={!!order}
          />
        </div>
        {guide && (
          <p className="small muted">
            Toma el lugar de {documentTitle(guide)}, que se anula.
            {guide.received_stock && " Su mercadería sigue en bodega: no entra de nuevo."}
          </p>
        )}
        {order && (
          <p className="small muted">
            Asociado a la orden {order.number}. {!replaced && proposalOf(order)}
          </p>
        )}
      </div>
    </Card>
  );
}

/** What is done together with registering the document. */
interface AtOnce {
  receives: boolean;
  /** What was paid for the document whose place it takes. */
  keeps: boolean;
  pays: boolean;
  paid: PaidWith;
}

function AtOnceCard({
  mayReceive,
  replaced,
  day,
  date,
  value,
  onChange,
}: {
  mayReceive: boolean;
  replaced: PurchaseDetail | null;
  /** The document's. */
  day: string | null;
  date: string | null;
  value: AtOnce;
  onChange(value: AtOnce): void;
}) {
  const mayPay = useSession().can("dinero.registrar");
  const paid = replaced && replaced.paid_minor > 0 ? replaced : null;
  if (!mayReceive && !mayPay && !paid) return null;
  return (
    <Card>
      <div className="stack">
        {mayReceive && (
          <Checkbox
            label="Ingresar la mercadería a bodega"
            hint="Suma el stock y actualiza el costo promedio. Desmárcalo si la recibiste con una orden de compra."
            value={value.receives}
            onChange={receives => onChange({ ...value, receives })}
          />
        )}
        {paid && (
          <KeepPayments
            document="compra"
            payments={paid.payments}
            beyond={paid.beyond}
            days={[paid.issue_date, paid.status === "anulada" ? day : null]}
            value={value.keeps}
            onChange={keeps => onChange({ ...value, keeps, pays: false })}
          />
        )}
        {mayPay && !value.keeps && (
          <Checkbox
            label="Ya lo pagué"
            hint="Registra el pago completo con este documento."
            value={value.pays}
            onChange={pays => onChange({ ...value, pays })}
          />
        )}
        {value.pays && <PaymentFields value={value.paid} onChange={paid => onChange({ ...value, paid })} date={date} />}
      </div>
    </Card>
  );
}

/** The lines propose only what these documents did not charge yet. */
const Earlier = ({ documents }: { documents: PurchaseDetail[] }) => (
  <div className="purchase-earlier">
    <Notice title="Esta orden ya tiene documentos registrados">
      {documents.map(document => (
        <div key={document.uid}>
          {documentTitle(document)} ({document.number}): <strong>{formatMoney(document.total_minor)}</strong>
        </div>
      ))}
    </Notice>
  </div>
);
