import { useState } from "react";
import {
  choices,
  counted,
  formatDate,
  formatMoney,
  formatMonth,
  joined,
  localIso,
  proposedDate,
  todayIso,
} from "../../base";
import type { PendingBoletas, SaleDetail } from "../../base/api";
import { call } from "../../core/backend";
import {
  Checkbox,
  DateField,
  FormDialog,
  Notice,
  Segmented,
  SelectField,
  TextArea,
  TextField,
  useConfirmation,
  useLoad,
  useStoredValue,
  useToast,
} from "../../ui";
import { ReasonToVoid, SettledNotice } from "../business/reason-to-void";
import { goodsNamed, isBelowCost, nameBehind, productsOf } from "../catalog/document-lines";
import { saleDocumentKinds } from "../documents/kinds";
import { useCounted } from "../inventory/counted";
import { byAccount, KeepPayments, missingOf, sumPaid, useReallyPaid } from "../money/kept-payments";
import { PaymentDialog } from "../money/payment-dialog";
import { type PaidWith, PaymentFields, paidOn } from "../money/payment-fields";
import { balanceOf, isEffected } from "./badges";
import { useCreditWarning } from "./credit";
import { dueByDays, usualCredit } from "./draft";
import { shortages } from "./stock";
import { paymentMethodLabel, paymentTermsText } from "./texts";

interface SaleDialogProps {
  sale: SaleDetail;
  /** Takes the sale as it stands now. */
  onDone(sale: SaleDetail): void;
  onClose(): void;
}

/** A sale that was noted afterwards had been paid by then; a draft that waited is paid now. */
function usualPaymentDay({ timeline: [creation] }: SaleDetail, date: string | null) {
  return creation && date && date < localIso(new Date(creation.at)) ? date : todayIso();
}

/** Whoever has credit is proposed it, unless the sale says otherwise. What was quoted is seldom paid at once. */
export function EffectSaleDialog(props: SaleDialogProps) {
  const uid = props.sale.customer_uid;
  const customer = useLoad(async () => (uid ? call("customer", { uid }).catch(() => null) : null), [uid]);
  const { lines } = props.sale;
  const named = useLoad(() => goodsNamed(lines), [lines]);
  return (
    customer.answered &&
    named.answered && <EffectForm {...props} usualDays={usualCredit(customer.data ?? null)} named={named.data ?? []} />
  );
}

interface EffectFormProps extends SaleDialogProps {
  usualDays: number | null;
  /** What is free text so far, and leaves the stock unless the user says no. */
  named: Awaited<ReturnType<typeof goodsNamed>>;
}

