import { useState } from "react";
import { formatMoney } from "../../base";
import type { DocPayment } from "../../base/api";
import { useSession } from "../../core/session";
import { Button, useToast } from "../../ui";
import { ReasonToVoid } from "../business/reason-to-void";
import { paymentDay } from "./amounts";

interface VoidingProps {
  /** What was paid, and stays in force. */
  document: "la venta" | "la compra" | "el gasto" | "el costo";
  onVoid(number: string, reason: string): Promise<unknown>;
}

/** For one payment that was typed wrong or never came true. */
export function VoidPayment({ payment, document, onVoid }: VoidingProps & { payment: DocPayment }) {
  const toast = useToast();
  const [open, setOpen] = useState(false);
  const { number, date, account } = payment;
  const incoming = document === "la venta";
  const close = () => setOpen(false);
  const save = async (reason: string) => {
    await onVoid(number, reason);
    toast("success", "Pago anulado.");
    close();
  };
  if (!useSession().can(incoming ? "cobros.registrar" : "dinero.registrar")) return null;
  return (
    <>
      <Button size="sm" variant="ghost" aria-label={`Anular pago ${number}`} onClick={() => setOpen(true)}>
        Anular
      </Button>
      {open && (
        <ReasonToVoid
          booked={[date]}
          title={`Anular el pago de ${formatMoney(payment.amount_minor)}`}
          action="Anular pago"
          busyAction="Anulando…"
          placeholder={incoming ? "Ej. el cheque rebotó" : "Ej. lo anoté dos veces"}
          onSave={save}
          onClose={close}
        >
          Solo se anula este pago: {document} sigue igual. El dinero {incoming ? "sale de" : "vuelve a"} {account}, y
          esa parte queda otra vez por {incoming ? "cobrar" : "pagar"}.
        </ReasonToVoid>
      )}
    </>
  );
}

/** What was paid for a document in force, below its totals. */
export const PaymentsMade = ({ payments, ...voiding }: VoidingProps & { payments: readonly DocPayment[] }) =>
  payments.map(payment => (
    <div key={payment.number} className="payment-made">
      <div className="line">
        <span>{payment.method}</span>
        <strong className="push">{formatMoney(payment.amount_minor)}</strong>
      </div>
      <div className="line">
        <small className="muted grow">
          {payment.number} · {paymentDay(payment.date)} · {payment.account}
        </small>
        <VoidPayment payment={payment} {...voiding} />
      </div>
    </div>
  ));
