import { formatDate, formatMoney, groupBy, sumOf } from "../../base";
import type { PaidBeyond as Beyond, DocPayment, PurchaseDetail, SaleDetail } from "../../base/api";
import { useSession } from "../../core/session";
import { Checkbox, useQuestion } from "../../ui";
import { NotePayment } from "./write-button";

/** What really moved for a document, also beyond its total. */
export const sumPaid = (payments: readonly DocPayment[]) => sumOf(payments, payment => payment.amount_minor);

/** "$60.000 de Caja y $35.200 de Banco". */
export const byAccount = (payments: readonly DocPayment[], word: "a" | "de") =>
  [...groupBy(payments, payment => payment.account)]
    .map(([account, some]) => `${formatMoney(sumPaid(some))} ${word} ${account}`)
    .join(" y ");

/** What came back of payments that were voided since, or paid for another document. */
export const missingOf = (beyond: Beyond) => Math.max(0, -beyond.left_minor);

/** So much of them, the first ones first. */
function firstOf<Amount extends { amount_minor: number }>(payments: readonly Amount[], left: number) {
  return payments.flatMap(payment => {
    const amount_minor = Math.min(payment.amount_minor, left);
    left -= amount_minor;
    return amount_minor > 0 ? { ...payment, amount_minor } : [];
  });
}

const TEXTS = {
  compra: {
    keep: "Conservar lo que ya habías pagado",
    title: "¿Cuánto pagaste de verdad?",
    paid: "Pagué",
    moves: (payments: DocPayment[]) => `salen ${byAccount(payments, "de")}`,
    owed: (rest: string) => `el proveedor te debe ${rest}`,
    declined: "Di cuánto pagaste de verdad.",
    gaveBack: "El proveedor te devolvió",
    settled: (amount: string) => `${amount} de más ya te los devolvió o los descontaste de otra compra.`,
  },
  venta: {
    keep: "Conservar lo que ya te habían pagado",
    title: "¿Cuánto te pagaron de verdad?",
    paid: "Me pagaron",
    moves: (payments: DocPayment[]) => `entran ${byAccount(payments, "a")}`,
    owed: (rest: string) => `le debes ${rest} a tu cliente`,
    declined: "Di cuánto te pagaron de verdad.",
    gaveBack: "Le devolviste a tu cliente",
    settled: (amount: string) => `${amount} de más ya se los devolviste o los descontaste de otra venta.`,
  },
};

interface KeepPaymentsProps {
  document: keyof typeof TEXTS;
  /** Those of the voided document whose place it takes. */
  payments: readonly DocPayment[];
  beyond: Beyond;
  /** What was paid on the first of these days, the document's own, is paid on the second from now on. */
  days: readonly [string, string | null];
  value: boolean;
  onChange(keeps: boolean): void;
}

export const KeepPayments = ({ document, payments, beyond, days, value, onChange }: KeepPaymentsProps) => (
  <Checkbox
    label={`${TEXTS[document].keep}: ${formatMoney(sumPaid(payments) - missingOf(beyond))}`}
    hint={
      `${payments
        .map(({ method, date }) => `${method} del ${formatDate((date === days[0] && days[1]) || date)}`)
        .join(", ")}. ` + "Desmárcalo si ese pago estaba mal."
    }
    value={value}
    onChange={onChange}
  />
);

/** When a corrected document comes to less than was paid for it, only the user knows how much money really moved. */
export function useReallyPaid(document: keyof typeof TEXTS) {
  const { ask, dialog } = useQuestion();
  const { title, paid, moves, owed, declined } = TEXTS[document];
  async function reallyPaid(payments: readonly DocPayment[], beyond: Beyond, total: number) {
    const missing = missingOf(beyond);
    const whole = sumPaid(payments) - missing;
    if (whole <= total) return whole + missing;
    const [right, noted] = [formatMoney(total), formatMoney(whole)];
    const clicked = await ask({
      title,
      action: `${paid} ${right}`,
      further: `${paid} ${noted}`,
      text: (
        <>
          <p>
            Corregida, la {document} es de {right}, y habías anotado {noted} pagados
            {missing > 0 && `, sin los ${formatMoney(missing)} que volvieron o pagaron otra ${document}`}.
          </p>
          <p>
            Si fueron <strong>{right}</strong>, el pago también estaba mal anotado: {moves(firstOf(payments, total))}.
          </p>
          <p>
            Si fueron <strong>{noted}</strong>, {moves(firstOf(payments, whole))}, y {owed(formatMoney(whole - total))}.
          </p>
        </>
      ),
    });
    if (!clicked) throw new Error(declined);
    return clicked === `${paid} ${right}` ? total + missing : whole + missing;
  }
  return { reallyPaid, dialog };
}

type Paid = Pick<SaleDetail | PurchaseDetail, "payments" | "paid_minor" | "beyond">;

/** What was paid for a document, without what came back of it or paid for another one, and how much is too much. */
export function paidFor({ payments, paid_minor, beyond }: Paid) {
  const above = sumPaid(payments) - paid_minor;
  const left = Math.min(above, Math.max(0, beyond.left_minor));
  return { paid: paid_minor + left, left, gone: above - left };
}

interface PaidBeyondProps {
  document: keyof typeof TEXTS;
  /** The supplier or the customer. */
  party: string | null;
  of: Paid & { number: string };
}

/** What became of the money that was paid on top of a document, and how it goes back. */
export function PaidBeyond({ document, party, of }: PaidBeyondProps) {
  const { left, gone } = paidFor(of);
  const mayNote = useSession().can("dinero.registrar");
  if (left + gone <= 0) return null;
  const { payments, number, beyond } = of;
  const given = firstOf(
    beyond.given_back.filter(({ date }) => date >= payments[0]!.date),
    gone,
  );
  const otherwise = gone - sumOf(given, one => one.amount_minor);
  const { gaveBack, settled } = TEXTS[document];
  const account = payments.at(-1)!.account_uid;
  const note = { account, party, amount: left, note: `Devolución por ${number}`, children: "Anotar la devolución" };
  return (
    <p className="small muted paid-beyond">
      {given.map(({ date, amount_minor }) => `${gaveBack} ${formatMoney(amount_minor)} el ${formatDate(date)}. `)}
      {otherwise > 0 && `${settled(formatMoney(otherwise))} `}
      {left > 0 &&
        mayNote &&
        (document === "compra" ? (
          <>
            ¿El proveedor te devolvió {gone > 0 && "también los otros "}
            {formatMoney(left)}? <NotePayment to="Pagos de más a proveedores" incoming {...note} />. Si los descuenta de
            otra compra, paga esa parte desde la cuenta «Pagos de más a proveedores».
          </>
        ) : (
          <>
            ¿Le devolviste {gone > 0 && "también los otros "}
            {formatMoney(left)} a tu cliente? <NotePayment to="Pagos de más de clientes" {...note} />. Si los descuentas
            de otra venta, anota esa parte como pago a la cuenta «Pagos de más de clientes».
          </>
        ))}
    </p>
  );
}