function EffectForm({ sale, usualDays, named, onDone, onClose }: EffectFormProps) {
  const { terms } = sale;
  const agreedCredit = terms?.payment === "credito";
  const { paid_before: before, beyond } = sale;
  const [keeps, setKeeps] = useState(before.length > 0);
  const rest = sale.total_minor - (keeps ? sumPaid(before) - missingOf(beyond) : 0);
  const isPaid = keeps && rest <= 0;
  const { reallyPaid, dialog } = useReallyPaid("venta");
  const [mode, setMode] = useState<"credito" | "contado" | "">(() => {
    if (agreedCredit || (!terms?.payment && usualDays)) return "credito";
    return keeps || (!terms?.payment && sale.quote_uid && sale.customer_uid) ? "" : "contado";
  });
  const [paid, setPaid] = useState<PaidWith>({
    method: paymentMethodLabel(terms) ?? "Efectivo",
    account: terms?.account_uid ?? null,
  });
  const [date, setDate] = useStoredValue<string | null>(sale.issue_date, sale);
  const [typedDue, setDue] = useState<string | null | undefined>(
    () => (agreedCredit && dueByDays(terms, sale.issue_date).due_date) || undefined,
  );
  const dueDate = proposedDate(typedDue, date, (agreedCredit && terms.credit_days) || (usualDays ?? 30));
  const toast = useToast();
  const asAgreed = paid.method === paymentMethodLabel(terms);
  const day = paidOn(paid, (asAgreed && terms?.transfer_date) || usualPaymentDay(sale, date));
  const onCredit = mode === "credito" && !isPaid;
  const [freeText, setFreeText] = useState<number[]>([]);
  const goods = named.filter(({ line_no }) => !freeText.includes(line_no));
  const lines = sale.lines.map(line => ({
    ...line,
    product_uid: goods.find(one => one.line_no === line.line_no)?.product.uid ?? line.product_uid,
  }));
  const products = useLoad(() => productsOf(lines), [sale.lines]).data;
  const short = products ? shortages(lines, products) : [];
  const belowCost = products ? lines.filter(line => isBelowCost(line, products)) : [];
  const warning = useCreditWarning(sale.customer_uid, rest, onCredit);
  const agreed = paymentTermsText(terms);
  const reworded = sale.lines.flatMap(({ description, product_name }) => {
    const name = nameBehind(description, product_name);
    return name ? `«${description}» es tu producto ${name}` : [];
  });

  async function effect() {
    if (!mode && !isPaid) throw new Error("Elige si te paga al contado o a crédito.");
    const input = {
      mode: onCredit ? "credito" : "contado",
      method: isPaid ? before[0]!.method : paid.method,
      issue_date: date,
      due_date: onCredit ? dueDate : null,
      account_uid: onCredit ? null : paid.account,
      paid_on: onCredit ? null : day,
      goods_lines: goods.map(one => one.line_no),
      keeps_minor: keeps ? await reallyPaid(before, beyond, sale.total_minor) : 0,
    };
    const effected = await call("effect_sale", { uid: sale.uid, input }, sale);
    const pending = effected.documentation_state === "pendiente" && "Quedó pendiente de documentación tributaria.";
    toast("success", joined(" ", `${sale.number} efectuada.`, pending));
    onDone(effected);
  }
  return (
    <>
      <FormDialog
        title="Marcar venta como efectuada"
        action="Confirmar venta"
        busyAction="Registrando…"
        disabled={!date || !(onCredit ? dueDate : day)}
        onSave={effect}
        onClose={onClose}
      >
        <p className="muted">
          Al confirmar se descuenta el stock, se fijan el costo y la ganancia de cada línea y se registra el cobro o la
          deuda del cliente. Los montos y la fecha ya no se podrán editar (solo anular).
        </p>
        <div className="box line">
          <span className="grow">
            {sale.number} · {sale.customer_name}
          </span>
          <strong className="sale-amount">{formatMoney(sale.total_minor)}</strong>
        </div>
        <DateField
          label="Fecha de la venta"
          hint="En el mes de esta fecha cuentan la venta y su IVA."
          value={date}
          onChange={setDate}
        />
        {date && sale.quote_date && sale.quote_date.slice(0, 7) < date.slice(0, 7) && (
          <Notice tone="warning">
            {sale.quote_number} es de {formatMonth(sale.quote_date.slice(0, 7))}. Si vendiste antes de{" "}
            {formatMonth(date.slice(0, 7))}, cambia la fecha.
          </Notice>
        )}
        <SettledNotice day={date} direction="venta" />
        {before.length > 0 && (
          <KeepPayments
            document="venta"
            payments={before}
            beyond={beyond}
            days={[sale.issue_date, date]}
            value={keeps}
            onChange={setKeeps}
          />
        )}
        {agreed && !isPaid && (
          <p className="small muted">Forma de pago anotada en el documento: {agreed}. Puedes cambiarla aquí.</p>
        )}
        {!isPaid && (
          <Segmented
            label={keeps ? `¿Cómo te paga los ${formatMoney(rest)} que faltan?` : "¿Cómo te paga?"}
            value={mode}
            onChange={setMode}
            options={choices({ contado: "Al contado", credito: "A crédito" })}
          />
        )}
        {onCredit && (
          <DateField
            far
            label="Fecha en que te pagará"
            min={date ?? undefined}
            hint="Aparecerá en “Dinero que te deben” y en el calendario de cobros."
            value={dueDate}
            onChange={setDue}
          />
        )}
        {mode === "contado" && !isPaid && (
          <div className="columns">
            <PaymentFields
              incoming
              value={paid}
              onChange={setPaid}
              date={day}
              dateHint={
                !!date && day !== date && `La venta es del ${formatDate(date)}: si te pagaron ese día, cámbiala.`
              }
            />
          </div>
        )}
        {named.map(({ line_no, product }) => (
          <Checkbox
            key={line_no}
            label={`Descontar del stock: ${product.name}`}
            hint="Se escribió como texto y tienes un producto con ese nombre. El precio no cambia."
            value={!freeText.includes(line_no)}
            onChange={taken => setFreeText(taken ? freeText.filter(one => one !== line_no) : [...freeText, line_no])}
          />
        ))}
        {reworded.length > 0 && (
          <Notice tone="warning">Revisa qué vendes: {reworded.join(", ")}. Si es otro, edita la venta.</Notice>
        )}
        {short.length > 0 && <Notice tone="warning">El stock no alcanza: {short.join(", ")}.</Notice>}
        {belowCost.length > 0 && (
          <Notice tone="warning">Queda bajo el costo: {belowCost.map(line => line.description).join(", ")}.</Notice>
        )}
        {warning && <Notice tone="warning">{warning}</Notice>}
      </FormDialog>
      {dialog}
    </>
  );
}

