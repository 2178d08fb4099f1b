import { Check } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { formatDate, formatInt, formatQty, parseQty, plainDecimal, plural, todayIso } from "../../base";
import type { WarehouseStock } from "../../base/api";
import { call } from "../../core/backend";
import { goToList } from "../../core/router";
import {
  BackLink,
  Badge,
  Button,
  type Columns,
  classes,
  DateField,
  FormDialog,
  focusField,
  Loaded,
  PageHeader,
  Problem,
  SearchList,
  SelectField,
  TextArea,
  TextField,
  TwoLines,
  useAction,
  useCodes,
  useLongList,
  useToast,
  useUnsaved,
  whenLeaving,
  withCount,
} from "../../ui";
import { ClosedBooks } from "../business/closed-books";
import { hasCode } from "../catalog/product-picker";
import { Moved } from "./labels";
import "./inventory.css";
import { useWarehouses, warehouseOptions } from "./stock-lines";

export default function StockCountPage() {
  const { warehouses, first } = useWarehouses();
  const [chosen, setChosen] = useState("");
  const [date, setDate] = useState<string | null>(todayIso());
  const [reason, setReason] = useState("");
  const warehouse = chosen || first;
  const usualReason = `Inventario del ${formatDate(date)}`;

  return (
    <div className="stack list-page">
      <PageHeader
        above={<BackLink onClick={() => goToList("/inventario")}>Inventario</BackLink>}
        title="Realizar inventario"
        subtitle="Anota lo que hay en bodega. Lo que cambie queda en el kárdex y en la auditoría. Nada se borra."
      />
      <div className="count-head">
        <SelectField
          label="Bodega"
          value={warehouse}
          onChange={uid => whenLeaving(() => setChosen(uid))}
          options={warehouseOptions(warehouses)}
        />
        <DateField label="Fecha" value={date} onChange={setDate} />
        <TextArea
          label="Motivo"
          optional
          rows={2}
          maxLength={300}
          placeholder={`Si lo dejas vacío: «${usualReason}». Ej. conteo mensual, producto dañado, merma`}
          value={reason}
          onChange={setReason}
        />
      </div>
      <ClosedBooks days={[date]} />
      {warehouse && (
        <Count key={warehouse} warehouse={warehouse} date={date ?? ""} reason={reason.trim() || usualReason} />
      )}
    </div>
  );
}

/** What is written beside a product. */
interface Note {
  /** As it stood when it was noted, or as it was last updated here: what was counted is compared with this. */
  stock: WarehouseStock;
  text: string;
  saved: boolean;
  /** It has been through an update of the whole inventory since it was typed. */
  reviewed: boolean;
}

interface Row extends Note {
  uid: string;
  /** Null while nothing readable is typed. */
  counted: number | null;
  difference: number;
}

const LINES_PER_DOCUMENT = 500; // a first inventory has more

const isWrong = (row: Row) => row.text !== "" && row.counted === null;

function rowOf(note: Note): Row {
  const counted = parseQty(note.text);
  const difference = counted === null ? 0 : counted - note.stock.on_hand_milli;
  return { ...note, uid: note.stock.product.uid, counted, difference };
}

interface CountProps {
  warehouse: string;
  date: string;
  reason: string;
}

interface Search {
  text: string;
  searched?: string;
  error: string | null;
  setText(text: string): void;
}

/**
 * What is noted for the products of one warehouse, and bringing their stock to it. The notes stand apart from the
 * list, which holds only the rows that are looked at.
 */
