import { useState } from "react";
import { formatDate, formatInt, formatMoney, formatMonthShort, formatQty, joined, plural } from "../../base";
import type { ProductInsight, ProductInsights, Quadrant, TrendMonth } from "../../base/api";
import { call } from "../../core/backend";
import { navigate, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Badge,
  BarChart,
  Button,
  Card,
  type Columns,
  classes,
  DetailList,
  Drawer,
  Segmented,
  StatTile,
  type Tone,
  TwoLines,
  useLoad,
} from "../../ui";
import { changeText, percentText } from "./cells";
import { AbcBadge, daysAgo, InsightList, moneyOrDash, type Order, type Situation, Why } from "./parts";

const QUADRANTS: Record<Quadrant, { tone: Tone; label: string; explanation: string }> = {
  estrella: {
    tone: "success",
    label: "Estrella",
    explanation: "Vende mucho y deja buen margen: cuida su stock y su precio.",
  },
  volumen: {
    tone: "info",
    label: "Mueve volumen",
    explanation: "Vende mucho pero deja poco margen: revisa costo o precio.",
  },
  oportunidad: {
    tone: "accent",
    label: "Oportunidad",
    explanation: "Deja buen margen pero vende poco: vale la pena impulsarlo.",
  },
  revisar: { tone: "warning", label: "Revisar", explanation: "Vende poco y deja poco margen: evalúa si mantenerlo." },
  sin_ventas: { tone: "neutral", label: "Sin ventas", explanation: "No se vendió en el período." },
  sin_datos: { tone: "neutral", label: "—", explanation: "Se necesita ver costos para clasificarlo." },
};

const QuadrantBadge = ({ quadrant }: { quadrant: Quadrant }) => (
  <Badge tone={QUADRANTS[quadrant].tone}>{QUADRANTS[quadrant].label}</Badge>
);

const WINDOWS = [
  { value: "30", label: "30 días" },
  { value: "90", label: "90 días" },
  { value: "180", label: "180 días" },
  { value: "365", label: "12 meses" },
];

const SITUATIONS: Situation<ProductInsights>[] = [
  ...(["estrella", "volumen", "oportunidad", "revisar"] as const).map(value => ({
    ...QUADRANTS[value],
    value,
    costs: true,
  })),
  { value: "creciendo", label: "Creciendo" },
  { value: "cayendo", label: "Cayendo" },
  { value: "margen_bajo", label: ({ low_margin_pct }) => `Margen bajo (< ${low_margin_pct} %)`, costs: true },
  { value: "detenidos", label: "Detenidos" },
  { ...QUADRANTS.sin_ventas, value: "sin_ventas" },
];

const ORDERS: Order[] = [
  { value: "", label: "Ordenar: más vendidos ($)" },
  { value: "margen", label: "Ordenar: más margen ($)", costs: true },
  { value: "margen_pct", label: "Ordenar: más margen (%)", costs: true },
  { value: "detenido", label: "Ordenar: más capital detenido", costs: true },
  { value: "crecimiento", label: "Ordenar: más crecimiento" },
];

const units = (milli: number, { unit }: ProductInsight) => `${formatQty(milli)} ${unit}`;

const columns = (costs: boolean): Columns<ProductInsight> => [
  {
    key: "name",
    header: "Producto",
    width: "minmax(10rem, 1fr)",
    render: row => <TwoLines main={<span title={row.name}>{row.name}</span>} sub={row.sku} />,
  },
  { key: "abc", header: "ABC", width: "2.6rem", render: row => <AbcBadge abc={row.abc} /> },
  {
    key: "quadrant",
    header: "Clasificación",
    width: "8.25rem",
    render: row => <QuadrantBadge quadrant={row.quadrant} />,
  },
  {
    key: "sold",
    header: "Vendido",
    width: "minmax(min-content, 5.8rem)",
    align: "right",
    render: row => (row.qty_milli ? units(row.qty_milli, row) : "—"),
  },
  {
    key: "net",
    header: "Venta neta",
    width: "minmax(min-content, 6.8rem)",
    align: "right",
    render: row => moneyOrDash(row.net_minor),
  },
  costs && {
    key: "margin",
    header: "Margen",
    width: "minmax(min-content, 6.6rem)",
    align: "right",
    render: row => (
      <span className={classes(row.margin_minor < 0 && "text-danger")}>
        {row.sales_count ? formatMoney(row.margin_minor) : "—"}
      </span>
    ),
  },
  costs && {
    key: "share",
    header: "Margen %",
    width: "minmax(min-content, 4.9rem)",
    align: "right",
    render: row => (
      <span className={classes(row.margin_minor < 0 ? "text-danger" : row.low_margin && "text-warning")}>
        {percentText(row.margin_ppm)}
      </span>
    ),
  },
  {
    key: "growth",
    header: "Variación",
    width: "minmax(min-content, 5.8rem)",
    align: "right",
    render: row =>
      row.growth_ppm === null ? (
        "—"
      ) : (
        <span className={classes(row.growing && "text-success", row.falling && "text-danger")}>
          {changeText(row.growth_ppm)}
        </span>
      ),
  },
  {
    key: "last",
    header: "Última venta",
    width: "minmax(min-content, 6.6rem)",
    align: "right",
    render: row => (
      <span className={classes(row.idle && "text-warning")}>
        {row.days_since_sale === null ? "Nunca" : daysAgo(row.days_since_sale)}
      </span>
    ),
  },
];

const comparison = ({ from, to, window_days }: ProductInsights) =>
  `Del ${formatDate(from)} al ${formatDate(to)}, comparado con los ${window_days} días anteriores.`;

