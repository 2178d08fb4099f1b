import { Plus, Trash2 } from "lucide-react";
import { atRate, formatMoney, groupDigits, monthName, sumOf } from "../../base";
import type { DerivedLine, F22Inputs, F22Line, F22View, PpmMonth, Registers } from "../../base/api";
import {
  Badge,
  Button,
  Card,
  figure,
  IconButton,
  MoneyField,
  ReadjustmentField,
  SelectField,
  Table,
  TextField,
  TwoLines,
  useRowKeys,
} from "../../ui";
import { withAmount } from "./codes";
import { CodeLine } from "./drafts";
import { BOX_17, BOXES_18_TO_20 } from "./f22";

/** The year as it is with what the user has typed. */
export interface Year {
  view: F22View;
  change(change: Partial<F22Inputs>): void;
}

const BOX_17_OPTIONS = BOX_17.map(({ code, label }) => ({ value: String(code), label: `${code} · ${label}` }));

const BOX_17_TOTALS = [
  { code: 1410, label: "Total ingresos" },
  { code: 1430, label: "Total egresos" },
  { code: 1729, label: "Base antes del incentivo" },
  { code: 1432, label: "Incentivo al ahorro 14 E" },
  { code: 1440, label: "Base imponible" },
];

const CodeCell = ({ code }: { code: number }) => (
  <td>
    <span className="tax-code">{code}</span>
  </td>
);

export function Box17Card(year: Year) {
  const { view, change } = year;
  const { extra, incentive } = view.inputs;
  const keys = useRowKeys(extra.length);
  const replace = (place: number, by: F22Line[]) =>
    change({ extra: extra.flatMap((line, at) => (at === place ? by : line)) });
  const remove = (place: number) => {
    keys.splice(place, 1);
    replace(place, []);
  };
  return (
    <Card
      title="Recuadro 17 · lo que entró y salió en el año"
      subtitle="Ingresos cobrados y egresos pagados, sin IVA. Puedes cambiar un monto: queda marcado como ajustado."
    >
      <div className="stack">
        <table className="table tax-table">
          <thead>
            <tr>
              <th>Código</th>
              <th>Partida</th>
              <th className="right">Según ORVANE</th>
              <th className="right">Usado</th>
            </tr>
          </thead>
          <tbody>
            {view.derived.map(line => (
              <DerivedRow key={line.code} line={line} {...year} />
            ))}
            {extra.map((line, place) => (
              <AddedRow
                key={keys[place]}
                line={line}
                onChange={next => replace(place, [next])}
                onRemove={() => remove(place)}
              />
            ))}
            <TaxesPaidRow {...year} />
            <ReadjustmentRow {...year} />
          </tbody>
          <tfoot>
            {BOX_17_TOTALS.filter(({ code }) => code !== 1432 || incentive).map(({ code, label }) => (
              <tr key={code}>
                <CodeCell code={code} />
                <td colSpan={2}>{label}</td>
                <td className="right">{formatMoney(view.result.codes[code] ?? 0)}</td>
              </tr>
            ))}
          </tfoot>
        </table>
        <div>
          <Button
            variant="subtle"
            size="sm"
            icon={Plus}
            className="tax-add"
            onClick={() => change({ extra: [...extra, { code: 1426, amount: 0, label: null }] })}
          >
            Agregar partida (pérdida de arrastre, rentas extranjeras, relacionadas…)
          </Button>
        </div>
      </div>
    </Card>
  );
}

function DerivedRow({ line, view, change }: Year & { line: DerivedLine }) {
  const { code, label, count, source, amount, used, overridden } = line;
  return (
    <tr>
      <CodeCell code={code} />
      <td>
        <TwoLines main={label} sub={count > 0 ? `${groupDigits(count)} documento(s) · ${source}` : source} />
      </td>
      <td className="right">{formatMoney(amount)}</td>
      <td>
        <MoneyField
          aria-label={`Usado en el código ${code}`}
          className={overridden ? "adjusted" : undefined}
          title={overridden ? "Ajustado: bórralo para volver al monto de ORVANE" : undefined}
          placeholder={formatMoney(amount)}
          value={overridden ? used : null}
          onChange={typed => change({ overrides: withAmount(view.inputs.overrides, code, typed) })}
        />
      </td>
    </tr>
  );
}

const TaxesPaidRow = ({ view, change }: Year) => (
  <tr>
    <CodeCell code={1422} />
    <td colSpan={2}>
      <TwoLines
        main="Impuesto a la renta, multas e intereses fiscales pagados"
        sub={
          "Se rebajan como egreso y se vuelven a agregar (código 1431). " +
          "Si ya están en Gastos, réstalas del código 1424."
        }
      />
    </td>
    <td>
      <MoneyField aria-label="Código 1422" placeholder="$0" {...figure(view.inputs, change, "art21")} />
    </td>
  </tr>
);

/** Without it the rows would not add up to the total of income. */
function ReadjustmentRow({ view }: Year) {
  const gained = (view.result.codes[36] ?? 0) - sumOf(view.ppm, month => month.amount ?? 0);
  if (gained === 0) return null;
  return (
    <tr>
      <CodeCell code={1588} />
      <td colSpan={2}>
        <TwoLines main="Reajuste de los PPM" sub="Lo que suman los factores de más abajo también es un ingreso" />
      </td>
      <td className="right">{formatMoney(gained)}</td>
    </tr>
  );
}

