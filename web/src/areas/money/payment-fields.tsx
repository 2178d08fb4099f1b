import { formatDate } from "../../base";
import type { MoneyAccount } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import { DateField, SelectField, useLoad } from "../../ui";
import {
  accountName,
  accountOption,
  accountOutside,
  activeAccounts,
  allAccounts,
  automaticAccount,
  FIRST_ACCOUNT,
  isCash,
  isOutside,
  isOwners,
  mayPay,
  ownAccounts,
  PAYMENT_METHODS,
} from "./accounts";

export interface PaidWith {
  method: string;
  /** The uid of the chosen account, or the name of one outside the business; null leaves the choice to the program. */
  account: string | null;
  /** The day; undefined until it is typed, while the one that the form proposes counts. */
  paidOn?: string | null;
}

export const paidOn = (paid: PaidWith, proposed: string | null) => (paid.paidOn === undefined ? proposed : paid.paidOn);

export const USUAL_PAYMENT: PaidWith = { method: "Transferencia", account: null };

interface PaymentFieldsProps {
  value: PaidWith;
  onChange(value: PaidWith): void;
  /** The proposed day. */
  date: string | null;
  dateHint?: string | false;
  /** The money comes in. */
  incoming?: boolean;
}

/** How, when and through which account a payment is made. A method that was agreed and is not offered stays one. */
export function PaymentFields({ dateHint, ...props }: PaymentFieldsProps) {
  const { value, onChange } = props;
  const date = paidOn(value, props.date);
  const byCheque = value.method === "Cheque";
  return (
    <>
      <SelectField
        label="Medio de pago"
        options={[...new Set([...PAYMENT_METHODS, value.method])]}
        value={value.method}
        onChange={method => onChange({ ...value, method })}
      />
      <DateField
        label={byCheque ? "Fecha del cheque" : "Fecha del pago"}
        hint={byCheque ? "El dinero cuenta desde ese día." : dateHint}
        value={date}
        onChange={paidOn => onChange({ ...value, paidOn })}
      />
      {useSession().can("dinero.ver") && <AccountField {...props} date={date} />}
    </>
  );
}

/** What an account began with may hold already what moved before that day. */
export function openingHint(account: MoneyAccount | undefined, date: string | null, incoming = false) {
  if (!account?.opening_minor || !account.opening_date || !date || date >= account.opening_date) return false;
  return (
    <span className="text-warning">
      {account.name} parte con su saldo del {formatDate(account.opening_date)}: si ya{" "}
      {incoming ? "incluía este dinero, réstaselo" : "tenía descontado este dinero, súmaselo"} en Dinero → Cuentas.
    </span>
  );
}

const OWN_CARD = "¿Es tuya? Elige «Retiros del dueño».";

/** Also names the only one, so that nobody takes it for another. */
function AccountField({ value, onChange, date, incoming }: PaymentFieldsProps) {
  const { method, account } = value;
  const all = useLoad(() => call("money_accounts", {}), []).data;
  if (!all) return null;
  const accounts = allAccounts(activeAccounts(all));
  const fitting = automaticAccount(accounts, method);
  const automatic = fitting ?? FIRST_ACCOUNT;
  const chosen = account ? (accounts.find(each => each.uid === account) ?? accountOutside(accounts, account)) : null;
  const only = ownAccounts(accounts).length <= 1;
  const byCard = !account && !incoming && /tarjeta/i.test(method);
  const cashIntoBank = !account && incoming && automatic.kind !== "caja" && isCash(method);
  const intoTill = !account && automatic.kind === "caja" && !isCash(method);
  const remark =
    openingHint(chosen ?? fitting, date, incoming) ||
    (cashIntoBank && (
      <span className="text-warning">
        No tienes una cuenta de tipo Caja: el efectivo quedaría en {automatic.name}. Créala en Dinero → Cuentas.
      </span>
    )) ||
    (intoTill &&
      !byCard &&
      "Para que no se mezcle con el efectivo, crea antes tu cuenta del banco en Dinero → Cuentas.");
  return (
    <>
      <SelectField
        label={incoming ? "Entra a la cuenta" : "Sale de la cuenta"}
        hint={!remark && byCard && OWN_CARD}
        value={chosen?.uid ?? ""}
        onChange={uid => onChange({ ...value, account: uid || null })}
        options={[
          { value: "", label: only ? accountName(automatic) : `Automática (${automatic.name})` },
          ...accounts
            .filter(each => (isOutside(each) ? mayPay(each, incoming) : !only))
            .map(each => accountOption(each, accountName(each) + (!incoming && isOwners(each) ? " (tu tarjeta)" : ""))),
        ]}
      />
      {remark && <small className="wide muted">{remark}</small>}
    </>
  );
}
