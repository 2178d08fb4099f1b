import { useState } from "react";
import { choices, todayIso } from "../../base";
import type { Frequency, RecurringItem } from "../../base/api";
import { call } from "../../core/backend";
import {
  Checkbox,
  DateField,
  FormPanel,
  MoneyField,
  Segmented,
  SelectField,
  TextField,
  useLoad,
  useToast,
  WholeField,
} from "../../ui";
import { FREQUENCIES } from "./schedules";

interface RecurringFormProps {
  /** Left out for a new one. */
  item?: RecurringItem;
  onSaved(items: RecurringItem[]): void;
  onClose(): void;
}

const DIRECTIONS = choices({ egreso: "Pago (egreso)", ingreso: "Cobro (ingreso)" });
const FREQUENCY_OPTIONS = Object.entries(FREQUENCIES).map(([value, { label }]) => ({
  value: value as Frequency,
  label,
}));

export function RecurringForm({ item, onSaved, onClose }: RecurringFormProps) {
  const toast = useToast();
  const categories = useLoad(() => call("expense_categories"), []).data ?? [];
  const [direction, setDirection] = useState(item?.direction ?? "egreso");
  const [description, setDescription] = useState(item?.description ?? "");
  const [amount, setAmount] = useState(item?.amount_minor ?? null);
  const [category, setCategory] = useState(String(item?.category_id ?? ""));
  const [frequency, setFrequency] = useState(item?.frequency ?? "mensual");
  const [day, setDay] = useState(item ? item.day_of_period : Number(todayIso().slice(8)));
  const [from, setFrom] = useState<string | null>(item?.starts_on ?? todayIso());
  const [to, setTo] = useState(item?.ends_on ?? null);
  const [active, setActive] = useState(item?.active ?? true);
  const out = direction === "egreso";

  const options = [
    { value: "", label: "Sin categoría" },
    ...categories.map(({ id, name }) => ({ value: String(id), label: name })),
  ];
  if (item?.category && !categories.some(({ id }) => id === item.category_id)) {
    options.push({ value: String(item.category_id), label: item.category }); // archived since
  }

  async function save() {
    const input = {
      id: item?.id,
      direction,
      description,
      category_id: out && category ? Number(category) : null,
      amount_minor: amount!,
      frequency,
      day_of_period: frequency === "semanal" ? null : day,
      starts_on: from!,
      ends_on: to,
      active,
    };
    onSaved(await call("save_recurring", { input }));
    toast("success", "Recurrente guardado.");
    onClose();
  }
  return (
    <FormPanel
      title={item ? "Editar recurrente" : "Nuevo recurrente"}
      action="Guardar"
      disabled={!description.trim() || !amount || !from}
      onSave={save}
      onClose={onClose}
    >
      <Segmented label="Dirección" options={DIRECTIONS} value={direction} onChange={setDirection} />
      <TextField
        label="Descripción"
        value={description}
        onChange={setDescription}
        placeholder={out ? "Ej. arriendo del local" : "Ej. mantención mensual de un cliente"}
        maxLength={120}
        autoFocus
      />
      <div className="columns">
        <MoneyField label="Monto" value={amount} onChange={setAmount} />
        {out && <SelectField label="Categoría" optional value={category} onChange={setCategory} options={options} />}
      </div>
      <div className="columns">
        <SelectField label="Frecuencia" value={frequency} onChange={setFrequency} options={FREQUENCY_OPTIONS} />
        {frequency !== "semanal" && (
          <WholeField
            label="Día del mes"
            min={1}
            max={31}
            value={day}
            onChange={setDay}
            hint="Si el mes tiene menos días, se usa el último."
          />
        )}
      </div>
      <div className="columns">
        <DateField label="Desde" value={from} onChange={setFrom} />
        <DateField label="Hasta" optional value={to} onChange={setTo} />
      </div>
      <Checkbox
        label="Activo"
        hint="Si lo pausas, deja de aparecer en el calendario y en la proyección."
        checked={active}
        onChange={setActive}
      />
    </FormPanel>
  );
}
