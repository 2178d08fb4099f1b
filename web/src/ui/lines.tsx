import { Plus, Trash2 } from "lucide-react";
import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  type Ref,
  type RefObject,
  useCallback,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { joined, present, type Some } from "../base";
import { Button, classes, IconButton } from "./controls";
import { SelectField, TextField } from "./fields";
import { TableScroll } from "./tables";
import { DateField, MoneyField, PercentField, QtyField } from "./typed";
import { markWritten } from "./written";

type FieldOf<Line, Value> = { [Name in keyof Line]: [Value] extends [Line[Name]] ? Name : never }[keyof Line] & string;

interface CommonColumn<Line> {
  header: string;
  width?: string;
  align?: "left" | "right" | "center";
  /** Below the field or value, as long as it says something. */
  hint?(line: Line, change: (change: Partial<Line>) => void): ReactNode;
}

interface TypedColumn<Line> extends CommonColumn<Line> {
  /** Names the field where the header is too short to: "Cantidad recibida" of a product. */
  label?: string;
  placeholder?: string | ((line: Line) => string | undefined);
  /** Outlined as wrong. */
  wrong?(line: Line): boolean;
  /** An empty number is null; otherwise it is 0. */
  optional?: boolean;
  /** Enter leaves the line here instead of going on to its next field, but stops at an amount of 0. */
  finishes?: boolean;
}

/** What a line shows or takes in one column: a field of the record, typed as its kind says, or something calculated. */
export type LineColumn<Line> =
  | (TypedColumn<Line> & { kind: "text"; field: FieldOf<Line, string> })
  | (TypedColumn<Line> & { kind: "qty" | "percent" | "money"; field: FieldOf<Line, number>; currency?: string })
  | (TypedColumn<Line> & { kind: "date"; field: FieldOf<Line, string | null> })
  | (TypedColumn<Line> & {
      kind: "select";
      field: FieldOf<Line, string>;
      options: readonly { value: string; label: string }[];
    })
  | (CommonColumn<Line> & {
      kind?: undefined;
      key: string;
      render(line: Line, change: (change: Partial<Line>) => void): ReactNode;
    });

export interface LineEditorHandle {
  /** Goes to a field of a line, also of one that is being added at this moment. */
  focus(key: number, field: string): void;
}

interface LineEditorProps<Line> {
  label: string;
  columns: Some<LineColumn<Line>>;
  lines: readonly Line[];
  onChange(lines: Line[]): void;
  /** Names a line: its fields are then "Cantidad de Taladro". */
  lineName?(line: Line): string;
  /** An empty line. With it, Enter after the last field opens a new line. */
  blank?(): Line;
  addLabel?: string;
  /** The field that adds lines, in place of `blank`: Enter after the last field returns to it. Drawn as `children`. */
  adder?: RefObject<{ focus(): void } | null>;
  /** Lines are given and none can be taken away. */
  fixed?: boolean;
  empty?: ReactNode;
  /** Below the last line: `<tr>`s with sums. */
  foot?: ReactNode;
  children?: ReactNode;
  ref?: Ref<LineEditorHandle>;
}

const FIELDS = "td :is(input, select):enabled";

/** Adds what was read meanwhile to a line. It is drawn at once, or a keystroke would write the old lines over it. */
export function completeLine<Line extends { key: number }>(
  setLines: (change: (lines: Line[]) => Line[]) => void,
  key: number,
  part: (line: Line) => Partial<Line>,
) {
  flushSync(() => setLines(lines => lines.map(line => (line.key === key ? { ...line, ...part(line) } : line))));
}

