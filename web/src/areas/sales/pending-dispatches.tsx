import { useState } from "react";
import { formatDate, formatQty } from "../../base";
import type { DispatchRow } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import { type Columns, DataTable, EmptyState, Loaded, StatTile, TwoLines, useLoad } from "../../ui";
import { DispatchStatusBadge } from "./badges";
import { DispatchButton, DispatchDialog } from "./dispatch";

const columnsFor = (dispatch?: (row: DispatchRow) => void): Columns<DispatchRow> => [
  {
    key: "sale",
    header: "Venta",
    width: "8rem",
    render: row => <TwoLines main={<span className="mono">{row.sale_number}</span>} sub={formatDate(row.issue_date)} />,
  },
  {
    key: "customer",
    header: "Cliente",
    width: "minmax(8rem, 1fr)",
    render: row => row.customer ?? "Cliente ocasional",
  },
  {
    key: "product",
    header: "Producto",
    width: "minmax(8rem, 1fr)",
    render: row => <TwoLines main={row.product_name} sub={row.sku} />,
  },
  {
    key: "pending",
    header: "Por despachar",
    width: "8.5rem",
    align: "right",
    render: row => (
      <TwoLines
        main={`${formatQty(row.pending_milli)} ${row.unit}`}
        sub={`de ${formatQty(row.ordered_milli)} vendidos`}
      />
    ),
  },
  { key: "status", header: "Estado", width: "12.5rem", render: row => <DispatchStatusBadge row={row} /> },
  dispatch && {
    key: "dispatch",
    header: "",
    width: "7.5rem",
    align: "right",
    render: row => <DispatchButton row={row} onClick={() => dispatch(row)} />,
  },
];

/** Everything sold that waits to be handed over. */
export default function PendingDispatches({ changed }: { changed(): void }) {
  const pending = useLoad(() => call("pending_dispatches"), []);
  const { can } = useSession();
  const [open, setOpen] = useState<DispatchRow | null>(null);
  return (
    <Loaded from={pending}>
      {rows => (
        <>
          <Tiles rows={rows} />
          <p className="muted">
            Aquí llegan las ventas de productos que <strong>toman reservas</strong> (se elige en la ficha del producto).
            El stock que hay se aparta para el pedido más antiguo; se descuenta de la bodega cuando se registra el
            despacho.
          </p>
          <DataTable
            label="Por despachar"
            rows={rows}
            rowKey={row => row.id}
            onOpen={row => navigate(`/ventas/${row.sale_uid}`)}
            columns={columnsFor(can("ventas.efectuar") ? setOpen : undefined)}
            empty={
              <EmptyState
                title="Nada por despachar"
                text="Cuando vendas un producto que toma reservas, aparecerá aquí hasta que lo entregues."
              />
            }
          />
          {open && (
            <DispatchDialog
              row={open}
              onClose={() => setOpen(null)}
              onDone={rest => {
                setOpen(null);
                pending.set(rest);
                changed();
              }}
            />
          )}
        </>
      )}
    </Loaded>
  );
}

function Tiles({ rows }: { rows: DispatchRow[] }) {
  const ready = rows.filter(row => row.missing_milli <= 0).length;
  const waiting = rows.length - ready;
  return (
    <div className="tiles">
      <StatTile label="Pedidos por despachar" value={rows.length} />
      <StatTile
        label="Listos para despachar"
        value={ready}
        tone={ready > 0 ? "success" : undefined}
        hint="Hay stock para entregarlos completos"
      />
      <StatTile
        label="Esperando stock"
        value={waiting}
        tone={waiting > 0 ? "warning" : undefined}
        hint="Falta todo o parte"
      />
    </div>
  );
}
