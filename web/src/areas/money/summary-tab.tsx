import { ArrowDownLeft, ArrowUpRight, CalendarClock, Wallet } from "lucide-react";
import { addDays, daysBetween, formatDate, formatDayMonth, formatDayOfMonth, formatMoney, plural } from "../../base";
import type { AgingBuckets, MoneyOverview, ProjectionWeek } from "../../base/api";
import { call } from "../../core/backend";
import { usePrefs } from "../../core/prefs";
import { navigate } from "../../core/router";
import { BarChart, Button, Card, type Column, Loaded, Meter, Notice, StatTile, TwoLines, useLoad } from "../../ui";
import { accountName, ownAccounts } from "./accounts";
import { Balance, Flow, LEFT_OUT } from "./amounts";

const toTab = (tab: string) => () => navigate(`/dinero?tab=${tab}`, true);
const redBelowZero = (amount: number) => (amount < 0 ? "danger" : undefined);

export default function SummaryTab() {
  const overview = useLoad(() => call("money_overview"), []);
  return (
    <Loaded from={overview} label="Calculando tu caja…">
      {data => (
        <>
          <Tiles {...data} />
          <Shortfall {...data} />
          <div className="with-side">
            <Projection weeks={data.projection} />
            <AccountBalances {...data} />
          </div>
          <div className="columns">
            <Aging title="Te deben, por antigüedad" buckets={data.receivable_aging} total={data.receivable_minor} />
            <Aging title="Debes, por antigüedad" buckets={data.payable_aging} total={data.payable_minor} />
          </div>
        </>
      )}
    </Loaded>
  );
}

function Tiles(overview: MoneyOverview) {
  const { term } = usePrefs();
  const owed = (tab: "por_cobrar" | "por_pagar", total: number, overdue: number) => ({
    label: term(tab),
    value: formatMoney(total),
    tone: overdue > 0 ? ("warning" as const) : undefined,
    hint: overdue > 0 ? `${formatMoney(overdue)} ${term("vencido").toLowerCase()}` : "Todo al día",
    onClick: toTab(tab),
  });
  return (
    <div className="tiles">
      <StatTile
        icon={Wallet}
        label={term("disponible")}
        value={formatMoney(overview.cash_minor)}
        tone={redBelowZero(overview.cash_minor)}
        hint={plural(ownAccounts(overview.accounts).length, "cuenta", "cuentas")}
        onClick={toTab("cuentas")}
      />
      <StatTile
        icon={ArrowDownLeft}
        {...owed("por_cobrar", overview.receivable_minor, overview.receivable_overdue_minor)}
      />
      <StatTile icon={ArrowUpRight} {...owed("por_pagar", overview.payable_minor, overview.payable_overdue_minor)} />
      <StatTile
        icon={CalendarClock}
        label="En 30 días tendrías"
        value={formatMoney(overview.in30_minor)}
        tone={redBelowZero(overview.in30_minor)}
        hint={
          <>
            Hasta el {formatDayOfMonth(addDays(overview.today, 29))}:{" "}
            <span className="nowrap">+{formatMoney(overview.next30_in_minor)} entra</span> ·{" "}
            <span className="nowrap">−{formatMoney(overview.next30_out_minor)} sale</span>. {LEFT_OUT}
          </>
        }
        onClick={toTab("calendario")}
      />
    </div>
  );
}

function Shortfall({ today, projection, shortfall_week }: MoneyOverview) {
  const first = projection.find(week => week.closing_minor < 0);
  const lowest = projection.find(week => week.start === shortfall_week);
  if (!first || !lowest) return null;
  return (
    <Notice
      tone={daysBetween(today, first.start) <= 28 ? "warning" : "info"}
      title={`Desde la semana del ${formatDate(first.start)} la caja quedaría en negativo`}
      actions={
        <>
          <Button size="sm" variant="secondary" onClick={toTab("por_cobrar")}>
            Ver cobros pendientes
          </Button>
          <Button size="sm" variant="secondary" onClick={toTab("calendario")}>
            Ver calendario
          </Button>
        </>
      }
    >
      Lo más bajo sería {formatMoney(lowest.closing_minor)} la semana del {formatDate(lowest.start)}. Es con lo que ya
      sabes (cobros, pagos y recurrentes), sin contar ventas nuevas: si vendes al contado cada semana, la caja real
      estará mejor (puedes anotar esas ventas como ingreso recurrente).
    </Notice>
  );
}

