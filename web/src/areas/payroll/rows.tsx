import { Plus, Trash2 } from "lucide-react";
import { type ReactNode, useRef } from "react";
import type { DeductionItem, EarningItem } from "../../base/api";
import { Button, Checkbox, field, figure, IconButton, MoneyField, markWritten, TextField, useRowKeys } from "../../ui";

interface RowsProps<Row> {
  rows: Row[];
  onChange(rows: Row[]): void;
  /** A button for each kind of row that can be added. */
  add: Record<string, Row>;
  removeLabel?: string;
  empty?: string;
  children(row: Row, set: (change: Partial<Row>) => void, index: number): ReactNode;
}

/** A short list of records, each a line of fields. */
export function Rows<Row>({ rows, onChange, add, removeLabel = "Quitar", empty, children }: RowsProps<Row>) {
  const box = useRef<HTMLDivElement>(null);
  const keys = useRowKeys(rows.length);
  const added = useRef(-1);
  const change = (next: Row[]) => {
    onChange(next);
    markWritten(box.current);
  };
  const remove = (index: number) => {
    keys.splice(index, 1);
    change(rows.filter((_, at) => at !== index));
  };
  const append = (row: Row) => {
    added.current = rows.length;
    change([...rows, row]);
  };
  const focusAdded = (index: number) => (line: HTMLElement | null) => {
    if (!line || index !== added.current) return;
    added.current = -1;
    [...line.querySelectorAll<HTMLInputElement>("input[type=text]")].find(field => !field.value)?.focus();
  };

  return (
    <div ref={box} className="stack tight">
      {rows.length === 0 && empty && <p className="muted">{empty}</p>}
      {rows.map((row, index) => (
        <div key={keys[index]} ref={focusAdded(index)} className="pay-row">
          {children(row, part => onChange(rows.map((one, at) => (at === index ? { ...one, ...part } : one))), index)}
          <IconButton icon={Trash2} iconSize={16} label={removeLabel} onClick={() => remove(index)} />
        </div>
      ))}
      <div className="line">
        {Object.entries(add).map(([label, row]) => (
          <Button key={label} variant="secondary" size="sm" icon={Plus} onClick={() => append(row)}>
            {label}
          </Button>
        ))}
      </div>
    </div>
  );
}

const earning = (label: string, taxable: boolean, lre: number | null) => ({ label, amount: 0, taxable, lre });
const EARNINGS = {
  Colación: earning("Colación", false, 2301),
  Movilización: earning("Movilización", false, 2302),
  Bono: earning("Bono", true, 2111),
  Comisiones: earning("Comisiones", true, 2103),
  Otro: earning("", true, null),
};

const deduction = (label: string, lre: number | null) => ({ label, amount: 0, lre });
const DEDUCTIONS = {
  "Préstamo de la empresa": deduction("Préstamo de la empresa", 3188),
  "Cuota sindical": deduction("Cuota sindical", 3171),
  "Otro descuento autorizado": deduction("Otro descuento autorizado", 3183),
  Otro: deduction("", null),
};

const itemFields = (kind: string, item: DeductionItem, set: (change: Partial<DeductionItem>) => void) => (
  <>
    <TextField aria-label={`Nombre del ${kind}`} placeholder="Nombre" maxLength={80} {...field(item, set, "label")} />
    <MoneyField
      aria-label={`Monto de ${item.label || kind}`}
      placeholder="$0"
      {...figure(item, set, "amount")}
      error={item.amount < 0 && "No puede ser negativo."}
    />
  </>
);

export const EarningRows = (props: { rows: EarningItem[]; onChange(rows: EarningItem[]): void }) => (
  <Rows {...props} add={EARNINGS}>
    {(item, set) => (
      <>
        {itemFields("haber", item, set)}
        {/* A column of the book is either taxable or not, so the item leaves the one that it had. */}
        <Checkbox
          label="Imponible"
          value={item.taxable}
          onChange={taxable => set({ taxable, lre: columnOf(item.label, taxable) })}
        />
      </>
    )}
  </Rows>
);

const columnOf = (label: string, taxable: boolean) =>
  Object.values(EARNINGS).find(item => item.label === label && item.taxable === taxable)?.lre ?? null;

export const DeductionRows = (props: { rows: DeductionItem[]; onChange(rows: DeductionItem[]): void }) => (
  <Rows {...props} add={DEDUCTIONS}>
    {(item, set) => itemFields("descuento", item, set)}
  </Rows>
);
