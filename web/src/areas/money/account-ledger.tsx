import { Archive, ArrowLeftRight, Pencil } from "lucide-react";
import { useState } from "react";
import { formatDate, formatMoney, joined } from "../../base";
import type { LedgerEntry, MoneyAccount } from "../../base/api";
import { call } from "../../core/backend";
import { linkPath } from "../../core/paths";
import { Link, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Button,
  classes,
  Drawer,
  FormDialog,
  LimitNote,
  Loaded,
  Totals,
  useAction,
  useFirst,
  useLoad,
  useToast,
} from "../../ui";
import { closedNote } from "../business/reason-to-void";
import { ACCOUNT_KINDS, accountName, balanceText, isOutside, isOverdrawn } from "./accounts";
import { Flow, paymentDay } from "./amounts";

interface AccountLedgerProps {
  account: MoneyAccount;
  /** The only active one stays. */
  last: boolean;
  onChange(accounts: MoneyAccount[]): void;
  onClose(): void;
}

export function AccountLedger({ account, last, onChange, onClose }: AccountLedgerProps) {
  const { can } = useSession();
  const ledger = useLoad(
    () => call("account_ledger", { uid: account.uid }),
    [account.uid, account.balance_minor, account.later_minor],
  );
  const balance = {
    label: "Saldo actual",
    value: balanceText(account),
    strong: true,
    tone: isOverdrawn(account) ? ("danger" as const) : undefined,
  };
  return (
    <Drawer
      reading={ledger.loading}
      title={accountName(account)}
      subtitle={joined(
        " · ",
        isOutside(account) ? "Fuera del negocio" : ACCOUNT_KINDS[account.kind].label,
        account.bank_name,
        isOutside(account) ? balanceText(account) : `saldo ${formatMoney(account.balance_minor)}`,
      )}
      footer={
        can("dinero.registrar") &&
        !account.archived && <Actions account={account} last={last} onChange={onChange} onClose={onClose} />
      }
      onClose={onClose}
    >
      <div className="stack">
        <div className="box">
          <Totals
            items={[
              {
                label: `Saldo inicial${account.opening_date ? ` (${formatDate(account.opening_date)})` : ""}`,
                value: formatMoney(account.opening_minor),
              },
              balance,
              account.later_minor !== 0 && {
                label: "Con fecha posterior a hoy: cuenta desde ese día",
                value: <Flow amount={account.later_minor} />,
              },
            ]}
          />
        </div>
        <LimitNote rows={ledger.data ?? []} newest={500} />
        <Loaded from={ledger}>
          {entries =>
            entries.length === 0 ? (
              <p className="muted">Sin movimientos todavía.</p>
            ) : (
              <Entries entries={entries} onChange={onChange} />
            )
          }
        </Loaded>
      </div>
    </Drawer>
  );
}

const KIND_LABELS: Record<LedgerEntry["kind"], string> = {
  cobro: "Cobro",
  pago: "Pago",
  traspaso_entrada: "Traspaso",
  traspaso_salida: "Traspaso",
};

type Changing = Pick<AccountLedgerProps, "onChange">;

function Entries({ entries, onChange }: Changing & { entries: LedgerEntry[] }) {
  const { can } = useSession();
  const [shown, more] = useFirst(entries, 50);
  return (
    <div>
      {can("dinero.registrar") && entries.some(entry => entry.link) && (
        <p className="small muted">Un cobro o un pago se anula en su documento: ábrelo desde aquí.</p>
      )}
      {shown.map((entry, index) => (
        <Entry key={entry.transfer_uid ?? index} entry={entry} onChange={onChange} />
      ))}
      {more}
    </div>
  );
}

function Entry({ entry, onChange }: Changing & { entry: LedgerEntry }) {
  const { can } = useSession();
  const { amount_minor: amount, document, transfer_uid } = entry;
  const voided = entry.status === "anulado";
  return (
    <div className={classes("list-row", "ledger-entry", voided && "voided")}>
      <span className="two-lines grow">
        <span>{entry.link ? <Link to={linkPath(entry.link)}>{entry.detail}</Link> : entry.detail}</span>
        <small className="muted">
          {voided ? formatDate(entry.date) : paymentDay(entry.date)} · {KIND_LABELS[entry.kind]}
          {document === "Traspaso" ? voided && " · deshecho" : joined(" · ", ` ${document}`, voided && "anulado")}
        </small>
      </span>
      {transfer_uid && can("dinero.registrar") && (
        <UndoTransfer uid={transfer_uid} date={entry.date} amount={Math.abs(amount)} onChange={onChange} />
      )}
      <Flow amount={amount} />
    </div>
  );
}

function UndoTransfer({ uid, date, amount, onChange }: Changing & { uid: string; date: string; amount: number }) {
  const toast = useToast();
  const [open, setOpen] = useState(false);
  const undo = async () => {
    const closed = await closedNote([date]);
    onChange(await call("undo_transfer", { uid }));
    toast("success", joined(" ", "Traspaso deshecho.", closed));
    setOpen(false);
  };
  return (
    <>
      <Button size="sm" variant="ghost" onClick={() => setOpen(true)}>
        Deshacer
      </Button>
      {open && (
        <FormDialog
          size="sm"
          danger
          title="Deshacer el traspaso"
          action="Deshacer"
          onSave={undo}
          onClose={() => setOpen(false)}
        >
          {formatMoney(amount)} vuelven a la cuenta de donde salieron, con la misma fecha. Si solo estaba mal anotado,
          regístralo después como fue.
        </FormDialog>
      )}
    </>
  );
}

function Actions({ account, last, onChange, onClose }: AccountLedgerProps) {
  const [, setQuery] = useQuery();
  const archive = useAction(
    async () => {
      onChange(await call("archive_money_account", { uid: account.uid }));
      onClose();
    },
    { done: `${account.name} archivada.`, errorAsToast: true },
  );
  return (
    <>
      <Button
        variant="ghost"
        icon={Archive}
        disabled={last || archive.busy}
        onClick={archive.run}
        title={last ? "Es tu única cuenta activa: crea otra antes de archivarla" : undefined}
      >
        Archivar
      </Button>
      <Button variant="secondary" icon={Pencil} onClick={() => setQuery({ editar: "1" })}>
        Editar
      </Button>
      <Button autoFocus icon={ArrowLeftRight} onClick={() => setQuery({ cuenta: null, traspaso: "1" })}>
        Traspasar
      </Button>
    </>
  );
}
