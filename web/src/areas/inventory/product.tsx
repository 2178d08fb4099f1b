import { Plus, ShoppingCart } from "lucide-react";
import { useState } from "react";
import { formatDate, formatDays, formatMoney, formatQty, joined } from "../../base";
import type { KardexEntry, ProductInventory, StockRow } from "../../base/api";
import { call } from "../../core/backend";
import { recordPath } from "../../core/paths";
import { Link, navigate } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Button,
  Card,
  type Columns,
  Loaded,
  limitText,
  Notice,
  RecordPage,
  SelectField,
  StatTile,
  Table,
  Totals,
  TwoLines,
  useFirst,
  useLoad,
} from "../../ui";
import { pesosOf } from "../catalog/pricing";
import { Moved } from "./labels";
import "./inventory.css";
import { movementLabel, StockStatusBadge, setAside } from "./labels";
import { ReorderSettings } from "./reorder";

export default function ProductStockPage({ uid }: { uid: string }) {
  const { can } = useSession();
  const [warehouse, setWarehouse] = useState("");
  const inventory = useLoad(
    () => call("product_inventory", { uid, warehouseUid: warehouse || null }),
    [uid, warehouse],
  );
  // It answers every warehouse's kardex.
  const saved = (answer: ProductInventory) => (warehouse ? inventory.reload() : inventory.set(answer));

  return (
    <Loaded from={inventory}>
      {({ product, analysis, by_warehouse, kardex, settings }) => (
        <RecordPage
          back={{ label: "Inventario", to: "/inventario" }}
          title={product.name}
          badges={analysis && <StockStatusBadge status={analysis.status} />}
          subtitle={joined(
            " · ",
            product.sku,
            `stock total ${formatQty(product.on_hand_milli)} ${product.unit}`,
            can("costos.ver") && `costo promedio ${formatMoney(pesosOf(product.cost_e4))}`,
          )}
          actions={
            product.kind === "producto" &&
            can("inventario.ajustar") && (
              <Button icon={Plus} onClick={() => navigate(`/inventario/ingreso?producto=${product.uid}`)}>
                Agregar stock
              </Button>
            )
          }
          side={
            <>
              <Card title="Stock por bodega">
                <Totals
                  items={by_warehouse.map(({ warehouse_name, on_hand_milli, reserved_milli }) => ({
                    label: (
                      <>
                        {warehouse_name} <small>{setAside({ on_hand_milli, reserved_milli })}</small>
                      </>
                    ),
                    value: `${formatQty(on_hand_milli)} ${product.unit}`,
                    tone: on_hand_milli < 0 ? ("danger" as const) : undefined,
                  }))}
                />
              </Card>
              {analysis && <ReorderSettings product={product} settings={settings} onSaved={saved} />}
            </>
          }
        >
          {analysis && <Analysis row={analysis} />}
          <Card
            flush
            className="kardex"
            title="Kárdex"
            subtitle={limitText(kardex, 300) || "Todos los movimientos del producto, del más reciente al más antiguo."}
            actions={
              by_warehouse.length > 1 && (
                <SelectField
                  aria-label="Bodega"
                  value={warehouse}
                  onChange={setWarehouse}
                  options={[
                    { value: "", label: "Todas las bodegas" },
                    ...by_warehouse.map(place => ({ value: place.warehouse_uid, label: place.warehouse_name })),
                  ]}
                />
              )
            }
          >
            <Kardex entries={kardex} warehouses={by_warehouse.length > 1 && !warehouse} />
          </Card>
        </RecordPage>
      )}
    </Loaded>
  );
}

const ADVICE = {
  comprar: "",
  no_comprar: "No necesitas comprar todavía",
  exceso: "Tienes más stock del necesario",
  sin_datos: "Aún no hay datos suficientes",
};

/** The program writes numbers with a decimal point: 1.500 u is one and a half. */
const inWords = (explanation: string) =>
  explanation.replace(/-?\d+(\.\d+)?/g, number => formatQty(Math.round(Number(number) * 1000)));