function useCount({ warehouse, date, reason }: CountProps, { text, searched, error, setText: search }: Search) {
  const toast = useToast();
  const place = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const [read, setRead] = useState<{ code: string; uid: string; end(): void }>();
  const [notes, setNotes] = useState<Record<string, Note>>({});
  const noteOf = (stock: WarehouseStock): Note =>
    notes[stock.product.uid] ?? { stock, text: "", saved: false, reviewed: false };
  const changeAll = (change: Partial<Note>) =>
    setNotes(old => Object.fromEntries(Object.entries(old).map(([uid, note]) => [uid, { ...note, ...change }])));

  const rows = Object.values(notes).map(rowOf);
  const noted = rows.filter(row => row.counted !== null).length;
  const changed = rows.filter(row => row.difference !== 0);
  const unsaved =
    changed.length > 0 || rows.some(row => isWrong(row) || (row.text !== "" && !row.saved && !row.reviewed));
  useUnsaved(unsaved);

  const update = useAction(async (rows: Row[]) => {
    for (let first = 0; first < rows.length; first += LINES_PER_DOCUMENT) {
      const part = rows.slice(first, first + LINES_PER_DOCUMENT);
      const lines = part.map(row => ({ product_uid: row.uid, qty_milli: row.counted! }));
      const { number, moved_lines } = await call("adjust_stock", {
        input: { warehouse_uid: warehouse, date, kind: "conteo", reason, lines },
      });
      setNotes(old => {
        const now = part.map(({ uid, stock, counted }) => [
          uid,
          { ...old[uid], stock: { ...stock, on_hand_milli: counted }, saved: true },
        ]);
        return { ...old, ...Object.fromEntries(now) };
      });
      toast("success", `${number}: ${plural(moved_lines, "producto actualizado", "productos actualizados")}.`);
    }
  });
  const updateAll = () => {
    changeAll({ reviewed: true });
    if (rows.some(isWrong))
      toast("danger", "Hay cantidades con letras o símbolos: escribe solo números (ej. 12 o 2,5).");
    else if (changed.length) update.run(changed);
    else
      toast(
        "success",
        noted
          ? "Todo coincide con el sistema: no hubo nada que actualizar."
          : "Anota primero el inventario de al menos un producto.",
      );
  };

  const note = (stocks: WarehouseStock[], textOf: (old: string, stock: WarehouseStock) => string) =>
    setNotes(old => {
      const now = stocks.map(stock => {
        const { uid } = stock.product;
        const before = old[uid];
        const text = textOf(before?.text ?? "", stock);
        return [uid, { saved: false, ...before, ...(!before?.text && { stock }), text, reviewed: false }];
      });
      return { ...old, ...Object.fromEntries(now) };
    });
  const copy = useAction(
    async () => {
      const all = await call("warehouse_stock", { warehouseUid: warehouse });
      note(all, (text, { on_hand_milli }) => text || plainDecimal(Math.max(on_hand_milli, 0), 3));
      toast("info", "Copiamos el stock del sistema en «Inventario». Cambia solo lo que no calce con lo que contaste.");
    },
    { errorAsToast: true },
  );
  const readCode = async (code: string) => {
    const found = await call("warehouse_stock", { warehouseUid: warehouse, query: code });
    if (!place.current) return false; // he has gone on to another page
    const stock = found.find(({ product }) => hasCode(product, code));
    if (!stock) throw new Error(`No hay ningún producto con el código ${code} en esta bodega.`);
    let oneMore = 0;
    const addOne = (text: string) => {
      oneMore = (parseQty(text) ?? 0) + 1000;
      return plainDecimal(oneMore, 3);
    };
    flushSync(() => note([stock], addOne));
    toast("info", `${stock.product.name}: ${formatQty(oneMore)} en el inventario.`);
    // It comes into sight, and a number that follows waits for its field: it says how many there are.
    await new Promise<void>(end =>
      flushSync(() => {
        setRead({ code, uid: stock.product.uid, end });
        search(code);
      }),
    );
    return true;
  };
  useEffect(() => {
    if (!read) return;
    if (read.code === searched) focusField(field.current);
    // Its list has come, or never will: he searches for something else, or the search failed.
    if (read.code === searched || read.code !== text || error) setRead(undefined);
    return read.end; // also when the page is left
  }, [read, searched, text, error]);
  useCodes(place, readCode);
  const fieldOf = ({ uid }: Row) => (uid === read?.uid ? field : undefined);
  const clear = () => changeAll({ text: "" });
  return { place, noteOf, noted, changed: changed.length, unsaved, fieldOf, note, copy, clear, update, updateAll };
}

type Counting = ReturnType<typeof useCount>;

const columnsFor = ({ fieldOf, note, update }: Counting): Columns<Row> => [
  {
    key: "product",
    header: "Producto",
    width: "minmax(12rem, 1fr)",
    render: ({ stock: { product } }) => <TwoLines main={product.name} sub={product.sku} />,
  },
  {
    key: "stock",
    header: "En bodega",
    width: "8rem",
    align: "right",
    render: ({ stock }) => `${formatQty(stock.on_hand_milli)} ${stock.product.unit}`,
  },
  {
    key: "counted",
    header: "Inventario",
    width: "8.5rem",
    render: row => (
      <TextField
        ref={fieldOf(row)}
        aria-label={`Inventario de ${row.stock.product.name}`}
        className={classes("number-field", isWrong(row) && "wrong")}
        inputMode="decimal"
        data-holds="quantity"
        data-whole
        placeholder="—"
        value={row.text}
        onChange={text => note([row.stock], () => text)}
        onKeyDown={goToNextRow}
      />
    ),
  },
  {
    key: "now",
    header: "Stock actual",
    width: "minmax(11rem, max-content)",
    align: "right",
    render: row => <StockAfter row={row} />,
  },
  {
    key: "update",
    header: "",
    width: "minmax(10rem, max-content)",
    align: "center",
    render: row =>
      row.difference !== 0 ? (
        <Button size="sm" variant="secondary" disabled={update.busy} onClick={() => update.run([row])}>
          Actualizar stock
        </Button>
      ) : row.saved ? (
        <Badge tone="success" icon={Check}>
          Actualizado
        </Badge>
      ) : (
        <span className="muted">{row.counted === null ? "—" : "Sin cambios"}</span>
      ),
  },
];

