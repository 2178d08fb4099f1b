import { useState } from "react";
import { formatMoney, joined } from "../../base";
import type { MoneyAccount } from "../../base/api";
import { call } from "../../core/backend";
import { useQuery } from "../../core/router";
import { Button, DateField, FormDialog, Modal, MoneyField, SelectField, TextField, useLoad, useToast } from "../../ui";
import { closedNote } from "../business/reason-to-void";
import {
  accountOption,
  accountOutside,
  allAccounts,
  automaticAccount,
  balanceText,
  FINES,
  isOutside,
  isWagesAndTaxes,
  LOANS,
  OWNERS_MONEY,
  ownAccounts,
} from "./accounts";
import { openingHint } from "./payment-fields";

interface TransferDialogProps {
  /** Those that are not archived. */
  accounts: MoneyAccount[];
  /** The name of an account outside the business, if the money shall go there. */
  outside: string;
  /** It comes from there instead. */
  incoming: boolean;
  /** The account of the business, if it is known. */
  own?: string;
  /** What it begins with. */
  amount: number | null;
  /** The supplier or customer whose overpayment goes back. */
  party?: string;
  note: string;
  date: string;
  onSaved(accounts: MoneyAccount[]): void;
  onClose(): void;
}

export const TransferDialog = (props: TransferDialogProps) =>
  ownAccounts(props.accounts).length === 0 ? <NeedsAccount onClose={props.onClose} /> : <Transfer {...props} />;

function NeedsAccount({ onClose }: { onClose(): void }) {
  const [, setQuery] = useQuery();
  const create = <Button onClick={() => setQuery({ traspaso: null, nueva: "1" })}>Nueva cuenta</Button>;
  return (
    <Modal title="Traspasar entre cuentas" footer={create} onClose={onClose}>
      <p>Primero crea la cuenta donde está tu dinero: la caja, el banco o la billetera digital.</p>
    </Modal>
  );
}

function Transfer(props: TransferDialogProps) {
  const { accounts, outside, incoming, amount: proposed, note, date: day, onSaved, onClose } = props;
  const toast = useToast();
  const all = allAccounts(accounts);
  const leaves = accountOutside(all, outside);
  const own =
    ownAccounts(accounts).find(account => account.uid === props.own) ??
    automaticAccount(accounts, leaves ? "Transferencia" : "Efectivo")!;
  const [source, setFrom] = useState((incoming && leaves) || own);
  const from = all.find(account => account.uid === source.uid) ?? source; // its balance may have been read again
  const others = all.filter(account => account.uid !== from.uid);
  const [chosen, setTo] = useState(
    incoming ? own : (leaves ?? ownAccounts(others).find(account => account.kind === "banco")),
  );
  const to = others.find(account => account.uid === chosen?.uid) ?? others[0]!;
  const [amount, setAmount] = useState(proposed);
  const [date, setDate] = useState<string | null>(day);
  const forDuty = !!leaves && isWagesAndTaxes(leaves);
  const [duty, setDuty] = useState(forDuty ? note : "");
  const [notes, setNotes] = useState(duty ? "" : note);
  const byUid = (uid: string) => all.find(account => account.uid === uid)!;
  const paysDuty = isWagesAndTaxes(to);
  const remarks = [openingHint(from, date), openingHint(to, date, true)].filter(Boolean);

  const save = async () => {
    if (paysDuty && !duty) throw new Error("Elige qué pagas.");
    const closed = await closedNote([date]);
    onSaved(
      await call("transfer_money", {
        input: {
          from_uid: from.uid,
          to_uid: to.uid,
          date: date!,
          amount_minor: amount!,
          notes: joined(" · ", paysDuty && duty, notes.trim()) || null,
          seen_minor: from.balance_minor,
          party_uid: leaves && [from.uid, to.uid].includes(leaves.uid) ? props.party : null,
        },
      }),
    );
    const account = isOutside(from) ? to : from;
    const undo = `Puedes deshacerlo en los movimientos de ${account.name}.`;
    toast("success", joined(" ", `Traspaso de ${formatMoney(amount!)} registrado.`, undo, closed));
    onClose();
  };
  return (
    <FormDialog
      title="Traspasar entre cuentas"
      action="Traspasar"
      disabled={!amount || !date}
      onSave={save}
      onClose={onClose}
    >
      <p className="muted">
        Mueve dinero entre tus cuentas: no es venta ni gasto, solo cambia dónde está. {OWNERS_MONEY} {LOANS}
      </p>
      <div className="columns">
        <SelectField
          label="Desde"
          value={from.uid}
          onChange={uid => setFrom(byUid(uid))}
          options={all.map(account =>
            accountOption(
              account,
              isOutside(account) && !account.balance_minor ? account.name : `${account.name} (${balanceText(account)})`,
            ),
          )}
        />
        <SelectField
          label="Hacia"
          value={to.uid}
          onChange={uid => setTo(byUid(uid))}
          options={others.map(account => accountOption(account))}
        />
        {paysDuty && (
          <DutyField
            value={duty}
            onChange={setDuty}
            amount={amount}
            setAmount={setAmount}
            autoFocus={forDuty && !note}
          />
        )}
        <MoneyField
          label="Monto"
          value={amount}
          onChange={setAmount}
          hint={!isOutside(from) && balanceHint(from, amount)}
          autoFocus={!forDuty || !!note}
        />
        <DateField label="Fecha" value={date} onChange={setDate} />
        {remarks.map((remark, index) => (
          <small key={index} className="wide">
            {remark}
          </small>
        ))}
        <TextField
          className="wide"
          label="Nota"
          optional
          value={notes}
          onChange={setNotes}
          maxLength={160}
          placeholder="Ej. depósito del efectivo de la semana"
        />
      </div>
    </FormDialog>
  );
}