/** Changing, adding and removing lines, and where the focus goes meanwhile. */
function useLines<Line extends { key: number }>(props: LineEditorProps<Line>) {
  const { columns, lines, blank, adder, fixed, ref } = props;
  const body = useRef<HTMLTableSectionElement>(null);
  const [target, setTarget] = useState<{ key: number; field: string } | null>(null);
  const latest = useRef(props);
  latest.current = props;

  useImperativeHandle(ref, () => ({ focus: (key, field) => setTarget({ key, field }) }), []);
  useEffect(() => {
    if (target)
      focusField(
        body.current?.querySelector(`[data-line="${target.key}"] [data-field="${target.field}"] :is(input, select)`),
      );
  }, [target]);

  const change = useCallback((key: number, change: Partial<Line>) => {
    const { lines, onChange } = latest.current;
    onChange(lines.map(line => (line.key === key ? { ...line, ...change } : line)));
  }, []);
  const remove = useCallback((key: number) => {
    const { lines, onChange, adder } = latest.current;
    const index = lines.findIndex(line => line.key === key);
    const rest = lines.filter(line => line.key !== key);
    const rows = body.current!.rows;
    const neighbour = rows[index + 1] ?? rows[index - 1];
    onChange(rest);
    markWritten(body.current);
    if (adder) adder.current?.focus();
    else focusField(neighbour?.querySelector(FIELDS));
  }, []);

  const addLine = () => {
    if (!blank) return;
    const line = blank();
    const first = columns.find(column => column && column.kind);
    props.onChange([...lines, line]);
    if (first && first.kind) setTarget({ key: line.key, field: first.field });
  };
  const goOn = (cell: HTMLElement) => {
    const row = cell.closest("tr")!;
    const field = cell.querySelector(FIELDS.slice(3));
    const inRow = [...row.querySelectorAll(FIELDS)];
    const later = inRow.slice(inRow.indexOf(field!) + 1);
    const next = cell.dataset.finishes ? later.find(field => field.closest("td[data-missing]")) : later[0];
    if (next) return focusField(next);
    if (adder) return adder.current?.focus();
    const below = row.nextElementSibling?.querySelector(FIELDS);
    if (below) focusField(below);
    else addLine();
  };
  const keys = (event: KeyboardEvent) => {
    const field = event.target as HTMLElement;
    const cell = field.closest("td");
    const row = field.closest("tr");
    if (!cell || !row || event.defaultPrevented) return;
    const inColumn = (other: Element | null) => other?.children[cell.cellIndex]?.querySelector("input");
    const typed = field instanceof HTMLInputElement && field.type === "text" && field.role !== "combobox";
    if (event.key === "Enter" && !event.ctrlKey && !event.metaKey && field.matches("input, select")) goOn(cell);
    else if (event.key === "Delete" && event.ctrlKey && !fixed) remove(Number(row.dataset.line));
    else if (event.key === "ArrowDown" && typed) focusField(inColumn(row.nextElementSibling));
    else if (event.key === "ArrowUp" && typed) focusField(inColumn(row.previousElementSibling));
    else return;
    event.preventDefault();
  };

  return { body, change, remove, addLine, keys };
}

/**
 * The lines of a document, typed from the keyboard: Enter and Tab go on, the arrows go up and down, Ctrl+Supr removes.
 * A long list stays quick when `columns` is a constant or remembered, since only the changed line is then drawn again.
 */
export function LineEditor<Line extends { key: number }>(props: LineEditorProps<Line>) {
  const { label, columns, lines, blank, addLabel = "Agregar línea", fixed, empty, foot, children } = props;
  const { body, change, remove, addLine, keys } = useLines(props);
  const shown = present(columns);
  return (
    <div className="line-editor">
      <TableScroll>
        <table className="table" aria-label={label} data-given={fixed || undefined}>
          <thead>
            <tr>
              {shown.map(column => (
                <th key={columnKey(column)} className={alignment(column)} style={{ width: column.width }}>
                  {column.header}
                </th>
              ))}
              {!fixed && (
                <th className="line-remove">
                  <span className="sr-only">Quitar</span>
                </th>
              )}
            </tr>
          </thead>
          <tbody ref={body} onKeyDown={keys}>
            {lines.length === 0 && empty && (
              <tr>
                <td className="table-empty" colSpan={shown.length + 1}>
                  {empty}
                </td>
              </tr>
            )}
            {lines.map(line => (
              <LineRow
                key={line.key}
                line={line}
                name={props.lineName?.(line)}
                columns={columns}
                change={change}
                remove={fixed ? undefined : remove}
              />
            ))}
          </tbody>
          {foot && <tfoot>{foot}</tfoot>}
        </table>
      </TableScroll>
      {(children || blank) && (
        <div className="line-adder">
          {children}
          {blank && (
            <Button variant="ghost" size="sm" icon={Plus} onClick={addLine}>
              {addLabel}
            </Button>
          )}
        </div>
      )}
    </div>
  );
}

