import { Calculator } from "lucide-react";
import { currencyDecimals, formatMoney, sameFigure } from "../../base";
import type { CostSheet } from "../../base/api";
import { call } from "../../core/backend";
import {
  Button,
  Checkbox,
  field,
  figure,
  MoneyField,
  Notice,
  QtyField,
  RateField,
  SelectField,
  Totals,
  useLoad,
  writes,
} from "../../ui";
import { costSheetTotals, EMPTY_COST_SHEET, isUsed } from "./pricing";

interface CostsWithVatProps {
  value: boolean;
  onChange(value: boolean): void;
}

/** Above lines whose costs are copied from a document. */
export const CostsWithVat = (field: CostsWithVatProps) => <Checkbox label="Los costos incluyen IVA" {...field} />;

/** Below a cost that was typed with its VAT. */
export const netNote = (net: number) => `${formatMoney(net)} neto`;

interface CostFieldProps {
  cost: number | null;
  /** Open as long as there is one; used, it makes the cost. */
  sheet: CostSheet | null;
  stored: CostSheet | null;
  unit: string;
  rate: number | null;
  /** Purchases and adjustments make it. */
  fixed?: boolean;
  hint?: string;
  onChange(change: { cost?: number | null; sheet?: CostSheet | null }): void;
}

export function CostField(props: CostFieldProps) {
  const { cost, sheet, stored, unit, rate, fixed, onChange } = props;
  const {
    hint = rate === null ? "Lo que te cuesta a ti" : "Lo que te cuesta a ti. Con boleta, el IVA es parte del costo",
  } = props;
  const label = rate === null ? "Costo" : "Costo (sin IVA)";
  if (fixed) {
    const hint =
      "El promedio de lo que tienes: lo mueven tus compras. Si una tiene mal su costo, anúlala y regístrala de " +
      "nuevo. Si está mal el costo con que empezaste, anula todas las de este producto, corrígelo aquí y regístralas " +
      "de nuevo." +
      (stored ? " Tiene una hoja de costo guardada como referencia." : "");
    return <MoneyField label={label} disabled hint={hint} value={cost} onChange={() => {}} />;
  }
  return (
    <div className="stack tight">
      <MoneyField
        label={label}
        disabled={!!sheet}
        value={cost}
        onChange={cost => onChange({ cost })}
        hint={sheet ? "Calculado con el costo avanzado" : hint}
      />
      <div>
        <Button
          variant={sheet ? "subtle" : "ghost"}
          size="sm"
          icon={Calculator}
          aria-expanded={!!sheet}
          onClick={writes(() => onChange(sheet ? { sheet: null, cost } : { sheet: stored ?? EMPTY_COST_SHEET }))}
        >
          Costo avanzado (dólar, transporte, mano de obra…)
        </Button>
      </div>
      {sheet && <CostSheetForm sheet={sheet} unit={unit} rate={rate} onChange={sheet => onChange({ sheet })} />}
    </div>
  );
}

interface CostSheetFormProps {
  sheet: CostSheet;
  unit: string;
  rate: number | null;
  onChange(sheet: CostSheet): void;
}

function CostSheetForm({ sheet, unit, rate, onChange }: CostSheetFormProps) {
  const currencies = useLoad(() => call("currencies"), []).data ?? [];
  const { currency } = sheet;
  const foreign = currency !== "CLP";
  const chosen = currencies.find(known => known.code === currency);
  const change = (changed: Partial<CostSheet>) => onChange({ ...sheet, ...changed });
  const amount = (key: keyof CostSheet & `${string}_minor`, label: string, hint?: string) => (
    <MoneyField label={label} hint={hint} {...figure(sheet, change, key)} />
  );
  const choose = (code: string) => {
    const rate = code === "CLP" ? 0 : (currencies.find(known => known.code === code)?.last_rate_e6 ?? 0);
    const purchase_minor = sameFigure(sheet.purchase_minor, currency, code);
    change({ currency: code, currency_digits: currencyDecimals(code), fx_rate_e6: rate, purchase_minor });
  };
  const codes = chosen ? currencies : [...currencies, { code: currency, name: currency }];

  return (
    <div className="box stack">
      <div className="columns">
        <SelectField
          label="Moneda de compra"
          value={currency}
          onChange={choose}
          options={codes.map(({ code, name }) => ({ value: code, label: code === name ? code : `${code} · ${name}` }))}
        />
        <MoneyField
          key={currency}
          label="Valor de compra"
          hint={foreign ? "Del lote completo" : "Del lote completo, en pesos"}
          currency={currency}
          {...figure(sheet, change, "purchase_minor")}
        />
        {foreign && (
          <RateField
            label={`Tipo de cambio (pesos por 1 ${currency})`}
            {...figure(sheet, change, "fx_rate_e6")}
            hint={
              chosen?.last_rate_date
                ? "Sugerido desde Configuración → Monedas; puedes cambiarlo."
                : "Anótalo del día de la compra."
            }
          />
        )}
        {amount("freight_minor", "Transporte o flete")}
        {amount("shipping_minor", "Envío o despacho")}
        {amount("labor_minor", "Mano de obra", "Armado, fabricación, horas")}
        {amount("other_minor", "Otros", "Embalaje, comisiones, aduana…")}
        <QtyField
          label="Unidades de este lote"
          suffix={unit}
          hint="Los montos se reparten entre ellas"
          {...figure(sheet, change, "units_milli")}
        />
      </div>
      {rate !== null && (
        <Checkbox
          label="Los montos en pesos incluyen IVA"
          hint="Se llevan a neto (la mano de obra no lleva IVA)."
          {...field(sheet, change, "pesos_include_tax")}
        />
      )}
      {isUsed(sheet) && <CostSummary sheet={sheet} unit={unit} rate={rate} />}
    </div>
  );
}

function CostSummary({ sheet, unit, rate }: { sheet: CostSheet; unit: string; rate: number | null }) {
  const totals = costSheetTotals(sheet, rate);
  const row = (label: string, value: number) => value > 0 && { label, value: formatMoney(value) };
  return (
    <>
      <Totals
        items={[
          row(sheet.currency === "CLP" ? "Compra" : `Compra en pesos (${sheet.currency})`, totals.purchase_clp),
          row("Transporte", totals.freight_clp),
          row("Envío", totals.shipping_clp),
          row("Mano de obra", totals.labor_clp),
          row("Otros", totals.other_clp),
          { label: "Total del lote", value: formatMoney(totals.total_clp) },
          { label: `Costo por ${unit}`, value: formatMoney(totals.unit_cost_clp), strong: true },
        ]}
      />
      {totals.notes.map(note => (
        <Notice key={note} tone="warning">
          {note}
        </Notice>
      ))}
    </>
  );
}