function Count(props: CountProps) {
  const [clearing, setClearing] = useState(false);
  const search = useLongList(async (query, stretch) => {
    const stock = call("warehouse_stock", { warehouseUid: props.warehouse, query, stretch });
    const [found, total] = await Promise.all([withCount(stock, call("count_goods", { query })), call("count_goods")]);
    return { ...found, total };
  });
  const { rows } = search;
  const counting = useCount(props, search);
  const { noteOf, noted, changed, unsaved, copy, clear, update } = counting;
  const at = (index: number) => {
    const stock = rows?.at(index);
    return stock && rowOf(noteOf(stock));
  };
  return (
    <Loaded from={{ ...search, data: search.answer }}>
      {({ total }) => (
        <>
          <SearchList
            search={{ ...search, rows: rows && { ...rows, at } }}
            searchLabel="Buscar en el inventario"
            placeholder="Buscar por nombre, código o categoría"
            filters={
              <>
                <span className="muted small grow">
                  {formatInt(noted)} de {formatInt(total)} contados · {formatInt(changed)} con diferencias
                </span>
                <Button variant="ghost" onClick={() => (unsaved ? setClearing(true) : clear())}>
                  Limpiar
                </Button>
                <Button
                  variant="secondary"
                  title="Pone el stock del sistema en la columna Inventario para que solo corrijas lo distinto"
                  disabled={copy.busy}
                  onClick={copy.run}
                >
                  Copiar stock actual
                </Button>
              </>
            }
            label="Productos"
            columns={columnsFor(counting)}
            rowKey={row => row.uid}
            empty={
              total
                ? "Sin coincidencias."
                : "No hay productos con stock en esta bodega. Crea productos en «Productos y servicios»."
            }
          />
          <Problem text={update.error} />
          <Finish {...counting} total={total} />
          {clearing && <ClearDialog onClear={clear} onClose={() => setClearing(false)} />}
        </>
      )}
    </Loaded>
  );
}

function ClearDialog({ onClear, onClose }: { onClear(): void; onClose(): void }) {
  const clear = async () => {
    onClear();
    onClose();
  };
  return (
    <FormDialog size="sm" danger title="¿Limpiar el inventario?" action="Limpiar" onSave={clear} onClose={onClose}>
      Se borra todo lo que anotaste. El stock de la bodega no cambia.
    </FormDialog>
  );
}

const Finish = ({ place, total, noted, changed, update, updateAll }: Counting & { total: number }) => (
  <div ref={place} className="line">
    <span className="grow">
      {changed > 0 ? (
        <>
          Se actualizarán <strong>{changed}</strong> {changed === 1 ? "producto" : "productos"} con diferencias.
        </>
      ) : (
        "Anota el inventario o usa «Copiar stock actual» y corrige solo lo distinto."
      )}
      {noted > 0 && noted < total && ` ${total - noted} sin anotar no se modifican.`}
    </span>
    <Button size="lg" disabled={update.busy} onClick={updateAll}>
      {update.busy ? "Actualizando…" : "Actualizar inventario completo"}
    </Button>
  </div>
);

function StockAfter({ row: { counted, difference, stock } }: { row: Row }) {
  if (counted === null) return "—";

  return (
    <>
      {formatQty(counted)} {stock.product.unit}{" "}
      {difference === 0 ? <span className="muted">coincide</span> : <Moved qty_milli={difference} />}
    </>
  );
}

function goToNextRow(event: KeyboardEvent<HTMLInputElement>) {
  if (event.key !== "Enter") return;
  event.preventDefault();
  const next = event.currentTarget.closest("[role=row]")?.nextElementSibling?.querySelector("input");
  focusField(next ?? event.currentTarget);
}