/** What is typed next takes the place of its text. */
export function focusField(field: Element | null | undefined) {
  if (!(field instanceof HTMLElement)) return;
  field.focus();
  if (field instanceof HTMLInputElement && field.type === "text") field.select();
}

const columnKey = <Line,>(column: LineColumn<Line>) => (column.kind ? column.field : column.key);
const isNumber = (kind: string | undefined) => kind === "qty" || kind === "money" || kind === "percent";
const alignment = <Line,>({ kind, align }: LineColumn<Line>) => align ?? (isNumber(kind) ? "right" : undefined);

interface LineRowProps<Line> {
  line: Line;
  name?: string;
  columns: LineEditorProps<Line>["columns"];
  change(key: number, change: Partial<Line>): void;
  remove?(key: number): void;
}

const LineRow = memo(function LineRow<Line extends { key: number }>({
  line,
  name,
  columns,
  change,
  remove,
}: LineRowProps<Line>) {
  const set = (part: Partial<Line>) => change(line.key, part);
  return (
    <tr data-line={line.key}>
      {columns.map(
        column =>
          column && (
            <td
              key={columnKey(column)}
              className={alignment(column)}
              data-kind={column.kind}
              data-field={columnKey(column)}
              data-missing={(column.kind === "money" && line[column.field as keyof Line] === 0) || undefined}
              data-finishes={(column.kind && column.finishes) || undefined}
            >
              {column.kind ? <LineField column={column} line={line} name={name} set={set} /> : column.render(line, set)}
              {column.hint && <small className="muted">{column.hint(line, set)}</small>}
            </td>
          ),
      )}
      {remove && (
        <td className="line-remove">
          <IconButton
            icon={Trash2}
            iconSize={16}
            label={name ? `Quitar ${name}` : "Quitar línea"}
            title="Quitar línea (Ctrl+Supr)"
            tabIndex={-1}
            onClick={() => remove(line.key)}
          />
        </td>
      )}
    </tr>
  );
}) as <Line extends { key: number }>(props: LineRowProps<Line>) => ReactNode;

interface LineFieldProps<Line> {
  column: Exclude<LineColumn<Line>, { kind?: undefined }>;
  line: Line;
  name?: string;
  set(change: Partial<Line>): void;
}

function LineField<Line>({ column, line, name, set }: LineFieldProps<Line>) {
  const value = line[column.field as keyof Line] as never;
  const empty = isNumber(column.kind) && !column.optional ? 0 : null;
  const common = {
    value,
    onChange: (next: unknown) => set({ [column.field]: next ?? empty } as Partial<Line>),
    "aria-label": joined(" de ", column.label ?? column.header, name),
    placeholder: typeof column.placeholder === "function" ? column.placeholder(line) : column.placeholder,
    className: classes(column.wrong?.(line) && "wrong"),
  };
  if (column.kind === "select") return <SelectField {...common} options={column.options} />;
  if (column.kind === "date") return <DateField {...common} />;
  if (column.kind === "money") return <MoneyField {...common} currency={column.currency} />;
  if (column.kind === "qty") return <QtyField {...common} />;
  if (column.kind === "percent") return <PercentField {...common} />;
  return <TextField {...common} title={value} />;
}
