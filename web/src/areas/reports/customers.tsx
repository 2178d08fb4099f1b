import { formatDate, formatInt, formatMoney, formatRut, plural } from "../../base";
import type { CustomerInsight, CustomerInsights, CustomerState } from "../../base/api";
import { call } from "../../core/backend";
import { navigate, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import { Badge, Button, type Columns, classes, DetailList, Drawer, StatTile, type Tone, TwoLines } from "../../ui";
import { percentText } from "./cells";
import { AbcBadge, daysAgo, InsightList, moneyOrDash, type Order, type Situation, Why } from "./parts";

const STATES: Record<CustomerState, { tone: Tone; label: string }> = {
  activo: { tone: "success", label: "Activo" },
  nuevo: { tone: "accent", label: "Nuevo" },
  en_riesgo: { tone: "warning", label: "En riesgo" },
  perdido: { tone: "danger", label: "Perdido" },
  ocasional: { tone: "info", label: "Ocasional" },
  sin_compras: { tone: "neutral", label: "Sin compras" },
};

const StateBadge = ({ state }: { state: CustomerState }) => (
  <Badge tone={STATES[state].tone}>{STATES[state].label}</Badge>
);

const SITUATIONS: Situation<CustomerInsights>[] = [
  ...(["activo", "nuevo", "en_riesgo", "perdido", "ocasional"] as const).map(value => ({ ...STATES[value], value })),
  { value: "con_deuda", label: "Con deuda" },
  { ...STATES.sin_compras, value: "sin_compras" },
];

const ORDERS: Order[] = [
  { value: "", label: "Ordenar: compran más" },
  { value: "margen", label: "Ordenar: dejan más margen", costs: true },
  { value: "compras", label: "Ordenar: compran más seguido" },
  { value: "reciente", label: "Ordenar: compra más reciente" },
  { value: "deuda", label: "Ordenar: deben más" },
];

const rutOf = ({ rut }: CustomerInsight) => rut && formatRut(rut);

const columns = (costs: boolean): Columns<CustomerInsight> => [
  {
    key: "name",
    header: "Cliente",
    width: "minmax(10rem, 1fr)",
    render: row => <TwoLines main={<span title={row.name}>{row.name}</span>} sub={rutOf(row)} />,
  },
  { key: "abc", header: "ABC", width: "2.6rem", render: row => <AbcBadge abc={row.abc} /> },
  { key: "state", header: "Estado", width: "6.6rem", render: row => <StateBadge state={row.state} /> },
  {
    key: "net",
    header: "Compró (12 m)",
    width: "minmax(min-content, 6.8rem)",
    align: "right",
    render: row => moneyOrDash(row.net_12m_minor),
  },
  costs && {
    key: "margin",
    header: "Margen (12 m)",
    width: "minmax(min-content, 6.8rem)",
    align: "right",
    render: row => moneyOrDash(row.margin_12m_minor),
  },
  {
    key: "count",
    header: "Compras",
    width: "minmax(min-content, 4.4rem)",
    align: "right",
    render: row => (row.purchases_12m ? formatInt(row.purchases_12m) : "—"),
  },
  {
    key: "every",
    header: "Compra cada",
    width: "minmax(min-content, 4.4rem)",
    align: "right",
    render: row => (row.avg_interval_days === null ? "—" : `${formatInt(row.avg_interval_days)} d`),
  },
  {
    key: "last",
    header: "Última compra",
    width: "minmax(min-content, 6.2rem)",
    align: "right",
    render: row => (
      <span className={classes(row.state === "en_riesgo" && "text-warning", row.state === "perdido" && "text-danger")}>
        {row.days_since === null ? "—" : daysAgo(row.days_since)}
      </span>
    ),
  },
  {
    key: "owes",
    header: "Te debe",
    width: "minmax(min-content, 6.8rem)",
    align: "right",
    render: row =>
      row.overdue_minor > 0 ? (
        <strong className="text-danger">{formatMoney(row.pending_minor)}</strong>
      ) : (
        moneyOrDash(row.pending_minor)
      ),
  },
];

export const CustomerInsightsTab = () => (
  <div className="stack dense">
    <InsightList
      label="Análisis de clientes"
      read={(filter, stretch) => call("customer_insights", { filter, stretch })}
      situations={SITUATIONS}
      orders={ORDERS}
      placeholder="Nombre o RUT"
      note="Clientes ocasionales (sin ficha) no aparecen aquí."
      above={insights => insights && <Tiles insights={insights} />}
      columns={columns}
      empty="Ningún cliente en esta situación"
      drawer={(customer, costs, close) => <CustomerDrawer customer={customer} costs={costs} onClose={close} />}
    />
  </div>
);

function Tiles({ insights: { situations, total_net_12m_minor, top_share_ppm } }: { insights: CustomerInsights }) {
  const [, setQuery] = useQuery();
  const count = (situation: string) => situations[situation]!;
  return (
    <div className="tiles">
      <StatTile
        label="Clientes activos"
        value={formatInt(count("activo") + count("nuevo"))}
        hint={`${plural(count("nuevo"), "nuevo", "nuevos")} en los últimos 30 días`}
        onClick={() => setQuery({ filtro: "activo" })}
      />
      <StatTile
        label="En riesgo"
        value={formatInt(count("en_riesgo"))}
        tone={count("en_riesgo") > 0 ? "warning" : undefined}
        hint="Pasó más del doble de su tiempo habitual"
        onClick={() => setQuery({ filtro: "en_riesgo" })}
      />
      <StatTile
        label="Venta a clientes (12 m)"
        value={formatMoney(total_net_12m_minor)}
        hint="Neto, clientes con ficha"
      />
      <StatTile
        label="Peso de los clientes A"
        value={percentText(top_share_ppm)}
        hint={`${plural(count("clase_a"), "cliente hace", "clientes hacen")} esa parte de la venta`}
        onClick={() => setQuery({ filtro: null })}
      />
    </div>
  );
}

function CustomerDrawer({ customer, costs, onClose }: { customer: CustomerInsight; costs: boolean; onClose(): void }) {
  const { can } = useSession();
  const { uid, state, pending_minor: pending, overdue_minor: overdue } = customer;
  const purchases = plural(customer.purchases_12m, "compra", "compras");
  const footer = (
    <>
      {can("clientes.ver") && (
        <Button variant="secondary" onClick={() => navigate(`/clientes/${uid}`)}>
          Abrir ficha
        </Button>
      )}
      {can("ventas.crear") && <Button onClick={() => navigate(`/ventas/nueva?cliente=${uid}`)}>Nueva venta</Button>}
    </>
  );
  return (
    <Drawer title={customer.name} subtitle={rutOf(customer)} footer={footer} onClose={onClose}>
      <div className="stack">
        <div className="line">
          <StateBadge state={state} />
          <AbcBadge abc={customer.abc} prefix="Clase " />
          {overdue > 0 && <Badge tone="danger">Pago atrasado</Badge>}
        </div>
        <Why
          advice={
            state === "en_riesgo" &&
            "Un contacto a tiempo (un llamado, una oferta) suele recuperar a un cliente frecuente."
          }
        >
          {customer.explanation}
        </Why>
        <DetailList
          items={[
            { label: "Compras totales", value: formatInt(customer.purchases) },
            { label: "Primera compra", value: formatDate(customer.first_purchase) },
            { label: "Última compra", value: formatDate(customer.last_purchase) },
            { label: "Compró en 12 meses", value: `${formatMoney(customer.net_12m_minor)} en ${purchases}` },
            costs && { label: "Margen en 12 meses", value: formatMoney(customer.margin_12m_minor) },
            { label: "Ticket promedio", value: formatMoney(customer.avg_ticket_minor) },
            {
              label: "Te debe",
              value: pending ? formatMoney(pending) + (overdue ? ` (${formatMoney(overdue)} vencido)` : "") : "Nada",
            },
          ]}
        />
      </div>
    </Drawer>
  );
}
