import { type ReactNode, useState } from "react";
import { formatMoney, formatQty, todayIso } from "../../base";
import { DateField, FormDialog, type LineColumn, LineEditor } from "../../ui";

/** A line of an order or an import. */
interface Awaited {
  key: number;
  description: string;
  pending_milli: number;
  /** What a unit will enter the stock at, where the user doesn't know it already. */
  cost_minor?: number;
}

type Arrival = Awaited & { arrived_milli: number | null };

const COLUMNS: LineColumn<Arrival>[] = [
  { key: "product", header: "Producto", render: line => line.description },
  { key: "pending", header: "Pendiente", width: "6rem", align: "right", render: line => formatQty(line.pending_milli) },
  {
    key: "cost",
    header: "Costo unit.",
    width: "7rem",
    align: "right",
    render: line => formatMoney(line.cost_minor ?? 0),
  },
  { kind: "qty", field: "arrived_milli", header: "Llegó", label: "Cantidad recibida", width: "7rem", optional: true },
];
const WITHOUT_COST = COLUMNS.filter(column => !("key" in column && column.key === "cost"));

interface ArrivalsProps {
  title: string;
  action: string;
  awaited: Awaited[];
  /** The refusal for a quantity that was left empty. */
  missing: string;
  onSave(arrived: { key: number; qty_milli: number }[], date: string): Promise<void>;
  onClose(): void;
  children: ReactNode;
}

/** How much arrived of each line that is still pending; all of it, unless the user says otherwise. */
export function ArrivalsDialog({ awaited, missing, onSave, children, ...dialog }: ArrivalsProps) {
  const [date, setDate] = useState<string | null>(todayIso());
  const [lines, setLines] = useState<Arrival[]>(() =>
    awaited.filter(line => line.pending_milli > 0).map(line => ({ ...line, arrived_milli: line.pending_milli })),
  );

  async function receive() {
    const arrived = lines.map(({ key, arrived_milli }) => {
      if (arrived_milli === null) throw new Error(missing);
      return { key, qty_milli: arrived_milli };
    });
    await onSave(arrived, date ?? "");
  }
  return (
    <FormDialog once size="lg" busyAction="Registrando…" onSave={receive} {...dialog}>
      {children}
      <LineEditor
        fixed
        label="Lo que llegó"
        columns={lines.some(line => line.cost_minor !== undefined) ? COLUMNS : WITHOUT_COST}
        lines={lines}
        onChange={setLines}
        lineName={line => line.description}
      />
      <div className="document-dates">
        <DateField label="Fecha de recepción" value={date} onChange={setDate} />
      </div>
    </FormDialog>
  );
}
