import { AlertTriangle, Copy, FolderPlus } from "lucide-react";
import { useMemo, useState } from "react";
import { choices, formatMoney, formatQty, newKey } from "../../base";
import type { LandedCostSheet, ProductSummary } from "../../base/api";
import { call, errorText } from "../../core/backend";
import { navigate } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  Card,
  type Column,
  type LineColumn,
  Loaded,
  Notice,
  PercentField,
  Segmented,
  Table,
  Tabs,
  Totals,
  useAction,
  useLoad,
  useTyped,
} from "../../ui";
import { pesosOf } from "../catalog/pricing";
import { GoodsEditor } from "./goods-editor";
import { ScenarioForm } from "./scenario-form";
import {
  asQuotation,
  cheapestOf,
  type Goods,
  type GoodsLine,
  inCurrency,
  type LimitNote,
  limitNotes,
  MODES,
  type Plan,
  priceForMargin,
  type Scenario,
  scenarioSheet,
  startingScenarios,
  untied,
  withRates,
} from "./scenarios";
import { lastRate, readCurrencies, readRules, row, TRANSPORT_ICONS, Warnings } from "./shared";
import { costName } from "./terms";

const newLine = (product: ProductSummary | null | undefined, text: string): GoodsLine => ({
  key: newKey(),
  product_uid: product?.uid ?? null,
  sku: product?.sku ?? null,
  description: product?.name ?? text,
  qty_milli: 1000,
  unit_price_minor: 0,
});

async function readStart() {
  const rules = readRules();
  const [currencies, drills] = await Promise.all([
    readCurrencies(),
    call("search_products", { query: "taladro", limit: 1 }).catch(() => []),
  ]);
  const example = { ...newLine(drills[0], "Producto de ejemplo"), qty_milli: 200_000, unit_price_minor: 2150 };
  return { rules, example, scenarios: startingScenarios(lastRate(currencies, "USD"), rules) };
}

export function Calculator() {
  const start = useLoad(readStart, []);
  return <Loaded from={start}>{start => <Scenarios {...start} />}</Loaded>;
}

interface Costed {
  scenario: Scenario;
  sheet: LandedCostSheet;
  limits: LimitNote[];
}

const lineColumns = (currency: string, platform: boolean): LineColumn<GoodsLine>[] => [
  { kind: "text", field: "description", header: "Producto", hint: line => line.sku },
  { kind: "qty", field: "qty_milli", header: "Cantidad", width: "5.5rem" },
  {
    kind: "money",
    field: "unit_price_minor",
    header: platform ? "Precio unitario" : "FOB unitario",
    width: "7.5rem",
    currency,
  },
];

function Scenarios({ rules, example, scenarios: first }: Awaited<ReturnType<typeof readStart>>) {
  const { fields } = useTyped();
  const [plan, setPlan] = useState<Plan>({ goods: { currency: "USD", lines: [example] }, scenarios: first });
  const { goods, scenarios } = plan;
  const setScenarios = (scenarios: Scenario[]) => setPlan({ goods, scenarios });
  const [chosen, choose] = useState(0);
  const costed = withRates(scenarios).map(scenario => ({
    scenario,
    sheet: scenarioSheet(scenario, goods),
    limits: limitNotes(scenario, goods, rules),
  }));
  const current = costed[chosen]!;
  const scenario = scenarios[chosen]!;
  const { rate_e6 } = current.scenario;
  const cheapest = rate_e6 || goods.currency === "CLP" ? cheapestOf(costed) : null;
  const platform = scenario.mode === "plataforma";
  const proposed = rules.duty_ppm !== null || rules.vat_ppm !== null;
  const columns = useMemo(() => lineColumns(goods.currency, platform), [goods.currency, platform]);

  function duplicate() {
    setScenarios([...scenarios, { ...scenario, name: `${String.fromCharCode(65 + (scenarios.length % 26))} · Copia` }]);
    choose(scenarios.length);
  }
  return (
    <div ref={fields} className="stack">
      <OwnRates proposed={proposed} />
      <div className="line comex-scenarios">
        <Tabs
          label="Escenarios"
          tabs={costed.map((one, place) => ({
            value: String(place),
            label: <ScenarioTab {...one} cheapest={one === cheapest} />,
          }))}
          value={String(chosen)}
          onChange={place => choose(Number(place))}
        />
        <Button size="sm" variant="ghost" icon={Copy} onClick={duplicate}>
          Duplicar escenario
        </Button>
      </div>
      <div className="with-side comex-sides">
        <div className="stack">
          <Card
            flush
            title="Mercadería"
            actions={
              <Segmented
                bare
                label="Moneda de los precios"
                options={choices({ USD: "USD", CLP: "CLP" })}
                value={goods.currency}
                onChange={currency => setPlan(inCurrency(plan, currency, rate_e6))}
              />
            }
          >
            <GoodsEditor
              columns={columns}
              lines={goods.lines}
              onChange={lines => setPlan({ goods: { ...goods, lines: untied(lines, goods.lines) }, scenarios })}
              newLine={newLine}
            />
          </Card>
          <ScenarioForm
            key={chosen}
            scenario={scenario}
            currency={goods.currency}
            proposed={proposed}
            calculated={current.scenario}
            onChange={changed => setScenarios(scenarios.map(one => (one === scenario ? changed : one)))}
          />
        </div>
        <aside className="stack sticky">
          <Landed {...current} goods={goods} knowsLimits={rules.platform_max !== null || rules.courier_max !== null} />
          <UnitPrices lines={goods.lines} sheet={current.sheet} />
        </aside>
      </div>
      <Card flush title="Comparación de escenarios">
        <Table className="comex-comparison" columns={comparison(current, cheapest)} rows={costed} />
      </Card>
    </div>
  );
}

