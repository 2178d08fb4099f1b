import { useState } from "react";
import type { DispatchRow } from "../../app/api";
import { type Load, Loaded } from "../../app/hooks";
import { navigate } from "../../app/router";
import { useSession } from "../../app/session";
import { call } from "../../app/shell";
import {
  Button,
  DataTable,
  DateField,
  EmptyState,
  FormDialog,
  formatDate,
  formatQty,
  QtyField,
  StatTile,
  TwoLines,
  todayIso,
  useToast,
} from "../../ui";
import { DispatchStatusBadge } from "./badges";

interface DispatchDialogProps {
  row: DispatchRow;
  /** Takes everything that is still to dispatch. */
  onDone(pending: DispatchRow[]): void;
  onClose(): void;
}

export function DispatchDialog({ row, onDone, onClose }: DispatchDialogProps) {
  const [quantity, setQuantity] = useState<number | null>(
    row.reserved_milli > 0 ? Math.min(row.pending_milli, row.reserved_milli) : row.pending_milli,
  );
  const [date, setDate] = useState<string | null>(todayIso());
  const toast = useToast();

  async function dispatch() {
    if (!quantity) throw new Error("Escribe la cantidad a despachar.");
    const pending = await call("dispatch_items", { id: row.id, qtyMilli: quantity, date });
    toast("success", `Despachado ${formatQty(quantity)} ${row.unit} de ${row.product_name}.`);
    onDone(pending);
  }
  return (
    <FormDialog title={`Despachar ${row.sale_number}`} action="Despachar" onSave={dispatch} onClose={onClose}>
      <p>
        {row.product_name} para <strong>{row.customer ?? "cliente ocasional"}</strong>: faltan despachar{" "}
        {formatQty(row.pending_milli)} {row.unit} y hay {formatQty(row.reserved_milli)} apartados en bodega. Al
        despachar se descuenta del stock.
      </p>
      <div className="columns">
        <QtyField label="Cantidad a despachar" suffix={row.unit} value={quantity} onChange={setQuantity} autoFocus />
        <DateField label="Fecha" value={date} onChange={setDate} />
      </div>
    </FormDialog>
  );
}

/** Everything sold that waits to be handed over. `pending` is the screen's, which also counts it. */
export function PendingDispatches({ pending }: { pending: Load<DispatchRow[]> }) {
  const { can } = useSession();
  const [open, setOpen] = useState<DispatchRow | null>(null);
  return (
    <Loaded from={pending}>
      {rows => {
        const ready = rows.filter(row => row.missing_milli <= 0).length;
        const waiting = rows.length - ready;
        return (
          <>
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
            <p className="muted">
              Aquí llegan las ventas de productos que <strong>toman reservas</strong> (se elige en la ficha del
              producto). El stock que hay se aparta para el pedido más antiguo; se descuenta de la bodega cuando
              despachas.
            </p>
            <DataTable
              label="Por despachar"
              rows={rows}
              rowKey={row => row.id}
              onOpen={row => navigate(`/ventas/${row.sale_uid}`)}
              columns={[
                {
                  key: "sale",
                  header: "Venta",
                  width: "8rem",
                  render: row => (
                    <TwoLines main={<span className="mono">{row.sale_number}</span>} sub={formatDate(row.issue_date)} />
                  ),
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
                can("ventas.efectuar") && {
                  key: "dispatch",
                  header: "",
                  width: "7.5rem",
                  align: "right",
                  render: row => (
                    <Button
                      size="sm"
                      variant="secondary"
                      disabled={row.reserved_milli <= 0}
                      onClick={() => setOpen(row)}
                    >
                      Despachar
                    </Button>
                  ),
                },
              ]}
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
                }}
              />
            )}
          </>
        );
      }}
    </Loaded>
  );
}
