import { useState } from "react";
import { formatMoney, todayIso } from "../../base";
import { DateField, FormDialog, MoneyField, SelectField, useToast } from "../../ui";
import { AccountPicker } from "./account-picker";
import { DEFAULT_METHOD, PAYMENT_METHODS } from "./accounts";

interface PaymentDialogProps {
  title: string;
  due: number;
  /** The number of the sale that is being paid; left out, the business is the one that pays. */
  sale?: string;
  /** Records the payment and answers what to tell about it. */
  onPay(amount: number, method: string, date: string, account: string | null): Promise<string>;
  onClose(): void;
}

/** Money for an open balance, whole or in part. */
export function PaymentDialog({ title, due, sale, onPay, onClose }: PaymentDialogProps) {
  const toast = useToast();
  const [amount, setAmount] = useState<number | null>(due);
  const [method, setMethod] = useState(DEFAULT_METHOD);
  const [date, setDate] = useState<string | null>(todayIso());
  const [account, setAccount] = useState<string | null>(null);

  return (
    <FormDialog
      title={title}
      action={sale ? "Registrar" : "Registrar pago"}
      disabled={!amount || !date}
      onClose={onClose}
      onSave={async () => {
        toast("success", await onPay(amount!, method, date!, account));
        onClose();
      }}
    >
      {sale ? (
        <p>
          Saldo pendiente de {sale}: <strong>{formatMoney(due)}</strong>. Puedes registrar un abono menor.
        </p>
      ) : (
        <div className="box line">
          Saldo pendiente <strong className="push">{formatMoney(due)}</strong>
        </div>
      )}
      <div className="columns">
        <MoneyField
          label={sale ? "Monto recibido" : "Monto"}
          hint={sale ? undefined : "Puedes pagar una parte (abono)."}
          value={amount}
          onChange={setAmount}
          autoFocus
        />
        <SelectField label="Medio de pago" value={method} onChange={setMethod} options={PAYMENT_METHODS} />
        <DateField label="Fecha" value={date} onChange={setDate} />
        <AccountPicker
          label={sale ? "Entra a la cuenta" : "Sale de la cuenta"}
          value={account}
          onChange={setAccount}
          method={method}
        />
      </div>
    </FormDialog>
  );
}
