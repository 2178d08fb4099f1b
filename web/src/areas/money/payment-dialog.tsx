import { useState } from "react";
import { formatMoney, joined, todayIso } from "../../base";
import { FormDialog, MoneyField, useToast } from "../../ui";
import { closedNote } from "../business/reason-to-void";
import { type PaidWith, PaymentFields, paidOn, USUAL_PAYMENT } from "./payment-fields";

/** As every command that pays takes it. */
export interface Payment {
  amountMinor: number;
  method: string;
  date: string;
  accountUid: string | null;
  /** The balance that was shown: if it is another by now, nothing is paid. */
  seenMinor: number;
}

interface PaymentDialogProps {
  title: string;
  due: number;
  /** The number of the sale that is being paid; left out, the business is the one that pays. */
  sale?: string;
  /** What was paid too much before, and is still with the one who is paid. */
  beyond?: number;
  /** The account that is proposed, and why. */
  from?: { account: string; reason: string };
  /** Records the payment and answers what to tell about it. */
  onPay(payment: Payment): Promise<string>;
  onClose(): void;
}

/** Money for an open balance, whole or in part. */
export function PaymentDialog({ title, due, sale, beyond = 0, from, onPay, onClose }: PaymentDialogProps) {
  const toast = useToast();
  const [typed, setAmount] = useState<number | null>();
  const amount = typed === undefined ? due : typed;
  const [paid, setPaid] = useState<PaidWith>({ ...USUAL_PAYMENT, account: from?.account ?? null });
  const date = paidOn(paid, todayIso());

  return (
    <FormDialog
      once
      title={title}
      action={sale ? "Registrar" : "Registrar pago"}
      disabled={!amount || !date}
      onClose={onClose}
      onSave={async () => {
        const note = await closedNote([date]);
        const told = await onPay({
          amountMinor: amount!,
          method: paid.method,
          date: date!,
          accountUid: paid.account,
          seenMinor: due,
        });
        toast("success", joined(" ", told, note));
        onClose();
      }}
    >
      {sale ? (
        <p>
          Saldo pendiente de {sale}: <strong>{formatMoney(due)}</strong>. Puedes registrar un abono menor. Si faltan
          unos pesos que no cobrarás, registra todo el saldo y anota la diferencia en Gastos, pagada desde la misma
          cuenta.
        </p>
      ) : (
        <div className="box line">
          Saldo pendiente <strong className="push">{formatMoney(due)}</strong>
        </div>
      )}
      {from && <p>{from.reason}</p>}
      {beyond > 0 && (
        <p>
          {sale ? "Te pagó " : "Le pagaste "}
          <strong>{formatMoney(beyond)}</strong> de más: si se descuentan de aquí, anota primero esa parte con la cuenta
          «{sale ? "Pagos de más de clientes" : "Pagos de más a proveedores"}».
        </p>
      )}
      <div className="columns">
        <MoneyField
          label={sale ? "Monto recibido" : "Monto"}
          hint={sale ? undefined : "Puedes pagar una parte (abono)."}
          value={amount}
          onChange={setAmount}
          autoFocus
        />
        <PaymentFields incoming={!!sale} value={paid} onChange={setPaid} date={date} />
      </div>
    </FormDialog>
  );
}
