import { useState } from "react";
import { formatMoney, todayIso } from "../../base";
import type { MoneyAccount } from "../../base/api";
import { call } from "../../core/backend";
import { useQuery } from "../../core/router";
import { Button, DateField, FormDialog, Modal, MoneyField, SelectField, TextField, useToast } from "../../ui";
import {
  automaticAccount,
  isOutside,
  OWNERS_MONEY,
  outsidePlace,
  ownAccounts,
  transferAccounts,
  transferOption,
} from "./accounts";
import { openingHint } from "./payment-fields";

interface TransferDialogProps {
  /** Those that are not archived. */
  accounts: MoneyAccount[];
  /** The name of an account outside the business, if the money shall go there. */
  outside: string;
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

function Transfer({ accounts, outside, onSaved, onClose }: TransferDialogProps) {
  const toast = useToast();
  const all = transferAccounts(accounts);
  const leaves = all.find(account => isOutside(account) && outsidePlace(account) === outsidePlace({ name: outside }));
  const [from, setFrom] = useState(automaticAccount(accounts, leaves ? "Transferencia" : "Efectivo")!);
  const others = all.filter(account => account.uid !== from.uid);
  const [chosen, setTo] = useState(leaves ?? ownAccounts(others).find(account => account.kind === "banco"));
  const to = others.find(account => account.uid === chosen?.uid) ?? others[0]!;
  const [amount, setAmount] = useState<number | null>(null);
  const [date, setDate] = useState<string | null>(todayIso());
  const [notes, setNotes] = useState("");
  const byUid = (uid: string) => all.find(account => account.uid === uid)!;

  const save = async () => {
    onSaved(
      await call("transfer_money", {
        input: { from_uid: from.uid, to_uid: to.uid, date: date!, amount_minor: amount!, notes: notes.trim() || null },
      }),
    );
    toast("success", `Traspaso de ${formatMoney(amount!)} registrado.`);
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
        Mueve dinero entre tus cuentas: no es venta ni gasto, solo cambia dónde está. {OWNERS_MONEY}
      </p>
      <div className="columns">
        <SelectField
          label="Desde"
          value={from.uid}
          onChange={uid => setFrom(byUid(uid))}
          hint={openingHint(from, date)}
          options={all.map(account =>
            transferOption(account, `${account.name} (${formatMoney(account.balance_minor)})`),
          )}
        />
        <SelectField
          label="Hacia"
          value={to.uid}
          onChange={uid => setTo(byUid(uid))}
          hint={openingHint(to, date, true)}
          options={others.map(account => transferOption(account))}
        />
        <MoneyField
          label="Monto"
          value={amount}
          onChange={setAmount}
          hint={`Saldo en ${from.name}: ${formatMoney(from.balance_minor)}`}
          autoFocus
        />
        <DateField label="Fecha" value={date} onChange={setDate} />
        <TextField
          className="wide"
          label="Nota"
          optional
          value={notes}
          onChange={setNotes}
          maxLength={200}
          placeholder="Ej. depósito del efectivo de la semana"
        />
      </div>
    </FormDialog>
  );
}
