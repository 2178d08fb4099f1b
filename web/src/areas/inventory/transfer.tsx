import { useMemo, useState } from "react";
import { formatQty, plural, todayIso } from "../../base";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { Card, DateField, EditorPage, type LineColumn, Notice, SelectField, TextField, useToast } from "../../ui";
import { type StockLine, StockLines, stockIn, useStockLines, useWarehouses, warehouseOptions } from "./stock-lines";

/** How much of what is moved was sold already and waits for its dispatch. */
function promisedIn(line: StockLine, warehouse: string) {
  const { on_hand_milli = 0, reserved_milli = 0 } = stockIn(line, warehouse) ?? {};
  const moved = line.qty_milli ?? 0;
  return reserved_milli && Math.min(moved, moved + reserved_milli - on_hand_milli);
}

const columnsFrom = (warehouse: string): LineColumn<StockLine>[] => [
  {
    kind: "qty",
    field: "qty_milli",
    header: "Cantidad a mover",
    label: "Cantidad",
    width: "9rem",
    optional: true,
    finishes: true,
    hint: line => {
      const promised = promisedIn(line, warehouse);
      return promised > 0 && <span className="text-warning">{formatQty(promised)} ya vendidos, por despachar</span>;
    },
  },
];

export default function StockTransferPage() {
  const toast = useToast();
  const { loaded, warehouses, first } = useWarehouses();
  const [source, setSource] = useState("");
  const [target, setTarget] = useState("");
  const from = source || first;
  const others = warehouses.filter(warehouse => warehouse.uid !== from);
  const to = others.find(warehouse => warehouse.uid === target)?.uid ?? others[0]?.uid ?? "";
  const [date, setDate] = useState<string | null>(todayIso());
  const [notes, setNotes] = useState("");
  const goods = useStockLines({ qty_milli: 1000 });
  const { lines } = goods;
  const columns = useMemo(() => columnsFrom(from), [from]);

  const save = async () => {
    const { number, moved_lines } = await call("transfer_stock", {
      input: {
        from_uid: from,
        to_uid: to,
        date: date ?? "",
        notes: notes.trim() || null,
        lines: lines.map(line => ({ product_uid: line.product.uid, qty_milli: line.qty_milli ?? 0 })),
      },
    });
    toast("success", `${number} registrado: ${plural(moved_lines, "producto actualizado", "productos actualizados")}.`);
    navigate("/inventario?tab=movimientos", true);
  };

  return (
    <EditorPage
      back={{ label: "Inventario", to: "/inventario" }}
      title="Transferir entre bodegas"
      subtitle="Mueve stock de una bodega a otra al costo promedio de origen."
      action="Transferir"
      disabled={!lines.length || !to}
      onSave={save}
    >
      {loaded && warehouses.length < 2 && (
        <Notice title="Necesitas al menos dos bodegas">Créalas en Inventario → Bodegas.</Notice>
      )}
      <Card>
        <div className="columns">
          <SelectField label="Desde" value={from} onChange={setSource} options={warehouseOptions(warehouses)} />
          <SelectField label="Hacia" value={to} onChange={setTarget} options={warehouseOptions(others)} />
          <DateField label="Fecha" value={date} onChange={setDate} />
          <TextField
            className="wide"
            label="Notas"
            optional
            maxLength={500}
            placeholder="Ej. reposición de la sala de ventas"
            value={notes}
            onChange={setNotes}
          />
        </div>
      </Card>
      <Card flush title="Productos">
        <StockLines label="Productos" of={goods} warehouse={from} columns={columns} autoFocus />
      </Card>
    </EditorPage>
  );
}
