import { Check } from "lucide-react";
import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { counted, formatDate, formatInt, formatQty, parseQty, plainDecimal, todayIso } from "../../base";
import type { WarehouseStock } from "../../base/api";
import { BackendError, call } from "../../core/backend";
import { goToList } from "../../core/router";
import {
  BackLink,
  Badge,
  Button,
  type Columns,
  classes,
  DateField,
  FormDialog,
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
  useLoad,
  useLongList,
  useToast,
  useUnsaved,
  whenLeaving,
  withCount,
} from "../../ui";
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
  const past = date !== null && date < todayIso();

  return (
    <div className="stack list-page">
      <PageHeader
        above={<BackLink onClick={() => goToList("/inventario")}>Inventario</BackLink>}
        title="Realizar inventario"
        subtitle={
          "Anota lo que hay en bodega. Lo que cambie queda en el kárdex y en la auditoría. Nada se borra. " +
          "Si después anotas compras o ventas de días anteriores, vale lo que contaste aquí."
        }
      />
      <div className="count-head">
        <SelectField
          label="Bodega"
          value={warehouse}
          onChange={uid => whenLeaving(() => setChosen(uid))}
          options={warehouseOptions(warehouses)}
        />
        <DateField label="Fecha" hint={past && "También corrige lo de hoy."} value={date} onChange={setDate} />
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
      {warehouse && (
        <Count
          key={warehouse}
          warehouse={warehouse}
          date={date ?? ""}
          past={past}
          reason={reason.trim() || usualReason}
        />
      )}
    </div>
  );
}

/** What is written beside a product. */
interface Note {
  /** As it stood when it was noted, or as it was last updated here: what was counted is compared with this. */
  stock: WarehouseStock;
  text: string;
  /** Nobody has counted it: the text is the stock itself. */
  copied?: boolean;
  saved: boolean;
  /** It has been through an update of the whole inventory since it was typed. */
  reviewed: boolean;
  /** What the stock moved while this was the count. */
  moved?: { qty_milli: number; counted: number };
}

interface Row extends Note {
  uid: string;
  /** Null while nothing readable is typed, and where a newer count holds. */
  counted: number | null;
  difference: number;
}

const LINES_PER_DOCUMENT = 500; // a first inventory has more

const NAMED_AT_MOST = 5;

function movedText(names: string[]) {
  const more = names.length > NAMED_AT_MOST ? ` y ${names.length - NAMED_AT_MOST} más` : "";
  const named = names.slice(0, NAMED_AT_MOST).join(", ") + more;
  return `El stock cambió mientras contabas: ${named}. No se guardó nada: revisa esas filas y actualiza de nuevo.`;
}

/** An update has dealt with what is noted. */
const isSettled = ({ difference, saved, reviewed }: Row) => difference === 0 && (saved || reviewed);
const isWrong = ({ text, stock, counted }: Row) => text !== "" && !stock.counted_later && counted === null;

function rowOf(note: Note): Row {
  const counted = note.stock.counted_later ? null : parseQty(note.text);
  const difference = counted === null ? 0 : counted - note.stock.on_hand_milli;
  return { ...note, uid: note.stock.product.uid, counted, difference };
}

const stockText = ({ on_hand_milli }: WarehouseStock) => plainDecimal(Math.max(on_hand_milli, 0), 3);

interface CountProps {
  warehouse: string;
  date: string;
  /** That day has ended. */
  past: boolean;
  reason: string;
}

/**
 * What is noted for the products of one warehouse, and bringing their stock to it. The notes stand apart from the
 * list, which holds only the rows that are looked at.
 */
