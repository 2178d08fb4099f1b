import { createContext, type ReactNode, useContext, useDeferredValue, useMemo, useState } from "react";
import {
  choices,
  currencyDecimals,
  formatDate,
  formatMoney,
  formatPpm,
  newKey,
  sameFigure,
  todayIso,
} from "../../base";
import type {
  CurrencyRow,
  ImportDetail,
  ImportGoods,
  IncotermInfo,
  LandedCostSheet,
  ProductSummary,
} from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import {
  Card,
  Checkbox,
  DateField,
  EditorPage,
  field,
  type LineColumn,
  Loaded,
  MoneyField,
  Notice,
  PercentField,
  RateField,
  SelectField,
  TextArea,
  TextField,
  Totals,
  useLoad,
  useToast,
} from "../../ui";
import { pesosOf } from "../catalog/pricing";
import { readSupplier, type Supplier } from "../purchases/supplier-choice";
import { SupplierPicker } from "../suppliers/supplier-picker";
import { GoodsEditor, ProductChoice } from "./goods-editor";
import { sheetOfImport } from "./landed-cost";
import type { Rules } from "./scenarios";
import { lastRate, readCurrencies, readRules, useFieldsInCurrency, useRates, Warnings } from "./shared";
import { basisChoices, TRANSPORTS } from "./terms";

interface Opened {
  /** The import that is being changed. */
  stored: ImportDetail | null;
  supplier: Supplier | null;
  currencies: CurrencyRow[];
  incoterms: IncotermInfo[];
  rules: Rules;
}

export default function ImportEditorPage({ uid }: { uid?: string }) {
  const opened = useLoad(async (): Promise<Opened> => {
    const stored = uid ? await call("import", { uid }) : null;
    const [supplier, currencies, incoterms] = await Promise.all([
      readSupplier(stored?.supplier_uid ?? undefined, stored?.supplier_name ?? undefined),
      readCurrencies(),
      call("incoterms").catch(() => []),
    ]);
    return { stored, supplier, currencies, incoterms, rules: readRules() };
  }, [uid]);
  const tooLate = (
    <Notice tone="warning" title="Ya no se puede editar">
      Esta importación tiene mercadería recibida o está cerrada. Puedes seguir registrando sus costos desde la carpeta.
    </Notice>
  );
  return (
    <Loaded from={opened}>{data => (data.stored?.editable === false ? tooLate : <ImportEditor {...data} />)}</Loaded>
  );
}

/** All of the form but the supplier and the lines. */
const formOf = ({ stored, currencies, rules }: Opened) => ({
  incoterm: stored ? (stored.incoterm ?? "") : "FOB",
  transport_mode: stored?.transport_mode ?? "maritimo",
  origin_country: stored?.origin_country ?? "",
  origin_port: stored?.origin_port ?? "",
  destination_port: stored?.destination_port ?? "",
  currency_code: stored?.currency_code ?? "USD",
  rate_e6: stored ? stored.rate_e6 : lastRate(currencies, "USD"),
  purchase_date: stored?.purchase_date ?? null,
  production_eta: stored?.production_eta ?? null,
  shipment_date: stored?.shipment_date ?? null,
  eta: stored?.eta ?? null,
  arrival_date: stored?.arrival_date ?? null,
  allocation_basis: stored?.allocation_basis ?? "valor",
  vat_ppm: stored ? stored.vat_ppm : rules.vat_ppm,
  vat_recoverable: stored?.vat_recoverable ?? true,
  notional_insurance_ppm: stored?.notional_insurance_ppm ?? null,
  transport_freight_minor: stored?.transport_freight_minor ?? null,
  notes: stored?.notes ?? "",
});
type Form = ReturnType<typeof formOf>;

interface Line extends ImportGoods {
  key: number;
  product_uid: string | null;
  sku: string | null;
  description: string;
  hs_code: string;
}

