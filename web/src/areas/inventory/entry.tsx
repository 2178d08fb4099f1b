import { useEffect, useEffectEvent, useState } from "react";
import { counted, formatMoney, formatQty, joined, mulDiv, sumOf, todayIso } from "../../base";
import type { SupplierSummary } from "../../base/api";
import { call } from "../../core/backend";
import { navigate, useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Button,
  Card,
  Checkbox,
  DateField,
  EditorPage,
  LineEditor,
  Notice,
  SelectField,
  TextField,
  TwoLines,
  useToast,
} from "../../ui";
import { netFromGross, pesosOf } from "../catalog/pricing";
import { ProductPicker } from "../catalog/product-picker";
import { SupplierPicker } from "../suppliers/supplier-picker";
import { type StockLine, StockNow, stockIn, useStockLines, useWarehouses, warehouseOptions } from "./stock-lines";

interface EntryLine extends StockLine {
  /** As typed, with or without VAT; none enters at the current average. */
  cost_minor: number | null;
}

const SUPPLIER_VAT_PPM = 190_000; // whatever this business itself charges

export default function StockEntryPage() {
  const { can } = useSession();
  const toast = useToast();
  const costs = can("costos.ver");
  const [query] = useQuery();
  const { warehouses, first } = useWarehouses();
  const [chosen, setChosen] = useState("");
  const warehouse = chosen || first;
  const [date, setDate] = useState<string | null>(todayIso());
  const [supplier, setSupplier] = useState<SupplierSummary | null>(null);
  const [reference, setReference] = useState("");
  const [notes, setNotes] = useState("");
  const [withTax, setWithTax] = useState(false);
  const { editor, picker, lines, setLines, add } = useStockLines<EntryLine>(
    { qty_milli: null, cost_minor: null },
    "Elige un producto de la lista. Si es nuevo, créalo primero en Productos.",
  );
  const addFirst = useEffectEvent(add);
  useEffect(() => {
    if (query.producto)
      call("product_inventory", { uid: query.producto, warehouseUid: null }).then(
        ({ product }) => addFirst(product),
        () => {},
      );
  }, [query.producto]);

  const typedCost = ({ cost_minor: typed }: EntryLine) =>
    typed === null || !withTax ? typed : netFromGross(typed, SUPPLIER_VAT_PPM);
  const average = (line: EntryLine) => pesosOf(stockIn(line, warehouse)?.avg_cost_e4 || line.product.cost_e4);
  const subtotal = (line: EntryLine) => mulDiv(line.qty_milli ?? 0, typedCost(line) ?? average(line), 1000);

  const costHint = (line: EntryLine) => {
    const cost = typedCost(line);
    if (cost === null) return "vacío: usa el costo actual";
    const before = average(line);
    const on_hand = Math.max(stockIn(line, warehouse)?.on_hand_milli ?? 0, 0);
    const arriving = line.qty_milli ?? 0;
    const after = on_hand ? Math.round((on_hand * before + arriving * cost) / (on_hand + arriving)) : cost;
    const moves = line.stock && arriving > 0 && after !== before;
    return joined(
      " · ",
      withTax && `${formatMoney(cost)} neto`,
      moves && `promedio ${formatMoney(before)} → ${formatMoney(after)}`,
    );
  };

  const save = async () => {
    const empty = lines.find(line => !line.qty_milli);
    if (empty) {
      editor.current?.focus(empty.key, "qty_milli");
      throw new Error(`Escribe cuántas unidades de ${empty.product.name} llegaron.`);
    }
    const { number, moved_lines } = await call("add_stock", {
      input: {
        warehouse_uid: warehouse,
        date: date ?? "",
        supplier_uid: supplier?.uid ?? null,
        reference: reference.trim() || null,
        notes: notes.trim() || null,
        lines: lines.map(line => ({
          product_uid: line.product.uid,
          qty_milli: line.qty_milli!,
          unit_cost_minor: costs ? typedCost(line) : null,
        })),
      },
    });
    toast("success", `${number} registrado: ${counted(moved_lines, "producto", "productos")} con stock agregado.`);
    const fromProduct = lines.length === 1 && lines[0]!.product.uid === query.producto;
    navigate(fromProduct ? `/inventario/producto/${query.producto}` : "/inventario?tab=movimientos", true);
  };

  return (
    <EditorPage
      back={{ label: "Inventario", to: "/inventario" }}
      title="Agregar stock"
      subtitle={
        "Ingresa la mercadería que llegó: se suma al stock y recalcula el costo promedio. " +
        "Queda en el kárdex y en la auditoría."
      }
      action="Agregar stock"
      disabled={!lines.length || !warehouse}
      onSave={save}
    >
      <Card>
        <div className="columns">
          <SelectField label="Bodega" value={warehouse} onChange={setChosen} options={warehouseOptions(warehouses)} />
          <DateField label="Fecha de llegada" value={date} onChange={setDate} />
          <TextField
            label="Documento de respaldo"
            optional
            maxLength={80}
            placeholder="Ej. factura 1234, guía 88"
            value={reference}
            onChange={setReference}
          />
          {can("proveedores.ver") && (
            <SupplierPicker
              supplier={supplier}
              onChange={next => {
                setSupplier(next);
                if (next) picker.current?.focus();
              }}
              optional
            />
          )}
          <TextField
            className="wide"
            label="Notas"
            optional
            maxLength={500}
            placeholder="Ej. llegó con la caja dañada, reposición de temporada"
            value={notes}
            onChange={setNotes}
          />
        </div>
      </Card>
      <Card
        flush
        title="Productos que llegaron"
        actions={costs && <Checkbox label="Los costos incluyen IVA" checked={withTax} onChange={setWithTax} />}
      >
        <LineEditor
          ref={editor}
          label="Productos que llegaron"
          lines={lines}
          onChange={setLines}
          lineName={line => line.product.name}
          adder={picker}
          columns={[
            {
              key: "product",
              header: "Producto",
              render: ({ product }) => <TwoLines main={product.name} sub={product.sku} />,
            },
            {
              key: "stock",
              header: "En bodega",
              width: "7rem",
              align: "right",
              render: line => <StockNow line={line} warehouse={warehouse} />,
            },
            {
              kind: "qty",
              field: "qty_milli",
              header: "Cantidad",
              width: "7.5rem",
              placeholder: "0",
              optional: true,
              finishes: !costs,
              hint: line =>
                !!line.qty_milli &&
                line.stock &&
                `queda en ${formatQty((stockIn(line, warehouse)?.on_hand_milli ?? 0) + line.qty_milli)}`,
            },
            costs && {
              kind: "money",
              field: "cost_minor",
              header: `Costo unitario ${withTax ? "(con IVA)" : "(neto)"}`,
              width: "12rem",
              optional: true,
              finishes: true,
              placeholder: line => (line.stock ? `${formatMoney(average(line))} (actual)` : undefined),
              hint: costHint,
            },
            costs && {
              key: "subtotal",
              header: "Subtotal",
              width: "7.5rem",
              align: "right",
              render: line => (line.qty_milli ? formatMoney(subtotal(line)) : "—"),
            },
          ]}
          foot={
            costs &&
            lines.length > 0 && (
              <tr>
                <td colSpan={4}>Total neto que ingresa</td>
                <td className="right">{formatMoney(sumOf(lines, line => subtotal(line)))}</td>
                <td />
              </tr>
            )
          }
        >
          <ProductPicker ref={picker} onPick={add} onlyProducts autoFocus={!query.producto} />
        </LineEditor>
      </Card>
      <Notice
        title="¿Tienes la factura del proveedor?"
        actions={
          can("compras.crear") && (
            <Button
              size="sm"
              variant="secondary"
              onClick={() => navigate(`/compras/doc/nueva${supplier ? `?proveedor=${supplier.uid}` : ""}`)}
            >
              Registrar compra
            </Button>
          )
        }
      >
        Agregar stock solo mueve el inventario: no registra lo que le debes al proveedor ni el IVA crédito. Si la
        mercadería viene con factura, regístrala como compra (también ingresa el stock), así no la cuentas dos veces.
      </Notice>
    </EditorPage>
  );
}
