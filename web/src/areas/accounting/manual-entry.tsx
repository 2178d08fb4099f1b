import { useMemo, useState } from "react";
import { formatMoney, newKey } from "../../base";
import { call } from "../../core/backend";
import {
  Badge,
  Card,
  DateField,
  FormPanel,
  type LineColumn,
  LineEditor,
  Loaded,
  TextField,
  useLoad,
  useToast,
} from "../../ui";
import { accountChoices, oneSided, sideTotal } from "./entries";

interface Line {
  key: number;
  account_code: string;
  debit_minor: number | null;
  credit_minor: number | null;
  memo: string;
}

const blank = (): Line => ({ key: newKey(), account_code: "", debit_minor: null, credit_minor: null, memo: "" });
const written = (line: Line) => !!(line.account_code || line.debit_minor || line.credit_minor);

export function ManualEntry(props: { date: string; onSaved(date: string): void; onClose(): void }) {
  const toast = useToast();
  const accounts = useLoad(() => call("ledger_accounts", {}), []);
  const [date, setDate] = useState<string | null>(props.date);
  const [description, setDescription] = useState("");
  const [lines, setLines] = useState(() => [blank(), blank()]);
  const debit = sideTotal(lines, "debit_minor");
  const credit = sideTotal(lines, "credit_minor");
  const fixed = lines.length <= 2;

  const columns = useMemo((): LineColumn<Line>[] => {
    const options = [{ value: "", label: "Elige una cuenta…" }, ...accountChoices(accounts.data ?? [])];
    return [
      { kind: "select", field: "account_code", header: "Cuenta", options },
      { kind: "money", field: "debit_minor", header: "Debe", width: "8.5rem", optional: true },
      { kind: "money", field: "credit_minor", header: "Haber", width: "8.5rem", optional: true },
      { kind: "text", field: "memo", header: "Detalle", width: "10rem" },
    ];
  }, [accounts.data]);
  const before = (line: Line) => lines.find(old => old.key === line.key);

  const save = async () => {
    const kept = lines.filter(written);
    if (kept.length >= 2) setLines(kept); // so that the line that a refusal names is the one that is shown there
    const entry = await call("add_manual_entry", {
      input: {
        date: date ?? "",
        description,
        lines: kept.map(({ account_code, debit_minor, credit_minor, memo }) => ({
          account_code,
          debit_minor: debit_minor ?? 0,
          credit_minor: credit_minor ?? 0,
          memo,
        })),
      },
    });
    toast("success", `Asiento ${entry.reference} registrado.`);
    props.onSaved(entry.date);
    props.onClose();
  };

  return (
    <FormPanel
      title="Nuevo asiento manual"
      subtitle="Para lo que no nace de un documento: aportes, préstamos, depreciación, ajustes de tu contador."
      action="Registrar asiento"
      width={860}
      disabled={debit <= 0 || debit !== credit}
      onSave={save}
      onClose={props.onClose}
    >
      <div className="entry-head">
        <DateField label="Fecha" value={date} onChange={setDate} />
        <TextField label="Glosa" value={description} onChange={setDescription} maxLength={200} autoFocus />
      </div>
      <Loaded from={accounts}>
        {() => (
          <Card flush>
            <LineEditor
              label="Líneas del asiento"
              columns={columns}
              lines={lines}
              onChange={next => setLines(next.map(line => oneSided(line, before(line))))}
              lineName={line => `línea ${lines.indexOf(line) + 1}`}
              blank={blank}
              fixed={fixed}
              foot={<Sums debit={debit} credit={credit} rest={fixed ? 1 : 2} />}
            />
          </Card>
        )}
      </Loaded>
    </FormPanel>
  );
}

const Sums = ({ debit, credit, rest }: { debit: number; credit: number; rest: number }) => (
  <tr>
    <td>Total</td>
    <td className="right">{formatMoney(debit)}</td>
    <td className="right">{formatMoney(credit)}</td>
    <td colSpan={rest}>
      {debit !== credit ? (
        <Badge tone="danger">Diferencia {formatMoney(Math.abs(debit - credit))}</Badge>
      ) : (
        debit > 0 && <Badge tone="success">Cuadra</Badge>
      )}
    </td>
  </tr>
);