const span = (week: ProjectionWeek) => `${formatDayMonth(week.start)} – ${formatDayMonth(week.end)}`;
const flow = (amount: number) => (amount ? <Flow amount={amount} /> : "—");

const FIGURES: (Column<ProjectionWeek> & { tip: string })[] = [
  { key: "opening", header: "Saldo inicial", tip: "Inicia con", render: week => formatMoney(week.opening_minor) },
  { key: "in", header: "Entra", tip: "Entra", render: week => flow(week.inflow_minor) },
  { key: "out", header: "Sale", tip: "Sale", render: week => flow(-week.outflow_minor) },
  {
    key: "closing",
    header: "Saldo final",
    tip: "Termina con",
    render: week => <Balance amount={week.closing_minor} />,
  },
];

const Projection = ({ weeks }: { weeks: ProjectionWeek[] }) => (
  <Card
    title="Proyección de caja · 13 semanas"
    subtitle={
      `Parte de tu saldo de hoy y suma lo que ya sabes hasta el ${formatDayOfMonth(weeks.at(-1)!.end)}: ` +
      "cobros y pagos por vencer (los atrasados cuentan esta semana) y movimientos recurrentes. " +
      `No supone ventas nuevas. ${LEFT_OUT}`
    }
  >
    <BarChart
      title="Proyección del saldo de caja para las próximas 13 semanas"
      rows={weeks}
      rowHeader="Semana"
      rowLabel={week => formatDayMonth(week.start)}
      rowTitle={week => `Semana ${span(week)}`}
      spoken={week => `Semana del ${formatDate(week.start)}: saldo ${formatMoney(week.closing_minor)}`}
      tableTitle="Proyección de caja por semana"
      series={[{ label: "Saldo al cierre de la semana", value: week => week.closing_minor }]}
      negative="Saldo negativo"
      height={240}
      tip={week =>
        FIGURES.map(({ tip, render }) => (
          <div key={tip}>
            {tip}
            <span className="push">{render(week)}</span>
          </div>
        ))
      }
      columns={[
        { key: "week", header: "Semana", render: span },
        ...FIGURES.map(figure => ({ ...figure, align: "right" as const })),
      ]}
    />
  </Card>
);

function AccountBalances({ accounts }: MoneyOverview) {
  const own = ownAccounts(accounts);
  return (
    <Card title="Tus cuentas">
      <div className="stack">
        {own.map(each => (
          <TwoLines
            key={each.uid}
            main={
              <strong>
                <Balance amount={each.balance_minor} />
              </strong>
            }
            sub={accountName(each)}
          />
        ))}
        <Button size="sm" variant="secondary" onClick={toTab("cuentas")}>
          {own.length > 0 ? "Ver movimientos" : "Crear una cuenta"}
        </Button>
      </div>
    </Card>
  );
}

const AGES = [
  { key: "current_minor", label: "Al día", tone: undefined },
  { key: "d1_30_minor", label: "1–30 días atrasado", tone: "warning" },
  { key: "d31_60_minor", label: "31–60 días", tone: "warning" },
  { key: "d61_90_minor", label: "61–90 días", tone: "danger" },
  { key: "d90_plus_minor", label: "Más de 90 días", tone: "danger" },
] as const;

const Aging = ({ title, buckets, total }: { title: string; buckets: AgingBuckets; total: number }) => (
  <Card title={title}>
    {total === 0 ? (
      <p className="muted">Nada pendiente.</p>
    ) : (
      AGES.map(({ key, label, tone }) => (
        <div key={key} className="metered">
          <span>{label}</span>
          <span>{formatMoney(buckets[key])}</span>
          <Meter label={label} value={buckets[key]} max={total} tone={tone} />
        </div>
      ))
    )}
  </Card>
);
