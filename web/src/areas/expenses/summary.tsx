import { Receipt } from "lucide-react";
import { formatMoney, formatMonth, formatMonthShort, formatPpm, groupBy, joined, sumOf } from "../../base";
import type { CategorySpend, ExpenseInsights, MonthResult } from "../../base/api";
import { Link, navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { BarChart, Button, Card, EmptyState, Notice, Shares, StatTile } from "../../ui";
import { NEEDS_SALES, SpendingMeter, withoutMaterials } from "./parts";

const QUICK = [
  ["Combustible", "Bencina"],
  ["Transporte", "Transporte"],
  ["Alimentación y comidas", "Comida"],
  ["Viajes y pasajes", "Viajes"],
  ["Alojamiento", "Alojamiento"],
  ["Arriendo", "Arriendo"],
  ["Estudios y capacitación", "Estudios"],
  ["Publicidad y marketing", "Publicidad"],
  ["Peajes y estacionamientos", "Peajes"],
  ["Útiles de oficina", "Oficina"],
];

const toTab = (tab: string) => () => navigate(`/gastos?tab=${tab}`, true);

export function Summary({ insights }: { insights: ExpenseInsights }) {
  const { can } = useSession();
  const { categories, partial, months_used } = insights;
  const period = partial ? "este mes" : months_used === 1 ? "último mes completo" : `promedio de ${months_used} meses`;
  return (
    <>
      {can("dinero.registrar") && <QuickEntry categories={categories} />}
      <Tiles insights={insights} period={period} />
      <OverBudget categories={categories} />
      <MonthByMonth {...insights} />
      <div className="columns">
        <ByGroup categories={categories} period={period} />
        <ThisMonth categories={categories} />
      </div>
      {insights.notes.map(note => (
        <Notice key={note}>{note}</Notice>
      ))}
    </>
  );
}

interface OfCategories {
  categories: CategorySpend[];
}

const QuickEntry = ({ categories }: OfCategories) => (
  <div className="line">
    <span className="muted">Anotar rápido:</span>
    {QUICK.map(([name, label]) => {
      const id = categories.find(category => category.name === name)?.id;
      const open = () => navigate(`/gastos?tab=registro&nuevo=1&cat=${id}`);
      return (
        id !== undefined && (
          <Button key={name} size="sm" variant="secondary" onClick={open}>
            {label}
          </Button>
        )
      );
    })}
  </div>
);

function Tiles({ insights, period }: { insights: ExpenseInsights; period: string }) {
  const {
    break_even_minor: needed,
    coverage_ppm: coverage,
    avg_profit_minor: profit,
    avg_payroll_minor: wages,
    avg_sales_minor: sales,
    sales_visible: seen,
  } = insights;
  const noSales = sales > 0 ? "Simúlala" : "Sin ventas aún: simúlala";
  const covered = coverage !== null && `Vendes ${formatMoney(sales)} · cubres ${formatPpm(coverage, 0)}`;
  return (
    <div className="tiles">
      <StatTile
        label="Gastado este mes"
        value={formatMoney(sumOf(insights.categories, category => category.this_month_minor))}
        hint="Lo registrado, con IVA"
        onClick={toTab("registro")}
      />
      <StatTile
        label="Gastos al mes"
        value={formatMoney(insights.avg_expenses_minor)}
        hint={joined(
          " · ",
          `${period}, sin IVA`,
          `fijos ${formatMoney(insights.avg_fixed_minor)}`,
          wages > 0 && `sueldos ${formatMoney(wages)}`,
        )}
      />
      <StatTile
        label="Venta necesaria al mes"
        value={needed === null ? "—" : formatMoney(needed)}
        tone={coverage === null ? undefined : coverage >= 1_000_000 ? "success" : "warning"}
        hint={seen ? covered || `${noSales} en «¿Cuánto necesito vender?»` : NEEDS_SALES}
        onClick={toTab("equilibrio")}
      />
      {seen ? (
        <StatTile
          label={profit < 0 ? "Pierdes al mes" : "Te queda al mes"}
          value={formatMoney(Math.abs(profit))}
          tone={profit < 0 ? "danger" : "success"}
          hint={joined(" · ", `Ventas − costo − gastos (${period})`, withoutMaterials(insights))}
        />
      ) : (
        <StatTile label="Te queda al mes" value="—" hint={NEEDS_SALES} />
      )}
    </div>
  );
}

const spentText = ({ this_month_minor, budget_minor }: CategorySpend) =>
  formatMoney(this_month_minor) + (budget_minor ? ` de ${formatMoney(budget_minor)}` : "");

function OverBudget({ categories }: OfCategories) {
  const over = categories.filter(each => each.budget_minor && each.this_month_minor > each.budget_minor);
  if (over.length === 0) return null;
  return (
    <Notice
      tone="warning"
      title={`Te pasaste del presupuesto en ${over.length === 1 ? over[0]!.name : `${over.length} categorías`}`}
    >
      {over.map(each => `${each.name}: ${spentText(each)}`).join(" · ")}
    </Notice>
  );
}

function MonthByMonth({ months, current, partial, sales_visible }: ExpenseInsights) {
  const rows = partial ? months : [...months, current];
  const sales = { label: "Ventas netas", value: (month: MonthResult) => month.sales_net_minor };
  return (
    <Card
      title="Mes a mes"
      subtitle={
        sales_visible
          ? "Ventas netas comparadas con todo lo que sale: costo de lo vendido, gastos y sueldos (sin IVA)."
          : "Gastos y sueldos, sin IVA."
      }
    >
      {rows.some(month => month.sales_net_minor || month.profit_minor) ? (
        <BarChart
          title="Ventas y gastos por mes"
          rows={rows}
          rowHeader="Mes"
          rowLabel={({ month }) => formatMonthShort(month)}
          rowTitle={({ month }) => formatMonth(month)}
          series={[
            ...(sales_visible ? [sales] : []),
            {
              label: sales_visible ? "Costo + gastos + sueldos" : "Gastos + sueldos",
              value: month => month.sales_net_minor - month.profit_minor,
            },
          ]}
        />
      ) : (
        <p className="muted">Aún no hay meses con movimiento.</p>
      )}
    </Card>
  );
}

function ByGroup({ categories, period }: OfCategories & { period: string }) {
  const groups = [...groupBy(categories, category => category.group_name)]
    .map(([name, members]) => ({ name, amount: sumOf(members, member => member.avg_month_minor) }))
    .filter(group => group.amount > 0)
    .sort((a, b) => b.amount - a.amount);
  return (
    <Card title="¿En qué se va el dinero?" subtitle={`Por grupo, ${period}, sin IVA`}>
      {groups.length === 0 && <p className="muted">Registra tus gastos para ver en qué se va el dinero.</p>}
      <Shares items={groups} />
    </Card>
  );
}

function ThisMonth({ categories }: OfCategories) {
  const shown = categories.filter(category => category.this_month_minor > 0 || category.budget_minor);
  return (
    <Card
      title="Este mes por categoría"
      subtitle="Lo gastado con IVA y, si definiste uno, el presupuesto."
      actions={
        <Button size="sm" variant="secondary" onClick={toTab("categorias")}>
          Presupuestos
        </Button>
      }
    >
      {shown.length === 0 && (
        <EmptyState icon={Receipt} title="Sin gastos este mes" text="Usa «Anotar rápido» o «Registrar gasto»." />
      )}
      {shown.map(category => (
        <div key={category.id} className="metered">
          <Link to={`/gastos?tab=registro&categoria=${category.id}`}>{category.name}</Link>
          <span>{spentText(category)}</span>
          {category.budget_minor ? (
            <SpendingMeter label={category.name} value={category.this_month_minor} max={category.budget_minor} />
          ) : (
            <small className="muted">Promedio {formatMoney(category.avg_month_minor)} al mes, sin IVA</small>
          )}
        </div>
      ))}
    </Card>
  );
}
