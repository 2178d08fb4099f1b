import { ChartColumn } from "lucide-react";
import { useMemo, useState } from "react";
import { formatDate, formatDatesIn, formatInt, formatMoneyShort, todayIso } from "../../base";
import type { ColumnKind, ReportChart, ReportResult } from "../../base/api";
import { useMayOpen } from "../../core/area";
import { call } from "../../core/backend";
import { linkPath } from "../../core/paths";
import { navigate, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  BackLink,
  BarChart,
  Button,
  Card,
  type Column,
  classes,
  DataTable,
  DateField,
  EmptyState,
  Notice,
  PageHeader,
  Segmented,
  SelectField,
  Shares,
  StatTile,
  useLoad,
} from "../../ui";
import { type Cell, IS_SUM, isNumeric, ONCE, reportCellDisplay } from "./cells";
import { ExportButtons } from "./export";
import { PERIODS, periodOf } from "./periods";

const [MOST_ROWS, MOST_BARS] = [2000, 40];

export function ReportPage({ id }: { id: string }) {
  const { can } = useSession();
  const [query, setQuery] = useQuery();
  const { from, to } = periodOf(query, todayIso());
  const group = query.grupo ?? "mes";
  const descriptor = useLoad(() => call("report_catalog"), []).data?.find(report => report.id === id);
  const read = (shown?: number) => call("report", { params: { id, from, to, group, shown } });
  const { data, error, loading } = useLoad(() => read(MOST_ROWS), [id, from, to, group]);
  const [report, setReport] = useState(data); // it stays when the next one fails
  if (data && data !== report) setReport(data);

  const about = report ?? descriptor;
  const groupings = descriptor?.groupings.map(([value = "", label = ""]) => ({ value, label })) ?? [];
  return (
    <div className="stack">
      <PageHeader
        above={<BackLink onClick={() => navigate("/analisis")}>Todos los reportes</BackLink>}
        title={about?.title ?? "Reporte"}
        subtitle={about?.description}
        actions={
          report &&
          can("reportes.exportar") && <ExportButtons report={report} readWhole={read} disabled={!data || loading} />
        }
      />
      <div className="toolbar report-controls">
        {about?.uses_period === false ? (
          <span className="muted">Situación al día de hoy ({formatDate(todayIso())}).</span>
        ) : (
          <PeriodControls />
        )}
        {groupings.length > 0 && (
          <Segmented
            label="Agrupar"
            options={groupings}
            value={group}
            onChange={grupo => setQuery({ grupo: grupo === "mes" ? null : grupo })}
          />
        )}
        {loading && (
          <span className="muted" role="status">
            Calculando…
          </span>
        )}
      </div>
      {error && <Notice tone="danger">{error}</Notice>}
      {report && <ReportBody report={report} />}
    </div>
  );
}

function PeriodControls() {
  const [query, setQuery] = useQuery();
  const { preset, from, to } = periodOf(query, todayIso());
  const choose = (periodo: string) =>
    setQuery(
      periodo === "custom"
        ? { periodo, desde: from, hasta: to }
        : { periodo: periodo === "mes" ? null : periodo, desde: null, hasta: null },
    );
  return (
    <>
      <SelectField label="Período" options={PERIODS} value={preset} onChange={choose} />
      {preset === "custom" ? (
        <>
          <DateField label="Desde" value={from} max={to} onFinish={desde => desde && setQuery({ desde })} />
          <DateField label="Hasta" value={to} min={from} onFinish={hasta => hasta && setQuery({ hasta })} />
        </>
      ) : (
        <span className="muted">
          {formatDate(from)} al {formatDate(to)}
        </span>
      )}
    </>
  );
}

function ReportBody({ report }: { report: ReportResult }) {
  const { kpis, chart, rows, notes } = report;
  return (
    <>
      {kpis.length > 0 && (
        <div className="tiles report-kpis">
          {kpis.map(({ label, value, kind, tone }) => (
            <StatTile key={label} label={label} value={reportCellDisplay(value, kind)} tone={tone ?? undefined} />
          ))}
        </div>
      )}
      {chart && rows.length > 1 && <ChartCard report={report} chart={chart} />}
      {rows.length > 0 ? (
        <ReportTable report={report} />
      ) : (
        <Card>
          <EmptyState
            icon={ChartColumn}
            {...(report.uses_period
              ? { title: "No hay datos en este período", text: "Prueba con un período más amplio." }
              : { title: "No hay saldos abiertos" })}
          />
        </Card>
      )}
      {notes.map(note => (
        <Notice key={note}>{formatDatesIn(note)}</Notice>
      ))}
    </>
  );
}