function useCount({ warehouse, date, past, reason }: CountProps) {
  const toast = useToast();
  const [notes, setNotes] = useState<Record<string, Note>>({});
  const noteOf = (stock: WarehouseStock): Note =>
    notes[stock.product.uid] ?? { stock, text: "", saved: false, reviewed: false };
  const changeAll = (change: Partial<Note>) =>
    setNotes(old => Object.fromEntries(Object.entries(old).map(([uid, note]) => [uid, { ...note, ...change }])));

  const rows = Object.values(notes).map(rowOf);
  const noted = rows.filter(row => row.counted !== null).length;
  const changed = rows.filter(row => row.difference !== 0);
  // What was counted as the system has it is work too, until an update has shown that nothing of it is to be saved.
  const updated = rows.some(row => row.saved || row.reviewed);
  const unsaved = changed.length > 0 || rows.some(row => isWrong(row) || (row.text !== "" && !updated));
  useUnsaved(unsaved);

  // Another day had another stock. What was updated belongs to the day of its count.
  const ofDay = useLoad(
    async () => ({
      date,
      all: rows.length > 0 ? await call("warehouse_stock", { warehouseUid: warehouse, date }) : [],
    }),
    [date],
  );
  const day = ofDay.data?.date;
  const takeDay = useEffectEvent(() => {
    const stocks = new Map(ofDay.data?.all.map(stock => [stock.product.uid, stock]));
    setNotes(old =>
      Object.fromEntries(
        Object.entries(old).flatMap(([uid, note]) => {
          const stock = stocks.get(uid) ?? note.stock;
          const text = note.copied ? stockText(stock) : note.text;
          return note.saved ? [] : [[uid, { ...note, stock, text, reviewed: false, moved: undefined }]];
        }),
      ),
    );
  });
  // Not what another window moves on the same day: only the user knows whether he has counted that.
  useEffect(() => takeDay(), [day]);

  /** What was sold or bought meanwhile may have been counted or not: only the user knows, so nothing is saved. */
  const compare = async (rows: Row[]) => {
    const stocks = await call("warehouse_stock", { warehouseUid: warehouse, date });
    const there = new Map(stocks.map(stock => [stock.product.uid, stock]));
    const moved = rows.flatMap(({ uid, stock: seen, counted }) => {
      const stock = there.get(uid) ?? seen;
      const qty_milli = stock.on_hand_milli - seen.on_hand_milli;
      return qty_milli === 0 ? [] : [{ uid, stock, moved: { qty_milli, counted: counted! } }];
    });
    if (moved.length === 0) return;
    setNotes(old => ({
      ...old,
      ...Object.fromEntries(moved.map(({ uid, ...now }) => [uid, { ...old[uid]!, ...now }])),
    }));
    throw new BackendError("cambiado", movedText(moved.map(({ stock }) => stock.product.name)));
  };
  const update = useAction(async (rows: Row[]) => {
    await compare(rows);
    const changed = rows.filter(row => row.difference !== 0);
    if (changed.length === 0) toast("success", "Todo coincide con el sistema: no hubo nada que actualizar.");
    for (let first = 0; first < changed.length; first += LINES_PER_DOCUMENT) {
      const part = changed.slice(first, first + LINES_PER_DOCUMENT);
      const lines = part.map(row => ({
        product_uid: row.uid,
        qty_milli: row.counted!,
        seen_milli: row.stock.on_hand_milli,
      }));
      const { number, moved_lines } = await call("adjust_stock", {
        input: { warehouse_uid: warehouse, date, kind: "conteo", reason, lines },
      });
      setNotes(old => {
        const now = part.map(({ uid, stock, counted }) => [
          uid,
          { ...old[uid], stock: { ...stock, on_hand_milli: counted }, saved: true, moved: undefined },
        ]);
        return { ...old, ...Object.fromEntries(now) };
      });
      toast("success", `${number}: ${counted(moved_lines, "producto actualizado", "productos actualizados")}.`);
    }
  });
  const updateAll = () => {
    changeAll({ reviewed: true });
    if (rows.some(isWrong))
      toast("danger", "Hay cantidades con letras o símbolos: escribe solo números (ej. 12 o 2,5).");
    else if (noted) update.run(rows.filter(row => row.counted !== null && !isSettled(row)));
    else toast("success", "Anota primero el inventario de al menos un producto.");
  };

  const note = (stocks: WarehouseStock[], textOf: (old: string, stock: WarehouseStock) => string, copying = false) =>
    setNotes(old => {
      const now = stocks.map(stock => {
        const { uid } = stock.product;
        const before = old[uid];
        const text = textOf(before?.text ?? "", stock);
        const fresh = !before?.text && { stock, moved: undefined };
        const copied = copying && (!before?.text || before.copied);
        return [uid, { saved: false, ...before, ...fresh, text, copied, reviewed: false }];
      });
      return { ...old, ...Object.fromEntries(now) };
    });
  const copy = useAction(
    async () => {
      const all = await call("warehouse_stock", { warehouseUid: warehouse, date });
      note(all, (text, stock) => text || stockText(stock), true);
      toast("info", "Copiamos el stock del sistema en «Inventario». Cambia solo lo que no calce con lo que contaste.");
    },
    { errorAsToast: true },
  );
  const readCode = async (code: string) => {
    const found = await call("warehouse_stock", { warehouseUid: warehouse, date, query: code });
    const stock = found.find(({ product }) => product.sku.toLowerCase() === code.toLowerCase());
    if (!stock) throw new Error(`No hay ningún producto con el código ${code} en esta bodega.`);
    if (stock.counted_later) throw new Error(`${stock.product.name}: ${countedLater(stock.counted_later)}.`);
    let oneMore = 0;
    const addOne = (text: string) => {
      oneMore = (parseQty(text) ?? 0) + 1000;
      return plainDecimal(oneMore, 3);
    };
    flushSync(() => note([stock], addOne));
    toast("info", `${stock.product.name}: ${formatQty(oneMore)} en el inventario.`);
    return true;
  };
  const place = useRef<HTMLDivElement>(null);
  useCodes(place, readCode);
  const clear = () => changeAll({ text: "", copied: false });
  return {
    ...{ place, past, noteOf, noted, changed: changed.length, unsaved, note, copy, clear, updateAll },
    update: { ...update, busy: update.busy || !ofDay.answered, error: update.error ?? ofDay.error },
  };
}

