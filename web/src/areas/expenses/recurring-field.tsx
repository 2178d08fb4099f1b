import { formatMoney } from "../../base";
import type { RecurringItem } from "../../base/api";
import { call } from "../../core/backend";
import { SelectField, useLoad } from "../../ui";

interface RecurringFieldProps {
  /** The schedule's id. */
  value: number | null;
  onChange(item: RecurringItem | null): void;
}

/** Which recurring payment the new expense is, if there are any. */
export function RecurringField({ value, onChange }: RecurringFieldProps) {
  const all = useLoad(() => call("recurring"), []).data ?? [];
  const items = all.filter(item => item.active && item.direction === "egreso");
  if (items.length === 0) return null;
  return (
    <SelectField
      label="¿Es un pago recurrente?"
      optional
      hint="Al registrarlo, deja de aparecer como pendiente en el calendario de este período."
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
