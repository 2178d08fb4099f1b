import { useState } from "react";
import { counted, todayIso } from "../../base";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import { Card, DateField, EditorPage, type LineColumn, Notice, SelectField, TextField, useToast } from "../../ui";
import { type StockLine, StockLines, useStockLines, useWarehouses, warehouseOptions } from "./stock-lines";

const COLUMNS: LineColumn<StockLine>[] = [
  {
    kind: "qty",
    field: "qty_milli",
    header: "Cantidad a mover",
    label: "Cantidad",
    width: "9rem",
    optional: true,
    finishes: true,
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
  const goods = useStockLines(
    { qty_milli: 1000 },
    "Elige un producto de la lista: los ajustes solo aplican a productos con stock.",
  );
  const { lines } = goods;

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
    toast(
      "success",
      `${number} registrado: ${counted(moved_lines, "producto actualizado", "productos actualizados")}.`,
    );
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
        <StockLines label="Productos" of={goods} warehouse={from} columns={COLUMNS} autoFocus />
      </Card>
    </EditorPage>
  );
}