type Counting = ReturnType<typeof useCount>;

const countedLater = (date: string) => `vale el inventario del ${formatDate(date)}`;

/** What came to pass since and changes what a count means. */
function Since({ row: { stock, text, moved, difference }, past }: { row: Row; past: boolean }) {
  const { counted_later, undone_later_milli: undone } = stock;
  if (moved && text) {
    const before = moved.counted + moved.qty_milli;
    return (
      <span className="text-warning">
        {" · "}
        <Moved qty_milli={moved.qty_milli} /> mientras contabas
        {!past && before >= 0 && `: si contaste antes, son ${formatQty(before)}`}
      </span>
    );
  }
  if (counted_later) return <span className="text-warning"> · {countedLater(counted_later)}</span>;
  if (!undone || difference >= 0) return null;
  return (
    <span className="text-warning">
      {" · "}incluye {formatQty(undone)} de una venta anulada después: si ese día aún no volvían, súmalos
    </span>
  );
}

const copyLabel = (past: boolean) => (past ? "Copiar stock de ese día" : "Copiar stock actual");

const columnsFor = ({ past, note, update }: Counting): Columns<Row> => [
  {
    key: "product",
    header: "Producto",
    width: "minmax(12rem, 1fr)",
    render: row => (
      <TwoLines
        main={row.stock.product.name}
        sub={
          <>
            {row.stock.product.sku}
            <Since row={row} past={past} />
          </>
        }
      />
    ),
  },
  {
    key: "stock",
    header: past ? "Había ese día" : "En bodega",
    width: "8rem",
    align: "right",
    render: ({ stock }) => `${formatQty(stock.on_hand_milli)} ${stock.product.unit}`,
  },
  {
    key: "counted",
    header: "Inventario",
    width: "8.5rem",
    render: row =>
      !row.stock.counted_later && (
        <TextField
          aria-label={`Inventario de ${row.stock.product.name}`}
          className={classes("number-field", isWrong(row) && "wrong")}
          inputMode="decimal"
          placeholder="—"
          value={row.text}
          onChange={text => note([row.stock], () => text)}
          onKeyDown={goToNextRow}
        />
      ),
  },
  {
    key: "now",
    header: past ? "Stock de ese día" : "Stock actual",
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
  const counting = useCount(props);
  const { noteOf, noted, changed, unsaved, copy, clear, update } = counting;
  const [clearing, setClearing] = useState(false);
  const search = useLongList(
    async (query, stretch) => {
      const stock = call("warehouse_stock", { warehouseUid: props.warehouse, date: props.date, query, stretch });
      const [found, total] = await Promise.all([withCount(stock, call("count_goods", { query })), call("count_goods")]);
      return { ...found, total };
    },
    [props.date],
  );
  const { rows } = search;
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
                  {copyLabel(props.past)}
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

const Finish = ({ place, past, total, noted, changed, update, updateAll }: Counting & { total: number }) => (
  <div ref={place} className="line">
    <span className="grow">
      {changed > 0 ? (
        <>
          Se actualizarán <strong>{changed}</strong> {changed === 1 ? "producto" : "productos"} con diferencias.
        </>
      ) : (
        `Anota el inventario o usa «${copyLabel(past)}» y corrige solo lo distinto.`
      )}
      {noted > 0 && noted < total && ` ${total - noted} sin anotar no se modifican.`}
    </span>
    <Button size="lg" disabled={update.busy} onClick={updateAll}>
      {update.busy ? "Actualizando…" : "Actualizar inventario completo"}
    </Button>
  </div>
);

function StockAfter({ row }: { row: Row }) {
  const { counted, difference, stock } = row;
  if (isWrong(row)) return <span className="text-danger">Solo números, desde 0</span>;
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
  const fields = [...event.currentTarget.closest("[role=grid]")!.querySelectorAll("input")];
  const next = fields[fields.indexOf(event.currentTarget) + 1];
  next?.focus();
  next?.select();
}