function Analysis({ row }: { row: StockRow }) {
  const { can } = useSession();
  const { advice, unit } = row;
  const buy = advice.kind === "comprar";
  return (
    <Card title="Análisis">
      <div className="stack">
        <div className="tiles product-tiles">
          <StatTile
            label="Vende por día"
            value={row.velocity_milli === null ? "—" : `${formatQty(row.velocity_milli)} ${unit}`}
            hint={
              `${formatQty(row.sold_milli)} en ${formatDays(row.days_with_stock)} con stock` +
              (row.velocity_milli === null ? ": se calcula desde 14" : "")
            }
          />
          <StatTile label="Alcanza para" value={row.coverage_days === null ? "—" : formatDays(row.coverage_days)} />
          <StatTile
            label="Por llegar"
            value={row.in_purchase_milli ? `${formatQty(row.in_purchase_milli)} ${unit}` : "—"}
            hint={
              row.next_arrival && (
                <>
                  Próxima llegada <span className="nowrap">{formatDate(row.next_arrival)}</span>
                </>
              )
            }
          />
          <StatTile label="Último movimiento" value={formatDate(row.last_movement)} />
        </div>
        <Notice
          icon={ShoppingCart}
          title={buy ? `Sugerencia: comprar ${formatQty(advice.quantity_milli ?? 0)} ${unit}` : ADVICE[advice.kind]}
          actions={
            buy &&
            can("compras.crear") && (
              <Button size="sm" onClick={() => navigate("/compras/oc/nueva")}>
                Crear orden de compra
              </Button>
            )
          }
        >
          {inWords(advice.explanation)}
          {(buy || advice.kind === "no_comprar") &&
            row.lead_time_days === null &&
            " Cuenta con que llega en 7 días: si tarda más (desde China suelen ser 60), " +
              "escribe el plazo del proveedor en Reposición."}
        </Notice>
      </div>
    </Card>
  );
}

function Kardex({ entries, warehouses }: { entries: KardexEntry[]; warehouses: boolean }) {
  const { can } = useSession();
  const [shown, more] = useFirst(entries, 50);
  return (
    <>
      <Table
        columns={kardexColumns(warehouses, can("costos.ver"))}
        rows={shown}
        rowKey={entry => entry.id}
        rowTitle={entry => entry.reason ?? undefined}
        empty="Sin movimientos."
      />
      {more}
    </>
  );
}

function DocumentLink({ entry }: { entry: KardexEntry }) {
  const page = recordPath(entry.source_type, entry.source_uid);
  return page ? <Link to={page}>{entry.document}</Link> : entry.document;
}

const kardexColumns = (warehouses: boolean, costs: boolean): Columns<KardexEntry> => [
  {
    key: "date",
    header: "Fecha",
    width: "6.5rem",
    render: entry => <span className="nowrap">{formatDate(entry.date)}</span>,
  },
  {
    key: "kind",
    header: "Movimiento",
    render: entry => (
      <TwoLines
        main={movementLabel(entry)}
        sub={(entry.kind === "ajuste" || entry.source_type === "ING") && entry.reason}
      />
    ),
  },
  {
    key: "document",
    header: "Documento",
    render: entry => (
      <TwoLines
        main={
          <span className="nowrap">
            <DocumentLink entry={entry} />
          </span>
        }
        sub={warehouses && entry.warehouse_name}
      />
    ),
  },
  { key: "qty", header: "Cantidad", align: "right", render: entry => <Moved qty_milli={entry.qty_milli} /> },
  costs && { key: "cost", header: "Costo", align: "right", render: entry => formatMoney(pesosOf(entry.unit_cost_e4)) },
  { key: "balance", header: "Saldo", align: "right", render: entry => formatQty(entry.balance_milli) },
  costs && {
    key: "average",
    header: "Promedio",
    align: "right",
    render: entry => formatMoney(pesosOf(entry.avg_cost_after_e4)),
  },
];
