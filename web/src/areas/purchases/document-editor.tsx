import { useState } from "react";
import { addDays, documentTotals, formatMoney, joined, present, todayIso } from "../../base";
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
  useQuestion,
  useToast,
} from "../../ui";
import { SettledNotice } from "../business/reason-to-void";
import { useVat } from "../business/vat";
import { useFreeLines } from "../documents/free-lines";
import { costHeader, givesCredit, isBoleta, isGuide, TAX_DOCUMENT_KINDS } from "../documents/kinds";
import { type PaidWith, PaymentFields, paidOn, USUAL_PAYMENT } from "../money/payment-fields";
import { SupplierPicker } from "../suppliers/supplier-picker";
import { documentTitle } from "./badges";
import { asInput, editable, type Line, LinesCard, SummaryCard, written } from "./lines";
import { useNewProducts } from "./new-products";
import { chosen, readSupplier, type Supplier } from "./supplier-choice";

const CORRECTED = "Sí, corregida";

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
  return editable(open.filter(line => line.qty_milli > 0));
}

function proposalOf(order: PurchaseOrderDetail) {
  const arrived = order.receipts.length > 0;
  if (linesOf(order).length === 0) return `Ya está registrado todo lo ${arrived ? "recibido" : "pedido"}.`;
  const left = order.purchases.length > 0 ? " que faltaba registrar" : "";
  return `Se copiaron las cantidades ${arrived ? "recibidas" : "pedidas"}${left}.`;
}

const replacedLines = ({ lines, doc_kind }: PurchaseDetail) =>
  editable(lines).map(line => ({ ...line, printed: isBoleta(doc_kind) }));

/** The guide still counts until its invoice is registered. */
const guideOf = ({ replaced }: Opened) => (replaced?.status === "registrada" ? replaced : null);

function formOf(opened: Opened) {
  const { supplier, replaced } = opened;
  const corrected = guideOf(opened) ? null : replaced;
  return {
    supplier,
    date: (corrected?.issue_date ?? todayIso()) as string | null,
    /** Only when it was typed. */
    due: corrected?.due_date ?? null,
    kind: corrected?.doc_kind ?? TAX_DOCUMENT_KINDS[0]!,
    number: corrected ? numberOf(corrected) : "",
    notes: replaced?.notes ?? "",
  };
}

type Form = ReturnType<typeof formOf>;

/** What voiding it left of its number. */
const numberOf = ({ doc_number, number }: Pick<PurchaseSummary, "doc_number" | "number">) =>
  doc_number?.replace(` (anulado ${number})`, "") ?? "";

/** As the whole of it was paid with one payment, if it was. */
const paidAtOnce = ({ payments, total_minor }: PurchaseDetail): PaidWith | null =>
  payments.length === 1 && payments[0]!.amount_minor === total_minor
    ? { method: payments[0]!.method, account: payments[0]!.account_uid, paidOn: payments[0]!.date }
    : null;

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
  const before = replaced && paidAtOnce(replaced);
  const [atOnce, setAtOnce] = useState<AtOnce>({
    receives: !replaced || received(replaced),
    pays: !!before && can("dinero.registrar"),
    paid: before ?? USUAL_PAYMENT,
  });
  const free = useFreeLines({
    title: "¿Comprar a $0?",
    price: costHeader(isBoleta(form.kind), rate_ppm !== null),
    meant: "Está bien si es un regalo o una muestra.",
  });
  const missed = useNewProducts();
  const anew = useQuestion();
  const doubted = useConfirmation({
    title: "¿Está bien así?",
    action: "Registrar igual",
    hint: "Un documento repetido cuenta dos veces su deuda, y un costo mal escrito cambia tus ganancias.",
    declined: "Corrige el documento antes de registrarlo.",
  });

  const mayReceive = !order && !guide?.received_stock && can("compras.recibir");
  const stocks = mayReceive && atOnce.receives;
  const boleta = isBoleta(form.kind);
  const paymentDay = paidOn(atOnce.paid, form.date && form.date < todayIso() ? form.date : todayIso());
  const change = (next: Partial<Form>) => {
    if (next.kind) setLines(lines.map(line => written(line, isBoleta(next.kind!), rate_ppm ?? 0)));
    set(next);
  };

  /** Only the user can tell a correction that he types by hand from another purchase of the same day. */
  async function replacedUid(supplierUid: string, bought: readonly Line[]) {
    if (replaced) return replaced.uid;
    const [voided] = await call("voided_alike", {
      supplierUid,
      date: form.date ?? "",
      totalMinor: documentTotals(bought, boleta ? null : rate_ppm).total_minor,
      productUids: present(bought.map(line => line.product_uid)),
    });
    const number = form.number.trim();
    if (!voided || (number && number === numberOf(voided) && form.kind === voided.doc_kind)) return null;
    const clicked = await anew.ask({
      title: "¿Es la compra que anulaste?",
      action: CORRECTED,
      further: "No, es otra compra",
      text: (
        <p>
          Anulaste{" "}
          <strong>
            {joined(" ", voided.doc_kind, numberOf(voided))} de {formatMoney(voided.total_minor)}
          </strong>{" "}
          ({voided.number}), del mismo proveedor y día. Si esta es la misma compra corregida, toma su lugar, también en
          el costo de lo que ya vendiste.
        </p>
      ),
    });
    if (!clicked) throw new Error(`Di si es ${voided.number} corregida u otra compra.`);
    return clicked === CORRECTED ? voided.uid : null;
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
      lines: asInput(bought),
      notes: form.notes,
      paid_method: atOnce.pays ? atOnce.paid.method : null,
      paid_account_uid: atOnce.pays ? atOnce.paid.account : null,
      paid_on: atOnce.pays ? paymentDay : null,
      replaces_uid: await replacedUid(supplier_uid, bought),
    };
    const saved = await doubted.run(confirmed => call("register_purchase", { input: { ...input, confirmed } }, guide));
    toast("success", `${saved.number} registrado.${saved.received_stock ? " La mercadería ya está en bodega." : ""}`);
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
          <SummaryCard
            lines={lines}
            rate_ppm={boleta ? null : rate_ppm}
            taxLabel={isGuide(form.kind) ? "IVA" : undefined}
          >
            <br />
            El total debe ser el del documento.
            {!boleta && rate_ppm !== null && " Si es mayor, quita el IVA de los costos."}
          </SummaryCard>
          {replaced && !before && replaced.paid_minor > 0 && (
            <Notice tone="warning" title={`Ya habías pagado ${formatMoney(replaced.paid_minor)}`}>
              Esos pagos se anulan con {documentTitle(replaced)}: después de registrar, anótalos de nuevo con «Registrar
              pago».
            </Notice>
          )}
          <AtOnceCard mayReceive={mayReceive} date={paymentDay} value={atOnce} onChange={setAtOnce} />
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
        rate_ppm={rate_ppm}
        boleta={boleta}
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
      {anew.dialog}
      {doubted.dialog}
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
            <DateField label="Vence" value={due ?? (date && addDays(date, terms))} onChange={due => set({ due })} />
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
  pays: boolean;
  paid: PaidWith;
}

function AtOnceCard({
  mayReceive,
  date,
  value,
  onChange,
}: {
  mayReceive: boolean;
  date: string | null;
  value: AtOnce;
  onChange(value: AtOnce): void;
}) {
  const mayPay = useSession().can("dinero.registrar");
  if (!mayReceive && !mayPay) return null;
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
        {mayPay && (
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
