import { formatDate, formatMoney, groupBy, sumOf } from "../../base";
import type { DocPayment } from "../../base/api";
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

/** So much of them, the first ones first. */
function firstOf(payments: readonly DocPayment[], left: number) {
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
  },
  venta: {
    keep: "Conservar lo que ya te habían pagado",
    title: "¿Cuánto te pagaron de verdad?",
    paid: "Me pagaron",
    moves: (payments: DocPayment[]) => `entran ${byAccount(payments, "a")}`,
    owed: (rest: string) => `le debes ${rest} a tu cliente`,
    declined: "Di cuánto te pagaron de verdad.",
  },
};

interface KeepPaymentsProps {
  document: keyof typeof TEXTS;
  /** Those of the voided document whose place it takes. */
  payments: readonly DocPayment[];
  value: boolean;
  onChange(keeps: boolean): void;
}

export const KeepPayments = ({ document, payments, value, onChange }: KeepPaymentsProps) => (
  <Checkbox
    label={`${TEXTS[document].keep}: ${formatMoney(sumPaid(payments))}`}
    hint={
      `${payments.map(({ method, date }) => `${method} del ${formatDate(date)}`).join(", ")}. ` +
      "Desmárcalo si ese pago estaba mal."
    }
    value={value}
    onChange={onChange}
  />
);

/** When a corrected document comes to less than was paid for it, only the user knows how much money really moved. */
export function useReallyPaid(document: keyof typeof TEXTS) {
  const { ask, dialog } = useQuestion();
  const { title, paid, moves, owed, declined } = TEXTS[document];
  async function reallyPaid(payments: readonly DocPayment[], total: number) {
    const whole = sumPaid(payments);
    if (whole <= total) return whole;
    const [right, noted] = [formatMoney(total), formatMoney(whole)];
    const clicked = await ask({
      title,
      action: `${paid} ${right}`,
      further: `${paid} ${noted}`,
      text: (
        <>
          <p>
            Corregida, la {document} es de {right}, y habías anotado {noted} pagados.
          </p>
          <p>
            Si fueron <strong>{right}</strong>, el pago también estaba mal anotado: {moves(firstOf(payments, total))}.
          </p>
          <p>
            Si fueron <strong>{noted}</strong>, {moves([...payments])}, y {owed(formatMoney(whole - total))}.
          </p>
        </>
      ),
    });
    if (!clicked) throw new Error(declined);
    return clicked === `${paid} ${right}` ? total : whole;
  }
  return { reallyPaid, dialog };
}

interface PaidBeyondProps {
  document: keyof typeof TEXTS;
  number: string;
  payments: readonly DocPayment[];
  total: number;
}

/** How the money that was paid on top of a document goes back. */
export function PaidBeyond({ document, number, payments, total }: PaidBeyondProps) {
  const beyond = sumPaid(payments) - total;
  if (!useSession().can("dinero.registrar") || beyond <= 0) return null;
  const account = payments.at(-1)!.account_uid;
  const note = { account, amount: beyond, note: `Devolución por ${number}`, children: "Anotar la devolución" };
  return (
    <p className="small muted paid-beyond">
      {document === "compra" ? (
        <>
          ¿El proveedor te devolvió {formatMoney(beyond)}?{" "}
          <NotePayment to="Pagos de más a proveedores" incoming {...note} />. Si los descuenta de otra compra, paga esa
          parte desde la cuenta «Pagos de más a proveedores».
        </>
      ) : (
        <>
          ¿Le devolviste {formatMoney(beyond)} a tu cliente? <NotePayment to="Pagos de más de clientes" {...note} />. Si
          los descuentas de otra venta, anota esa parte como pago a la cuenta «Pagos de más de clientes».
        </>
      )}
    </p>
  );
}