const newLine = (product: ProductSummary | null, text: string, rules: Rules): Line => ({
  key: newKey(),
  product_uid: product?.uid ?? null,
  sku: product?.sku ?? null,
  description: product?.name ?? text,
  qty_milli: 1000,
  unit_price_minor: 0,
  weight_g: null,
  volume_cm3: null,
  duty_ppm: rules.duty_ppm,
  hs_code: "",
});

/** The prices are kept as they were typed, so that passing over CLP in the list of currencies loses no cents. */
function useLines(stored: ImportDetail | null, currency: string) {
  const [typed, setTyped] = useState(() => ({
    currency,
    lines: (stored?.items ?? []).map((item): Line => ({ ...item, key: newKey(), hs_code: item.hs_code ?? "" })),
  }));
  const repriced = (line: Line) => ({
    ...line,
    unit_price_minor: sameFigure(line.unit_price_minor, typed.currency, currency),
  });
  const lines = typed.currency === currency ? typed.lines : typed.lines.map(repriced);
  return [lines, (lines: Line[]) => setTyped({ currency, lines })] as const;
}

function ImportEditor(opened: Opened) {
  const { stored, currencies, rules } = opened;
  const toast = useToast();
  const [supplier, setSupplier] = useState(opened.supplier);
  const [form, set] = useFieldsInCurrency(() => formOf(opened), "transport_freight_minor");
  const currency = form.currency_code;
  const [lines, setLines] = useLines(stored, currency);
  const currency_decimals = currencies.find(({ code }) => code === currency)?.decimals ?? currencyDecimals(currency);
  const sheet = sheetOfImport({ ...form, currency_decimals }, lines, stored?.costs ?? []);
  const columns = useMemo(() => lineColumns(currency), [currency]);

  async function save() {
    const empty = lines.find(line => line.qty_milli <= 0);
    if (empty) throw new Error(`Revisa la cantidad de “${empty.description}”.`);
    const { uid, number } = await call("save_import", {
      input: { ...form, supplier_uid: supplier?.uid, items: lines },
      uid: stored?.uid,
    });
    toast(
      "success",
      stored ? `${number} actualizada.` : `${number} creada. Ahora agrega sus costos (flete, seguro, agente…).`,
    );
    navigate(`/comex/importacion/${uid}`, true);
  }

  return (
    <EditorPage
      back={
        stored
          ? { label: stored.number, to: `/comex/importacion/${stored.uid}` }
          : { label: "Comercio exterior", to: "/comex" }
      }
      title={stored ? `Editar ${stored.number}` : "Nueva importación"}
      subtitle="Parte como cotización: compárala, ajústala y confírmala cuando hagas el pedido."
      action={stored ? "Guardar cambios" : "Crear importación"}
      onSave={save}
      disabled={lines.length === 0}
      side={<Preview sheet={sheet} currency={currency} editing={!!stored} />}
    >
      <Card title="Proveedor y logística">
        <div className="stack">
          <SupplierPicker
            label="Proveedor en el extranjero"
            supplier={supplier}
            onChange={setSupplier}
            autoFocus={!stored}
          />
          <Logistics {...opened} form={form} set={set} />
        </div>
      </Card>
      <Card title="Moneda e impuestos">
        <Taxes {...opened} form={form} set={set} />
      </Card>
      <Card
        flush
        className="comex-lines"
        title="Productos"
        subtitle={
          `Precio unitario en ${currency} según la factura del proveedor (${form.incoterm || "sin Incoterm"}). ` +
          "Peso por unidad para repartir el flete."
        }
      >
        <UnitCosts value={new Map(lines.map((line, place) => [line.key, sheet.items[place]!.unit_cost_e4]))}>
          <GoodsEditor
            columns={columns}
            lines={lines}
            onChange={setLines}
            newLine={(product, text) => newLine(product, text, rules)}
          />
        </UnitCosts>
      </Card>
      <div className="columns">
        <Card title="Notas">
          <TextArea label="Observaciones" optional {...field(form, set, "notes")} />
        </Card>
        <Dates form={form} set={set} />
      </div>
    </EditorPage>
  );
}

