import { formatDate, formatMoney, joined } from "../../base";
import type { RecurringDue, RecurringItem } from "../../base/api";
import { call } from "../../core/backend";
import { SelectField, useLoad } from "../../ui";

interface RecurringFieldProps {
  /** The schedule's id. */
  value: number | null;
  due?: RecurringDue | null;
  onChange(item: RecurringItem | null): void;
}

/** Which date of the recurring payment an expense of that day covers. */
export const useRecurringDue = (id: number | null, date: string | null) =>
  useLoad(async () => (id && date ? call("recurring_due", { id, date }) : null), [id, date]).data;

const dueText = ({ date, taken }: RecurringDue) =>
  joined(
    " ",
    taken && `El del ${formatDate(taken)} ya está registrado.`,
    date && `Este gasto es el pago del ${formatDate(date)}.`,
  );

/** Which recurring payment the new expense is, if there are any. */
export function RecurringField({ value, due, onChange }: RecurringFieldProps) {
  const all = useLoad(() => call("recurring"), []).data ?? [];
  const items = all.filter(item => item.active && item.direction === "egreso");
  if (items.length === 0) return null;
  return (
    <SelectField
      label="¿Es un pago recurrente?"
      optional
      hint={due ? dueText(due) : "Al registrarlo, deja de aparecer como pendiente en el calendario."}
      value={String(value ?? "")}
      onChange={id => onChange(items.find(item => String(item.id) === id) ?? null)}
      options={[
        { value: "", label: "No" },
        ...items.map(({ id, description, amount_minor }) => ({
          value: String(id),
          label: `${description} · ${formatMoney(amount_minor)}`,
        })),
      ]}
    />
  );
}
