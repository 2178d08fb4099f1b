import { AlertTriangle, Boxes, CircleOff, Clock, TrendingUp, Wallet } from "lucide-react";
import { formatInt, formatMoney, formatQty, plural } from "../../base";
import type { InventoryOverview, StockCounts, StockRow, StockStatus } from "../../base/api";
import { call } from "../../core/backend";
import { navigate, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Button,
  type Columns,
  classes,
  EmptyState,
  Loaded,
  SearchList,
  StatTile,
  TwoLines,
  useLongList,
} from "../../ui";
import "./inventory.css";
import { StockStatusBadge, setAside } from "./labels";

const COLUMNS: Columns<StockRow> = [
  {
    key: "name",
    header: "Producto",
    width: "minmax(11rem, 1fr)",
    render: row => <TwoLines main={row.name} sub={row.sku} />,
  },
  {
    key: "stock",
    header: "Stock",
    width: "6.5rem",
    align: "right",
    render: row => (
      <TwoLines
        main={
          <span className={classes(row.on_hand_milli <= 0 && "text-danger")}>
            {formatQty(row.on_hand_milli)} {row.unit}
          </span>
        }
        sub={setAside(row)}
      />
    ),
  },
  {
    key: "coming",
    header: "Por llegar",
    width: "6.5rem",
    align: "right",
    render: row => (row.in_purchase_milli ? formatQty(row.in_purchase_milli) : "—"),
  },
  {
    key: "speed",
    header: "Vende/día",
    width: "7rem",
    align: "right",
    render: row =>
      row.velocity_milli === null ? (
        <small className="muted">desde 14 días con stock</small>
      ) : (
        formatQty(row.velocity_milli)
      ),
  },
  {
    key: "lasts",
    header: "Alcanza",
    width: "5.5rem",
    align: "right",
    render: row => (row.coverage_days === null ? "—" : `${formatInt(row.coverage_days)} d`),
  },
  { key: "status", header: "Estado", width: "9.5rem", render: row => <StockStatusBadge status={row.status} /> },
  {
    key: "advice",
    header: "Sugerencia",
    width: "8.5rem",
    render: row =>
      row.advice.quantity_milli ? (
        <TwoLines
          main={`Comprar ${formatQty(row.advice.quantity_milli)}`}
          sub={row.lead_time_days === null && "si llega en 7 días"}
        />
      ) : (
        "—"
      ),
  },
];

export default function StockPositions() {
  const [query, setQuery] = useQuery();
  const status = query.filtro as StockStatus | undefined;
  const search = useLongList(
    (query, stretch) => call("inventory_overview", { filter: { query, status }, stretch }),
    [status],
  );
  const show = (filtro: StockStatus | null) => setQuery({ filtro });

  return (
    <Loaded from={{ ...search, data: search.answer }} label="Analizando el inventario…">
      {overview => (
        <>
          <Tiles overview={overview} status={status} show={show} />
          <SearchList
            search={search}
            searchLabel="Buscar producto"
            placeholder="Nombre o código"
            filters={
              <>
                {status && (
                  <Button variant="secondary" onClick={() => show(null)}>
                    Ver todos ({formatInt(overview.products.all)})
                  </Button>
                )}
                <span className="muted small grow">
                  Velocidad calculada con los últimos {overview.window_days} días, contando solo los días con stock.
                </span>
              </>
            }
            label="Existencias"
            columns={COLUMNS}
            rowKey={row => row.uid}
            onOpen={row => navigate(`/inventario/producto/${row.uid}`)}
            empty={
              <EmptyState
                icon={Boxes}
                title={
                  overview.products.all ? "Ningún producto en esta situación" : "Aún no tienes productos con stock"
                }
              />
            }
          />
        </>
      )}
    </Loaded>
  );
}

interface TilesProps {
  overview: InventoryOverview;
  status?: StockStatus;
  show(status: StockStatus | null): void;
}

function Tiles({ overview, status, show }: TilesProps) {
  const { can } = useSession();
  const { products, window_days, total_value_minor: cost, total_sale_value_minor: sale } = overview;
  const tile = (
    wanted: StockStatus & keyof StockCounts,
    label: string,
    tone: "danger" | "warning" | undefined,
    icon: typeof Boxes,
    hint?: string,
  ) => {
    const count = products[wanted];
    return (
      <StatTile
        label={label}
        value={count}
        tone={count ? tone : undefined}
        icon={icon}
        hint={hint}
        active={status === wanted}
        onClick={() => show(wanted)}
      />
    );
  };
  return (
    <div className="tiles stock-tiles">
      {can("costos.ver") && (
        <StatTile
          label="Total invertido"
          value={formatMoney(cost)}
          icon={Wallet}
          onClick={() => show(null)}
          hint={`Stock × costo · ${plural(products.with_stock, "producto", "productos")} con stock`}
        />
      )}
      <StatTile
        label="Valor total neto"
        value={formatMoney(sale)}
        tone="success"
        icon={TrendingUp}
        onClick={() => show(null)}
        hint={
          cost > 0
            ? `A precio de venta sin IVA · ganarías ${formatMoney(sale - cost)}`
            : "Stock × precio de venta, sin IVA"
        }
      />
      {tile("sin_stock", "Sin stock", "danger", CircleOff)}
      {tile("riesgo_quiebre", "Riesgo de quiebre", "warning", AlertTriangle, "Se acaba antes de reponer")}
      {tile("bajo_minimo", "Bajo el mínimo", "warning", Boxes)}
      {tile("sin_movimiento", "Sin movimiento", "warning", Clock, `${window_days} días sin vender`)}
    </div>
  );
}