export const RegisterPaymentDialog = ({ sale, onDone, onClose }: SaleDialogProps) => (
  <PaymentDialog
    title="Registrar pago"
    sale={sale.number}
    due={balanceOf(sale)}
    beyond={sale.customer_uid ? sale.beyond.left_minor : 0}
    onClose={onClose}
    onPay={async payment => {
      const paid = await call("register_payment", { uid: sale.uid, ...payment });
      onDone(paid);
      return paid.payment_state === "pagada"
        ? "Pago registrado: la venta quedó pagada."
        : `Abono de ${formatMoney(payment.amountMinor)} registrado.`;
    }}
  />
);

/** A "Factura" that turns out to be exempt is a "Factura exenta". */
const closest = (kinds: string[], noted?: string | null) =>
  kinds.find(kind => kind === noted) ?? kinds.find(kind => kind.split(" ")[0] === noted?.split(" ")[0]);

/** Also corrects what was noted before. */
export function MarkDocumentedDialog({ sale, vatEnabled, onDone, onClose }: SaleDialogProps & { vatEnabled: boolean }) {
  const noted = sale.external_ref;
  const kinds = saleDocumentKinds(sale, vatEnabled);
  const [chosen, setKind] = useStoredValue(closest(kinds, noted?.doc_kind), sale);
  const [number, setNumber] = useStoredValue(noted?.external_number ?? "", sale);
  const [date, setDate] = useStoredValue<string | null>(noted ? noted.issue_date : sale.issue_date, sale);
  const [observation, setObservation] = useStoredValue(noted?.observation ?? "", sale);
  const toast = useToast();
  const [invoice, boleta] = kinds;
  const kind = chosen ?? (sale.wants_invoice ? invoice : boleta);
  const sharing = useConfirmation({
    title: "¿El mismo documento?",
    action: "Guardar igual",
    hint: "Guárdalo igual solo si emitiste un documento por las dos ventas.",
    declined: "Revisa el número del documento.",
  });

  async function mark() {
    const reference = { doc_kind: kind, external_number: number, issue_date: date, observation };
    const documented = await sharing.run(shared =>
      call("mark_documented", { uid: sale.uid, reference: { ...reference, shared } }, sale),
    );
    toast("success", `${sale.number} quedó documentada.`);
    onDone(documented);
  }
  return (
    <>
      <FormDialog
        title={noted ? "Corregir el documento" : "Marcar como documentada"}
        action="Guardar"
        onSave={mark}
        onClose={onClose}
      >
        <Notice>
          Anota el documento que emitiste en el sistema oficial. <strong>Todos los campos son opcionales.</strong>{" "}
          ORVANE solo guarda esta referencia: no emite, no envía nada y no se conecta con ningún sistema tributario.
        </Notice>
        <div className="columns">
          <SelectField label="Tipo de documento" options={kinds} value={kind} onChange={setKind} />
          <TextField
            label="Número o folio externo"
            optional
            placeholder="Ej. 563"
            value={number}
            onChange={setNumber}
            autoFocus
          />
          <DateField label="Fecha de emisión" optional value={date} onChange={setDate} />
        </div>
        <TextArea label="Observación" optional rows={2} value={observation} onChange={setObservation} />
      </FormDialog>
      {sharing.dialog}
    </>
  );
}