function balanceHint({ name, balance_minor: balance }: MoneyAccount, amount: number | null) {
  const text = `Saldo en ${name}: ${formatMoney(balance)}`;
  if (!amount || amount <= balance) return text;
  return (
    <span className="text-danger">
      {text}. Quedaría en <span className="nowrap">{formatMoney(balance - amount)}</span>.
    </span>
  );
}

interface DutyFieldProps {
  /** What is paid, as the program knows it by the transfer's note. */
  value: string;
  onChange(label: string): void;
  amount: number | null;
  setAmount(amount: number | null): void;
  autoFocus: boolean;
}

const OTHER = "Otra cosa";

function DutyField({ value, onChange, amount, setAmount, autoFocus }: DutyFieldProps) {
  const { data: pending = [] } = useLoad(() => call("pending_duties"), []);
  const owed = (label: string) => pending.find(duty => duty.label === label)?.amount_minor;
  const choose = (label: string) => {
    const now = owed(label);
    // A typed amount stays: it may have a fine in it.
    if (now !== undefined && (!amount || pending.some(duty => duty.amount_minor === amount))) setAmount(now || null);
    onChange(label);
  };
  const known = !value || value === OTHER || owed(value) !== undefined;
  const due = owed(value);
  return (
    <SelectField
      className="wide"
      label="¿Qué pagas?"
      autoFocus={autoFocus}
      value={value}
      onChange={choose}
      hint={
        due && amount && amount > due ? (
          <>
            Son {formatMoney(amount - due)} más de lo que debes. {/^(F29|Previred)/.test(value) && FINES}
          </>
        ) : due === 0 ? (
          "Escríbelo también en su liquidación, para descontarlo."
        ) : (
          "Si pagaste con multa, o solo una parte, cambia el monto."
        )
      }
      options={[
        { value: "", label: "Elegir…" },
        ...(known ? [] : [value]),
        ...pending.map(({ label, amount_minor }) => ({
          value: label,
          label: amount_minor ? `${label}: ${formatMoney(amount_minor)}` : label,
        })),
        OTHER,
      ]}
    />
  );
}