interface PartProps extends Opened {
  form: Form;
  set(change: Partial<Form>): void;
}

function Logistics({ form, set, incoterms, stored }: PartProps) {
  const byAir = form.transport_mode === "aereo";
  const bySea = form.transport_mode === "maritimo";
  const term = incoterms.find(({ code }) => code === form.incoterm)?.content;
  return (
    <div className="columns">
      <SelectField
        label="Incoterm"
        {...field(form, set, "incoterm")}
        options={[
          { value: "", label: "Sin indicar" },
          ...incoterms.map(({ code, name }) => ({ value: code, label: `${code} · ${name}` })),
        ]}
      />
      <SelectField label="Transporte" options={choices(TRANSPORTS)} {...field(form, set, "transport_mode")} />
      <TextField label="País de origen" placeholder="Ej. China" {...field(form, set, "origin_country")} />
      <TextField
        label={byAir ? "Aeropuerto de origen" : "Puerto o ciudad de origen"}
        optional
        {...field(form, set, "origin_port")}
      />
      <TextField
        label={byAir ? "Aeropuerto de destino" : "Puerto de destino"}
        optional
        placeholder={bySea ? "Ej. San Antonio" : undefined}
        {...field(form, set, "destination_port")}
      />
      <DateField
        ahead
        label="Llegada estimada (ETA)"
        hint={stored?.eta && !form.eta && `Sin otra fecha, sigue siendo el ${formatDate(stored.eta)}.`}
        {...field(form, set, "eta")}
      />
      {term && (
        <p className="box wide small">
          <strong>{form.incoterm}:</strong> {term.nota}{" "}
          {term.transporte === "maritimo" && !bySea && (
            <span className="text-warning">Este Incoterm es para transporte marítimo.</span>
          )}
        </p>
      )}
    </div>
  );
}

function Taxes({ form, set, currencies, rules, stored }: PartProps) {
  const currency = form.currency_code;
  const recorded = currencies.find(({ code }) => code === currency)?.last_rate_date;
  const rateHint = recorded
    ? `Último registrado (${formatDate(recorded)}) en Configuración → Monedas.`
    : `Pesos chilenos por 1 ${currency}.`;
  const notionalHint =
    rules.notional_ppm === null
      ? "Pregúntale a tu agente el porcentaje."
      : `Demostración: ${formatPpm(rules.notional_ppm, 2)}.`;
  const rateIn = useRates(code => (code === "CLP" ? null : lastRate(currencies, code)));
  const chooseCurrency = (code: string) => set({ currency_code: code, rate_e6: rateIn(form, code) });
  return (
    <div className="columns">
      <SelectField
        label="Moneda"
        options={currencies.length ? currencies.map(({ code }) => code) : ["USD", "CLP"]}
        value={currency}
        onChange={chooseCurrency}
      />
      {currency !== "CLP" && (
        <RateField
          label="Tipo de cambio"
          hint={`${rateHint} Usa el que te indique tu agente para la declaración.`}
          {...field(form, set, "rate_e6")}
        />
      )}
      <SelectField
        label="Repartir los costos"
        hint="Criterio para flete y gastos entre los productos. Cada costo puede tener el suyo."
        options={basisChoices(stored?.allocation_basis ?? null)}
        {...field(form, set, "allocation_basis")}
      />
      <div className="stack tight wide">
        <PercentField
          exact
          label="IVA de importación"
          optional
          hint="Para estimar. El monto real de la declaración lo reemplaza."
          {...field(form, set, "vat_ppm")}
        />
        <Checkbox
          label="Recupero el IVA como crédito"
          hint="Si lo recuperas, no suma al costo del producto."
          {...field(form, set, "vat_recoverable")}
        />
      </div>
      <PercentField
        exact
        className="wide"
        label="Seguro teórico (si no contrataste seguro)"
        optional
        hint={
          "% del valor de la mercadería que la aduana agrega al valor aduanero cuando no hay seguro. " +
          `No se paga ni suma al costo; sí sube el IVA y los derechos. ${notionalHint}`
        }
        {...field(form, set, "notional_insurance_ppm")}
      />
      <MoneyField
        className="wide"
        label={`Flete según el AWB o BL (${currency})`}
        currency={currency}
        hint={
          "Solo si la factura trae el flete incluido (CPT, CFR) y el documento de transporte muestra otro: " +
          "Aduanas declara ese flete y la diferencia pasa a la mercadería."
        }
        {...field(form, set, "transport_freight_minor")}
      />
    </div>
  );
}

