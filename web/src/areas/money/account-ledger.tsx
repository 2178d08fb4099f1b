import { Archive, ArrowLeftRight, Pencil } from "lucide-react";
import { formatDate, formatMoney, joined } from "../../base";
import type { LedgerEntry, MoneyAccount } from "../../base/api";
import { call } from "../../core/backend";
import { linkPath } from "../../core/paths";
import { Link, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import { Button, classes, Drawer, LimitNote, Loaded, Totals, useAction, useFirst, useLoad } from "../../ui";
import { ACCOUNT_KINDS, accountName } from "./accounts";
import { Flow } from "./amounts";

interface AccountLedgerProps {
  account: MoneyAccount;
  /** The only active one stays. */
  last: boolean;
  onChange(accounts: MoneyAccount[]): void;
  onClose(): void;
}

export function AccountLedger({ account, last, onChange, onClose }: AccountLedgerProps) {
  const { can } = useSession();
  const ledger = useLoad(() => call("account_ledger", { uid: account.uid }), [account.uid, account.balance_minor]);
  const balance = {
    label: "Saldo actual",
    value: formatMoney(account.balance_minor),
    strong: true,
    tone: account.balance_minor < 0 ? ("danger" as const) : undefined,
  };
  return (
    <Drawer
      reading={ledger.loading}
      title={accountName(account)}
      subtitle={joined(
        " · ",
        ACCOUNT_KINDS[account.kind].label,
        account.bank_name,
        `saldo ${formatMoney(account.balance_minor)}`,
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
            ]}
          />
        </div>
        <LimitNote rows={ledger.data ?? []} newest={500} />
        <Loaded from={ledger}>
          {entries =>
            entries.length === 0 ? <p className="muted">Sin movimientos todavía.</p> : <Entries entries={entries} />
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

function Entries({ entries }: { entries: LedgerEntry[] }) {
  const [shown, more] = useFirst(entries, 50);
  return (
    <div>
      {shown.map((entry, index) => (
        <Entry key={index} entry={entry} />
      ))}
      {more}
    </div>
  );
}

function Entry({ entry }: { entry: LedgerEntry }) {
  const { amount_minor: amount, document } = entry;
  const voided = entry.status === "anulado";
  return (
    <div className={classes("list-row", "ledger-entry", voided && "voided")}>
      <span className="two-lines grow">
        <span>{entry.link ? <Link to={linkPath(entry.link)}>{entry.detail}</Link> : entry.detail}</span>
        <small className="muted">
          {formatDate(entry.date)} · {KIND_LABELS[entry.kind]}
          {document !== "Traspaso" && ` ${document}`}
          {voided && " · anulado"}
        </small>
      </span>
      <Flow amount={amount} />
    </div>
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