const OwnRates = ({ proposed }: { proposed: boolean }) => (
  <Notice title="Los porcentajes son tuyos">
    Arancel, IVA, seguro teórico y los límites de cada modalidad se ingresan según tu operación.{" "}
    {proposed
      ? "Se proponen valores ilustrativos de demostración."
      : "No hay un paquete normativo cargado: escribe los porcentajes que te indicó tu agente de aduana."}{" "}
    Es la misma calculadora de las carpetas de importación.
  </Notice>
);

function ScenarioTab({ scenario, sheet, cheapest }: Costed & { cheapest: boolean }) {
  const Icon = TRANSPORT_ICONS[scenario.transport];
  return (
    <>
      <Icon size={18} aria-hidden />
      <span>
        {scenario.name}
        <strong>{formatMoney(sheet.landed_clp)}</strong>
      </span>
      {cheapest && <Badge tone="success">Más barato</Badge>}
    </>
  );
}

function Landed({ scenario, sheet, limits, goods, knowsLimits }: Costed & { goods: Goods; knowsLimits: boolean }) {
  const platform = scenario.mode === "plataforma";

  const notional = sheet.notional_insurance_clp;
  const vat = formatMoney(sheet.vat_clp);
  return (
    <Card title="Costo puesto en bodega">
      <div className="stack tight">
        <Totals
          items={[
            { label: platform ? "Productos" : "FOB", value: formatMoney(sheet.fob_minor, goods.currency) },
            goods.currency !== "CLP" && row("En pesos", sheet.fob_clp),
            row(platform ? "+ Envío" : "+ Flete y seguro", sheet.freight_clp + sheet.insurance_clp),
            notional > 0 && row("+ Seguro teórico (solo aduana)", notional),
            row(platform ? "= Base del IVA" : "= Valor aduanero (CIF)", sheet.customs_value_clp),
            !platform && row("+ Arancel", sheet.duty_clp),
            {
              label: platform
                ? `+ IVA cobrado al pagar${sheet.vat_entered ? " (del resumen)" : ""}`
                : "IVA importación",
              value: sheet.recoverable_clp > 0 ? <s>{vat}</s> : vat,
            },
            row("+ Gastos en Chile", sheet.local_clp),
            notional > 0 && row("− Seguro teórico (no se paga)", notional),
            { ...row("Costo total", sheet.landed_clp), strong: true },
          ]}
        />
        {sheet.recoverable_clp > 0 && (
          <p className="small muted">El IVA ({vat}) igual se paga, pero lo recuperas como crédito: no suma al costo.</p>
        )}
        <Warnings notes={sheet.notes} />
        {limits.map(({ tone, text }) => (
          <Notice key={text} tone={tone} className="small">
            {text}
          </Notice>
        ))}
        {!knowsLimits && (
          <p className="small muted">
            Verifica con tu agente los montos máximos de compra por plataforma y por courier.
          </p>
        )}
        <CreateButton scenario={scenario} goods={goods} />
      </div>
    </Card>
  );
}