const Dates = ({ form, set }: Omit<PartProps, keyof Opened>) => (
  <Card title="Fechas" subtitle="Se completan solas al avanzar de etapa.">
    <div className="columns">
      <DateField label="Fecha de compra" optional max={todayIso()} {...field(form, set, "purchase_date")} />
      <DateField
        label={`Embarque (${TRANSPORTS[form.transport_mode].toLowerCase()})`}
        optional
        {...field(form, set, "shipment_date")}
      />
    </div>
  </Card>
);

// One key can move the unit cost of every line.
// Those follow the key and the preview, and only their cells are drawn again.
const UnitCostsContext = createContext(new Map<number, number>());
const UnitCosts = ({ value, children }: { value: Map<number, number>; children: ReactNode }) => (
  <UnitCostsContext value={useDeferredValue(value)}>{children}</UnitCostsContext>
);
const UnitCost = ({ line }: { line: number }) => formatMoney(pesosOf(useContext(UnitCostsContext).get(line) ?? 0));

const lineColumns = (currency: string): LineColumn<Line>[] => [
  {
    kind: "text",
    field: "description",
    header: "Producto",
    hint: (line, change) =>
      line.product_uid ? (
        line.sku
      ) : (
        <>
          <span className="text-warning">Sin producto: no entrará a bodega.</span>{" "}
          <ProductChoice
            text={line.description}
            onPick={({ uid, sku, name }) => change({ product_uid: uid, sku, description: name })}
          />
        </>
      ),
  },
  { kind: "qty", field: "qty_milli", header: "Cantidad", wrong: line => line.qty_milli <= 0 },
  { kind: "money", field: "unit_price_minor", header: "Precio unit.", currency },
  { kind: "qty", field: "weight_g", header: "Peso (kg)", placeholder: "—", optional: true },
  { kind: "percent", field: "duty_ppm", header: "Arancel", placeholder: "0", optional: true },
  { kind: "text", field: "hs_code", header: "Partida", placeholder: "—" },
  { key: "unit", header: "Costo unit.", align: "right", render: line => <UnitCost line={line.key} /> },
];

function Preview({ sheet, currency, editing }: { sheet: LandedCostSheet; currency: string; editing: boolean }) {
  const carriage = sheet.freight_clp + sheet.insurance_clp;
  const expenses = sheet.local_clp + sheet.vat_in_cost_clp;
  return (
    <Card title="Vista previa">
      <div className="stack tight">
        <Totals
          items={[
            { label: "Mercadería", value: formatMoney(sheet.fob_minor, currency) },
            { label: "En pesos", value: formatMoney(sheet.fob_clp) },
            carriage > 0 && { label: "+ Flete internacional y seguro", value: formatMoney(carriage) },
            { label: "+ Derechos", value: formatMoney(sheet.duty_clp) },
            expenses > 0 && { label: "+ Gastos", value: formatMoney(expenses) },
            { label: "Costo en bodega", value: formatMoney(sheet.landed_clp), strong: true },
          ]}
        />
        <p className="small muted">
          {editing
            ? "Incluye los costos ya registrados en la carpeta."
            : "Al crearla, agrega flete, seguro, agente y demás costos en la carpeta."}
        </p>
        <Warnings notes={sheet.notes} />
      </div>
    </Card>
  );
}