function AddedRow({ line, onChange, onRemove }: { line: F22Line; onChange(line: F22Line): void; onRemove(): void }) {
  return (
    <tr>
      <td>
        <IconButton icon={Trash2} label="Quitar" onClick={onRemove} />
      </td>
      <td colSpan={2}>
        <div className="tax-added">
          <SelectField
            aria-label="Código de la partida"
            options={BOX_17_OPTIONS}
            value={String(line.code)}
            onChange={code => onChange({ ...line, code: Number(code) })}
          />
          <TextField
            aria-label="Detalle"
            placeholder="Detalle"
            value={line.label ?? ""}
            onChange={label => onChange({ ...line, label: label || null })}
          />
        </div>
      </td>
      <td>
        <MoneyField
          aria-label="Monto de la partida"
          placeholder="$0"
          value={line.amount || null}
          onChange={amount => onChange({ ...line, amount: amount ?? 0 })}
        />
      </td>
    </tr>
  );
}

export function PpmCard({ view, change }: Year) {
  const name = ({ period }: PpmMonth) => monthName(period);
  const typed = (key: "ppm_overrides" | "ppm_factors", { period }: PpmMonth) => ({
    value: view.inputs[key][period.slice(5)] ?? null,
    onChange: (value: number | null) => change({ [key]: withAmount(view.inputs[key], period.slice(5), value) }),
  });
  return (
    <Card
      title="Pagos provisionales mensuales (PPM)"
      subtitle="Vienen de los F29 que marcaste como declarados. Cada uno se reajusta con el factor que publica el SII."
    >
      <Table
        className="tax-table"
        rows={view.ppm}
        columns={[
          {
            key: "month",
            header: "Mes",
            render: month => (
              <span className="line">
                <span className="tax-month">{name(month)}</span>
                {month.source === "declarado" && <Badge tone="success">F29 declarado</Badge>}
              </span>
            ),
          },
          {
            key: "paid",
            header: "PPM pagado",
            align: "right",
            width: "8.5rem",
            render: month => (
              <MoneyField
                aria-label={`PPM pagado en ${name(month)}`}
                placeholder={month.declared === null ? "—" : formatMoney(month.declared)}
                {...typed("ppm_overrides", month)}
              />
            ),
          },
          {
            key: "factor",
            header: "Factor",
            align: "right",
            width: "7rem",
            render: month => (
              <ReadjustmentField
                aria-label={`Factor de ${name(month)}`}
                placeholder="1,000"
                {...typed("ppm_factors", month)}
              />
            ),
          },
          {
            key: "readjusted",
            header: "Reajustado",
            align: "right",
            width: "7rem",
            render: ({ amount, factor_e6 }) =>
              amount === null ? "—" : formatMoney(atRate(amount, factor_e6 || 1_000_000)),
          },
        ]}
        foot={
          <tr>
            <td colSpan={3}>Total reajustado (código 36)</td>
            <td className="right">{formatMoney(view.result.codes[36] ?? 0)}</td>
          </tr>
        }
      />
    </Card>
  );
}

const BALANCES: { key: keyof Registers; label: string; hint?: string }[] = [
  { key: "cpts_initial", label: "CPTS inicial (1545 del año anterior)" },
  { key: "capital_historic", label: "Capital aportado histórico (1494)" },
  {
    key: "withdrawals",
    label: "Retiros de los dueños en el año",
    hint: "Lo que sacaron como dueños, aparte del sueldo empresarial",
  },
  { key: "rai_initial", label: "RAI del año anterior (1484)" },
  { key: "rex_initial", label: "REX inicial (1487 del año anterior)" },
  { key: "rex_increase", label: "REX: aumentos del año" },
  { key: "rex_final", label: "REX al término del año (1493)" },
  { key: "dividends_received", label: "Dividendos o retiros percibidos (1726)" },
  { key: "foreign_tax_credit_final", label: "Crédito exterior contra impuestos finales (1379)" },
];

export function BalancesCard({ view, change }: Year) {
  const { registers } = view.inputs;
  const set = (part: Partial<Registers>) => change({ registers: { ...registers, ...part } });
  return (
    <Card title="Saldos del F22 anterior y movimientos del año" subtitle="Se ingresan una vez al año.">
      <div className="in-pairs">
        {BALANCES.map(({ key, ...texts }) => (
          <MoneyField key={key} {...texts} {...figure(registers, set, key)} />
        ))}
      </div>
    </Card>
  );
}

export function CapitalCard({ view }: Year) {
  const { codes } = view.result;
  const filled = BOXES_18_TO_20.filter(({ code }) => codes[code]);
  return (
    <Card title="Recuadros 18, 19 y 20">
      {filled.length === 0 && <p className="muted">Ingresa los saldos del F22 anterior para calcularlos.</p>}
      <dl className="tax-codes">
        {filled.map(({ code, label }) => (
          <CodeLine key={code} code={code} label={label} strong={[1545, 1500, 1484].includes(code)}>
            {formatMoney(codes[code]!)}
          </CodeLine>
        ))}
      </dl>
    </Card>
  );
}