function ChartCard({ report: { title, columns, rows }, chart }: { report: ReportResult; chart: ReportChart }) {
  const [shown, setShown] = useState(true);
  const series = chart.series
    .slice(0, 2)
    .map(at => ({ ...columns[at]!, value: (row: Cell[]) => (typeof row[at] === "number" ? row[at] : 0) }));
  const [names, { kind }] = [columns[chart.label]!, series[0]!];
  const bars = rows.slice(0, MOST_BARS);
  const nameOf = (row: Cell[]) => reportCellDisplay(row[chart.label] ?? null, names.kind);
  const format = (value: number) => reportCellDisplay(Math.round(value), kind);
  const toggle = (text: string) => (
    <Button size="sm" variant="ghost" onClick={() => setShown(!shown)}>
      {text}
    </Button>
  );
  return (
    <Card title="Gráfico" actions={toggle(shown ? "Ocultar gráfico" : "Ver gráfico")} className="report-chart">
      {!shown ? (
        toggle(`Ver el gráfico de ${series.map(({ label }) => label.toLowerCase()).join(" y ")}`)
      ) : names.kind === "text" ? (
        <figure className="chart" aria-label={`Gráfico: ${title}`}>
          <figcaption>
            <span className="legend series-1">{series[0]!.label}</span>
          </figcaption>
          <Shares items={bars.map(row => ({ name: nameOf(row), amount: series[0]!.value(row) }))} format={format} />
        </figure>
      ) : (
        <BarChart
          title={`Gráfico: ${title}`}
          rows={bars}
          rowHeader={names.label}
          rowLabel={nameOf}
          series={series}
          format={format}
          axis={kind === "money" ? formatMoneyShort : format}
          height={240}
        />
      )}
      {shown && rows.length > MOST_BARS && (
        <p className="muted small">El gráfico muestra las primeras {MOST_BARS} filas.</p>
      )}
    </Card>
  );
}

interface LinkedRow {
  place: number;
  /** Its first columns say what those of the row above say. */
  goesOn: boolean;
  cells: Cell[];
  link?: string | null;
}

const LONG_TEXT = 16;

/** Figures with equal decimals are as long as they are large, so only the extreme ones are written. */
function longestText(rows: Cell[][], at: number, kind: ColumnKind) {
  let [least, most, longest] = [0, 0, 0];
  const write = (cell: Cell) => (longest = Math.max(longest, reportCellDisplay(cell, kind).length));
  for (const { [at]: cell = null } of rows)
    if (typeof cell !== "number" || kind === "qty") write(cell);
    else if (cell > most) most = cell;
    else if (cell < least) least = cell;
  write(least);
  write(most);
  return longest;
}

/** For each column its longest text, and whether that wraps. */
function measure({ columns, rows, totals }: ReportResult) {
  const all = [...rows, totals ?? []];
  return columns.map(({ label, kind }, at) => {
    const header = label.replace(/ (?=%)|(?<= por) /g, "\u00a0").replace("/", "/\u2060"); // "s/venta" stays whole
    const longest = Math.max(longestText(all, at, kind), ...header.split(" ").map(word => word.length));
    const wraps = kind === "text" && longest > LONG_TEXT;
    return { header, longest, wraps };
  });
}

function tableColumns({ id, columns, totals }: ReportResult, sizes: ReturnType<typeof measure>) {
  return columns.map(({ key, kind }, at): Column<LinkedRow> => {
    const { header, longest, wraps } = sizes[at]!;
    const draw = (cells: Cell[]) => (
      <span
        className={classes(
          at === 0 && "row-name",
          IS_SUM[id] && (IS_SUM[id](cells) ? "row-sum" : "row-part"),
          isNumeric(kind) && Number(cells[at]) < 0 && "text-danger",
        )}
      >
        {reportCellDisplay(cells[at] ?? null, kind)}
      </span>
    );
    return {
      key,
      header,
      align: isNumeric(kind) ? "right" : undefined,
      width: wraps ? `minmax(9em, ${Math.min(longest, 2 * LONG_TEXT)}fr)` : `minmax(min-content, ${longest / 2}fr)`,
      render: row => !(row.goesOn && at < ONCE[id]!) && draw(row.cells),
      total: totals ? totals[at] !== null && draw(totals) : undefined,
    };
  });
}

const sameStart = (cells: Cell[], above: Cell[] | undefined, columns = 0) =>
  !!above && columns > 0 && cells.slice(0, columns).every((cell, at) => cell === above[at]);

function ReportTable({ report }: { report: ReportResult }) {
  const { title, rows, rows_left_out } = report;
  const mayOpen = useMayOpen();
  const opens = (link: string | null | undefined) => !!link && mayOpen(link);
  const sizes = useMemo(() => measure(report), [report]);
  const rowAt = (place: number): LinkedRow => ({
    place,
    cells: rows[place]!,
    link: report.links[place],
    goesOn: sameStart(rows[place]!, rows[place - 1], ONCE[report.id]),
  });
  return (
    <div className="stack tight dense">
      <DataTable
        label={title}
        columns={tableColumns(report, sizes)}
        rows={{ length: rows.length, at: rowAt }}
        rowKey={row => row.place}
        maxHeight="max(20rem, 100vh - 190px)"
        onOpen={report.links.some(opens) ? ({ link }) => opens(link) && navigate(linkPath(link!)) : undefined}
      />
      {rows_left_out > 0 && (
        <p className="muted small">
          Se muestran {formatInt(rows.length)} de {formatInt(rows.length + rows_left_out)} filas. Exporta a Excel para
          verlas todas.
        </p>
      )}
    </div>
  );
}