interface BoletasDialogProps {
  /** Of all days; the user may choose fewer. */
  pending: PendingBoletas;
  onDone(): void;
  onClose(): void;
}

/** For a shop that gives a boleta with every sale, and notes them by the day or the month. */
export function DocumentBoletasDialog({ pending, onDone, onClose }: BoletasDialogProps) {
  const [first, setFirst] = useState(pending.first);
  const [last, setLast] = useState(pending.last);
  const { data, answered, error } = useLoad(() => call("boletas_to_document", { first, last }), [first, last]);
  const { count, total_minor, tax_minor, invoices } = data ?? pending;
  const toast = useToast();
  const sales = counted(count, "venta", "ventas");

  async function mark() {
    await call("document_boletas", { first: first!, last: last!, seenMinor: total_minor });
    toast("success", count === 1 ? "1 venta quedó documentada." : `${sales} quedaron documentadas.`);
    onDone();
  }
  return (
    <FormDialog
      title="Marcar las ventas con boleta"
      action={`Marcar ${sales}`}
      disabled={!first || !last || !answered || count === 0}
      onSave={mark}
      onClose={onClose}
    >
      <p className="muted">
        Para las que ya llevaron su boleta: cada una queda documentada en su propio día, sin número. Si una llevó otro
        documento, lo corriges en esa venta.
      </p>
      <div className="columns">
        <DateField label="Desde" max={last} value={first} onChange={setFirst} />
        <DateField label="Hasta" min={first} value={last} onChange={setLast} />
      </div>
      {error && <Notice tone="danger">{error}</Notice>}
      <div className="box line">
        <span className="grow">
          {sales}
          {tax_minor > 0 && <span className="muted"> · IVA {formatMoney(tax_minor)}</span>}
        </span>
        <strong className="sale-amount">{formatMoney(total_minor)}</strong>
      </div>
      {invoices > 0 && (
        <Notice>
          {invoices === 1
            ? "Queda fuera una venta que parece llevar factura: ábrela para anotar su número."
            : `Quedan fuera ${invoices} ventas que parecen llevar factura: ábrelas para anotar su número.`}
        </Notice>
      )}
    </FormDialog>
  );
}

export function VoidSaleDialog({ sale, onDone, onClose }: SaleDialogProps) {
  const toast = useToast();
  const counted = useCounted({
    moves: stock => `Hay ${stock}: volvieron`,
    allMove: "Volvió lo de esta venta",
    voids: true,
  });
  async function annul(reason: string) {
    const voided = await counted.run(countHolds => call("void_sale", { uid: sale.uid, reason, countHolds }, sale));
    toast("info", `${sale.number} anulada.`);
    onDone(voided);
  }
  const documented = sale.documentation_state === "documentada";
  return (
    <>
      <ReasonToVoid
        booked={isEffected(sale) ? [sale.issue_date, ...sale.payments.map(payment => payment.date)] : []}
        taxed={[documented && (sale.external_ref?.issue_date ?? sale.issue_date)]}
        direction="venta"
        title={`Anular ${sale.number}`}
        action="Anular venta"
        busyAction="Anulando…"
        placeholder="Ej. el cliente desistió de la compra"
        onSave={annul}
        onClose={onClose}
      >
        {isEffected(sale) && "Se devolverá el stock y la venta dejará de contar en tus números. "}
        {sale.payments.length > 0 &&
          `También se anula lo que te pagaron: ${byAccount(sale.payments, "de")}. ` +
            "¿Solo un pago está mal, como un cheque que rebotó? Anúlalo en «Pagos recibidos». "}
        La venta no se borra: queda anulada, con su motivo, en la auditoría.
        {documented && " Recuerda anular también el documento tributario en el sistema oficial, si corresponde."}
      </ReasonToVoid>
      {counted.dialog}
    </>
  );
}