export function ProductInsightsTab() {
  const [query] = useQuery();
  // The alert of low margins leads here, and it speaks of thirty days.
  const [days, setDays] = useState(query.filtro === "margen_bajo" ? "30" : "90");
  return (
    <div className="stack dense">
      <InsightList
        label="Análisis de productos"
        read={(filter, stretch) => call("product_insights", { windowDays: Number(days), filter, stretch })}
        period={days}
        situations={SITUATIONS}
        orders={ORDERS}
        placeholder="Nombre, código o categoría"
        above={insights => (
          <>
            <div className="line">
              <Segmented bare label="Período" options={WINDOWS} value={days} onChange={setDays} />
              <span className="muted small">{insights && comparison(insights)}</span>
            </div>
            {insights && <Tiles insights={insights} />}
          </>
        )}
        columns={columns}
        empty="Ningún producto en esta situación"
        drawer={(product, costs, close) => <ProductDrawer product={product} costs={costs} onClose={close} />}
      />
    </div>
  );
}

function Tiles({ insights }: { insights: ProductInsights }) {
  const [, setQuery] = useQuery();
  const {
    situations,
    costs_visible: costs,
    total_net_minor: net,
    total_margin_minor: margin,
    idle_value_minor: idle,
  } = insights;
  const products = (situation: string) => plural(situations[situation]!, "producto", "productos");
  return (
    <div className="tiles">
      <StatTile
        label="Venta neta del período"
        value={formatMoney(net)}
        hint={`${products("vendidos")} con ventas`}
        onClick={() => setQuery({ filtro: null })}
      />
      {costs && (
        <StatTile
          label="Margen del período"
          value={formatMoney(margin)}
          hint={net > 0 && `${percentText((margin * 1_000_000) / net)} sobre la venta`}
        />
      )}
      <StatTile
        label="Productos A"
        value={formatInt(situations.clase_a!)}
        hint={`Hacen el 80 % de ${costs ? "tu margen" : "tus ventas"}`}
      />
      {costs && (
        <StatTile
          label="Capital detenido"
          value={formatMoney(idle)}
          tone={idle > 0 ? "warning" : undefined}
          hint={`${products("detenidos")} sin vender hace ${insights.idle_days}+ días`}
          onClick={() => setQuery({ filtro: "detenidos" })}
        />
      )}
    </div>
  );
}

function ProductDrawer({ product, costs, onClose }: { product: ProductInsight; costs: boolean; onClose(): void }) {
  const { uid, is_service, sales_count, stock_value_minor: invested } = product;
  const { can } = useSession();
  return (
    <Drawer
      title={product.name}
      subtitle={joined(" · ", product.sku, product.category)}
      onClose={onClose}
      footer={
        !is_service &&
        can("inventario.ver") && (
          <Button variant="secondary" onClick={() => navigate(`/inventario/producto/${uid}`)}>
            Abrir ficha de inventario
          </Button>
        )
      }
    >
      <div className="stack">
        <div className="line">
          {product.quadrant !== "sin_datos" && <QuadrantBadge quadrant={product.quadrant} />}
          <AbcBadge abc={product.abc} prefix="Clase " />
          {product.growing && <Badge tone="success">Creciendo</Badge>}
          {product.falling && <Badge tone="danger">Cayendo</Badge>}
          {product.low_margin && <Badge tone="warning">Margen bajo</Badge>}
          {product.idle && <Badge tone="warning">Detenido</Badge>}
        </div>
        <Why advice={QUADRANTS[product.quadrant].explanation}>{product.explanation}</Why>
        <DetailList
          items={[
            {
              label: "Vendido",
              value: sales_count
                ? `${units(product.qty_milli, product)} en ${plural(sales_count, "venta", "ventas")}`
                : "—",
            },
            { label: "Venta neta", value: formatMoney(product.net_minor) },
            costs && {
              label: "Margen",
              value: `${formatMoney(product.margin_minor)} (${percentText(product.margin_ppm)})`,
            },
            { label: "Período anterior", value: formatMoney(product.prev_net_minor) },
            { label: "Última venta", value: product.last_sale ? formatDate(product.last_sale) : "Nunca" },
            !is_service && {
              label: "Stock",
              value: units(product.on_hand_milli, product) + (invested ? ` · ${formatMoney(invested)} invertido` : ""),
            },
          ]}
        />
        <TrendCard product={product} costs={costs} />
      </div>
    </Drawer>
  );
}

const METRICS = {
  Venta: (month: TrendMonth) => month.net_minor,
  Unidades: (month: TrendMonth) => month.qty_milli,
  Margen: (month: TrendMonth) => month.net_minor - month.cost_minor,
};

function TrendCard({ product, costs }: { product: ProductInsight; costs: boolean }) {
  const [metric, setMetric] = useState<keyof typeof METRICS>("Venta");
  const months = useLoad(() => call("product_trend", { uid: product.uid }), [product.uid]).data ?? [];
  const options = (["Venta", "Unidades", "Margen"] as const)
    .slice(0, costs ? 3 : 2)
    .map(value => ({ value, label: value }));
  return (
    <Card
      title="Últimos 12 meses"
      actions={<Segmented bare label="Métrica" options={options} value={metric} onChange={setMetric} />}
    >
      <BarChart
        title={`Evolución de ${product.name}`}
        rows={months}
        rowHeader="Mes"
        rowLabel={({ month }) => formatMonthShort(month)}
        series={[{ label: metric, value: METRICS[metric] }]}
        height={180}
        markLast
        {...(metric === "Unidades" && { format: (milli: number) => units(milli, product), axis: formatQty })}
      />
    </Card>
  );
}