/** Answers what is to be told of those that could not be added. */
async function addCosts(uid: string, costs: ReturnType<typeof asQuotation>["costs"]) {
  const missing: string[] = [];
  let why = "";
  for (const input of costs) {
    await call("add_import_cost", { uid, input }).catch(problem => {
      missing.push(`${costName(input.kind)} (${formatMoney(input.amount_minor, input.currency_code)})`);
      why ||= errorText(problem);
    });
  }
  return missing.length > 0 && `${missing.join(", ")}: ${why}`;
}

function CreateButton({ scenario, goods }: { scenario: Scenario; goods: Goods }) {
  async function quote(from: Element) {
    const unreadable = from.closest(".with-side")?.querySelector<HTMLInputElement>("input:invalid");
    unreadable?.focus();
    if (unreadable) throw new Error(unreadable.validationMessage); // or its cost would silently be left out
    const { input, costs } = asQuotation(scenario, goods);
    const { uid, number } = await call("save_import", { input, uid: null });
    const missing = await addCosts(uid, costs);
    // Also when it lacks a cost: another click here would create a second one.
    navigate(`/comex/importacion/${uid}`, true);
    if (missing) throw new Error(`${number} quedó creada, pero sin ${missing}. Complétala con “Agregar costo”.`);
    return `${number} creada como cotización con los costos estimados del escenario.`;
  }
  const create = useAction(quote, { done: text => text, errorAsToast: true });
  return (
    useSession().can("comex.editar") && (
      <Button
        icon={FolderPlus}
        disabled={create.busy || goods.lines.length === 0}
        onClick={event => create.run(event.currentTarget)}
      >
        Crear importación
      </Button>
    )
  );
}

function UnitPrices({ lines, sheet }: { lines: GoodsLine[]; sheet: LandedCostSheet }) {
  const [margin_ppm, setMargin] = useState<number | null>(350_000);
  return (
    <Card title="Costo y precio por unidad">
      <div className="stack">
        <PercentField
          exact
          label="Margen que quieres ganar (sobre el precio)"
          value={margin_ppm}
          onChange={setMargin}
        />
        {lines.map(({ key, description, qty_milli }, place) => {
          const cost = pesosOf(sheet.items[place]!.unit_cost_e4);
          const price = <strong>{formatMoney(priceForMargin(cost, margin_ppm ?? 0))}</strong>;
          return (
            <div key={key} className="stack tight">
              <h3>
                {description} × {formatQty(qty_milli)}
              </h3>
              <Totals
                items={[
                  { label: "Costo unitario real", value: formatMoney(cost) },
                  { label: "Precio neto sugerido", value: price },
                ]}
              />
            </div>
          );
        })}
      </div>
    </Card>
  );
}

function comparison(current: Costed, cheapest: Costed | null): Column<Costed>[] {
  const pesos = (
    header: string,
    figure: "customs_value_clp" | "duty_clp" | "local_clp" | "landed_clp",
  ): Column<Costed> => ({ key: figure, header, align: "right", render: ({ sheet }) => formatMoney(sheet[figure]) });
  const tooLarge = (
    <AlertTriangle size={15} className="text-warning" role="img" aria-label="Supera el límite de la modalidad" />
  );
  return [
    {
      key: "name",
      header: "Escenario",
      render: one => (
        <span className="nowrap" aria-current={one === current}>
          {one.scenario.name}
        </span>
      ),
    },
    {
      key: "mode",
      header: "Cómo llega",
      render: ({ scenario, limits }) => (
        <span className="comex-way">
          {MODES[scenario.mode]}
          {limits.some(note => note.tone === "warning") && tooLarge}
        </span>
      ),
    },
    { key: "days", header: "Días", align: "right", render: ({ scenario }) => scenario.transit_days ?? "—" },
    pesos("Valor aduanero", "customs_value_clp"),
    pesos("Arancel", "duty_clp"),
    pesos("Gastos Chile", "local_clp"),
    pesos("Costo total", "landed_clp"),
    {
      key: "more",
      header: "vs. más barato",
      align: "right",
      render: one =>
        !one.scenario.is_costed ? (
          <span className="muted">Costos de ejemplo</span>
        ) : !cheapest ? (
          "—"
        ) : one === cheapest ? (
          <span className="text-success">El más barato</span>
        ) : (
          `+${formatMoney(one.sheet.landed_clp - cheapest.sheet.landed_clp)}`
        ),
    },
  ];
}
