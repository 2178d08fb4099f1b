import { AlertTriangle, Boxes, CircleOff, Clock, TrendingUp, Wallet } from "lucide-react";
import { useMemo } from "react";
import { counted, formatInt, formatMoney, formatQty } from "../../base";
import type { InventoryOverview, StockRow, StockStatus } from "../../base/api";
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
  useFilter,
  useLoad,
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
  const overview = useLoad(() => call("inventory_overview"), []);
  return (
    <Loaded from={overview} label="Analizando el inventario…">
      {data => <Positions overview={data} />}
    </Loaded>
  );
}

function Positions({ overview }: { overview: InventoryOverview }) {
  const [query, setQuery] = useQuery();
  const { rows, window_days } = overview;
  const status = query.filtro as StockStatus | undefined;
  const found = useMemo(() => rows.filter(row => !status || row.status === status), [rows, status]);
  const search = useFilter(found, row => `${row.name} ${row.sku}`);
  const show = (filtro: StockStatus | null) => setQuery({ filtro });

  return (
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
                Ver todos ({formatInt(rows.length)})
              </Button>
            )}
            <span className="muted small grow">
              Velocidad calculada con los últimos {window_days} días, contando solo los días con stock.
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
            title={rows.length ? "Ningún producto en esta situación" : "Aún no tienes productos con stock"}
          />
        }
      />
    </>
  );
}

interface TilesProps {
  overview: InventoryOverview;
  status?: StockStatus;
  show(status: StockStatus | null): void;
}

function Tiles({ overview, status, show }: TilesProps) {
  const { can } = useSession();
  const { rows, window_days, total_value_minor: cost, total_sale_value_minor: sale } = overview;
  const stocked = rows.filter(row => row.on_hand_milli > 0).length;
  const tile = (
    wanted: StockStatus,
    label: string,
    tone: "danger" | "warning" | undefined,
    icon: typeof Boxes,
    hint?: string,
  ) => {
    const count = rows.filter(row => row.status === wanted).length;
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
          hint={`Stock × costo · ${counted(stocked, "producto", "productos")} con stock`}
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
