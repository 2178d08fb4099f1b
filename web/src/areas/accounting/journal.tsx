import { BookOpen, Plus } from "lucide-react";
import { useMemo, useState } from "react";
import {
  choices,
  currentMonth,
  formatDate,
  formatMoney,
  isMonth,
  lastDayOf,
  plural,
  sumOf,
  todayIso,
} from "../../base";
import type { JournalEntry, JournalLine } from "../../base/api";
import { call } from "../../core/backend";
import { linkPath } from "../../core/paths";
import { Link, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  type Columns,
  classes,
  DataTable,
  EmptyState,
  Loaded,
  MonthBar,
  ReasonDialog,
  Segmented,
  useLoad,
  useToast,
} from "../../ui";
import { counts, reversible, sideTotal } from "./entries";
import { ManualEntry } from "./manual-entry";

const FILTERS = choices({ todos: "Todos", automaticos: "Automáticos", manuales: "Manuales" });
type Filter = (typeof FILTERS)[number]["value"];

const passes = (entry: JournalEntry, filter: Filter) =>
  filter === "todos" || (entry.origin === "manual") === (filter === "manuales");

export function Journal() {
  const { can } = useSession();
  const [query, setQuery] = useQuery();
  const [filter, setFilter] = useState<Filter>("todos");
  const [writing, setWriting] = useState(false);
  const [reversing, setReversing] = useState<JournalEntry | null>(null);
  const thisMonth = currentMonth();
  const month = isMonth(query.mes) ? query.mes : thisMonth;
  const lastDay = lastDayOf(month);
  const journal = useLoad(() => call("journal", { from: `${month}-01`, to: lastDay }), [month, lastDay]);
  const entries = useMemo(() => journal.data?.filter(entry => passes(entry, filter)) ?? [], [journal.data, filter]);
  const inForce = entries.filter(counts);
  const editable = can("contabilidad.editar");
  // A new entry is shown where it went, even in a month to come: a mistyped year must be seen to be reversed.
  const showDay = (date: string) => (date.startsWith(month) ? journal.reload() : setQuery({ mes: date.slice(0, 7) }));

  return (
    <>
      <div className="line">
        <MonthBar value={month} onChange={mes => setQuery({ mes })} max={month > thisMonth ? month : thisMonth} />
        <Segmented label="Origen" bare options={FILTERS} value={filter} onChange={setFilter} />
        {journal.data && (
          <span className="muted small">
            {plural(inForce.length, "asiento", "asientos")} ·{" "}
            {formatMoney(sumOf(inForce, entry => sideTotal(entry.lines, "debit_minor")))}
          </span>
        )}
        {editable && (
          <Button className="push" icon={Plus} onClick={() => setWriting(true)}>
            Nuevo asiento manual
          </Button>
        )}
      </div>
      <Loaded from={journal} label="Armando los asientos…">
        {() => <Entries key={month + filter} entries={entries} onReverse={editable ? setReversing : undefined} />}
      </Loaded>
      {writing && (
        <ManualEntry
          date={month === thisMonth ? todayIso() : lastDay}
          onSaved={showDay}
          onClose={() => setWriting(false)}
        />
      )}
      {reversing && <Reversal entry={reversing} onSaved={journal.reload} onClose={() => setReversing(null)} />}
    </>
  );
}

/** An entry's heading has no line. */
interface JournalRow {
  key: string;
  entry: JournalEntry;
  line?: JournalLine;
}

const rowsOf = (entry: JournalEntry): JournalRow[] => [
  { key: entry.key, entry },
  ...entry.lines.map((line, index) => ({ key: `${entry.key}/${index}`, entry, line })),
];

const struck = (entry: JournalEntry) => entry.status === "reversado" && "struck";

const amount = (entry: JournalEntry, minor: number | undefined) =>
  !!minor && <span className={classes(struck(entry))}>{formatMoney(minor)}</span>;

function Entries({ entries, onReverse }: { entries: JournalEntry[]; onReverse?(entry: JournalEntry): void }) {
  const rows = useMemo(() => entries.flatMap(rowsOf), [entries]);
  const columns: Columns<JournalRow> = [
    { key: "date", header: "Fecha", width: "7.5rem", render: ({ entry, line }) => !line && formatDate(entry.date) },
    {
      key: "account",
      header: "Cuenta",
      render: ({ entry, line }) => (line ? <Account entry={entry} line={line} /> : <Heading entry={entry} />),
    },
    {
      key: "debit",
      header: "Debe",
      width: "8.5rem",
      align: "right",
      render: ({ entry, line }) => amount(entry, line?.debit_minor),
    },
    {
      key: "credit",
      header: "Haber",
      width: "8.5rem",
      align: "right",
      render: ({ entry, line }) =>
        !line && onReverse && reversible(entry) ? (
          <Button variant="ghost" size="sm" onClick={() => onReverse(entry)}>
            Reversar
          </Button>
        ) : (
          amount(entry, line?.credit_minor)
        ),
    },
  ];
  return (
    <div className="journal">
      <DataTable
        label="Asientos"
        columns={columns}
        rows={rows}
        rowKey={row => row.key}
        maxHeight="max(20rem, calc(100vh - 380px))"
        empty={<EmptyState icon={BookOpen} title="Sin asientos en este mes" />}
      />
    </div>
  );
}

const Heading = ({ entry }: { entry: JournalEntry }) => (
  <span className="entry-heading">
    <strong className={classes("nowrap", struck(entry))}>
      {entry.link ? <Link to={linkPath(entry.link)}>{entry.reference}</Link> : entry.reference}
    </strong>
    <span className={classes(struck(entry))}>{entry.description}</span>
    {entry.origin === "manual" && <Badge tone="info">Manual</Badge>}
    {entry.origin === "apertura" && <Badge tone="accent">Apertura</Badge>}
    {entry.origin !== "manual" && entry.status === "contabilizado" && <Badge>Mes cerrado</Badge>}
    {entry.status === "reversado" && <Badge tone="warning">Reversado</Badge>}
  </span>
);

const Account = ({ entry, line }: { entry: JournalEntry; line: JournalLine }) => (
  <span className={classes(line.credit_minor > 0 && "credited", struck(entry))} title={line.memo ?? undefined}>
    <span className="mono muted">{line.account_code}</span> {line.account_name}
    {line.memo && <span className="muted"> · {line.memo}</span>}
  </span>
);

function Reversal({ entry, onSaved, onClose }: { entry: JournalEntry; onSaved(): void; onClose(): void }) {
  const toast = useToast();
  const save = async (reason: string) => {
    const reversal = await call("reverse_manual_entry", { uid: entry.key, reason });
    toast("success", `Reversa ${reversal.reference} registrada con fecha ${formatDate(reversal.date)}.`);
    onSaved();
    onClose();
  };
  return (
    <ReasonDialog title={`Reversar ${entry.reference}`} action="Reversar" onSave={save} onClose={onClose}>
      Se registra un asiento inverso con el mismo monto y la fecha {formatDate(entry.date)}, o la de hoy si ese mes está
      cerrado. El original queda marcado como reversado: nada se borra.
    </ReasonDialog>
  );
}
