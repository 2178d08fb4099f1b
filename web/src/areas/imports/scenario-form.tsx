import { choices, plainDecimal } from "../../base";
import {
  Card,
  Checkbox,
  field,
  MoneyField,
  PercentField,
  RateField,
  Segmented,
  SelectField,
  TextField,
  WholeField,
} from "../../ui";
import { COST_FIGURES, type Figure, MODES, type Mode, type Scenario, withMode } from "./scenarios";
import { TRANSPORTS } from "./terms";

const DESCRIPTIONS: Record<Mode, string> = {
  agente:
    "Declaración de importación (DIN) con agente: " +
    "arancel e IVA sobre el valor aduanero, más los gastos del agente, puerto y transporte.",
  courier:
    "Envío rápido por una empresa de courier internacional: " +
    "ella hace el despacho simplificado y cobra un cargo por el trámite. " +
    "Pagas arancel e IVA sobre el valor aduanero.",
  plataforma:
    "Compra en una plataforma de venta internacional: " +
    "ella cobra el IVA sobre el producto más el envío al pagar, y no hay arancel.",
};
const INSURANCES = choices({
  contratado: "Contratado (es costo)",
  teorico: "Sin seguro: seguro teórico",
  ninguno: "No considerar",
});

interface ScenarioFormProps {
  scenario: Scenario;
  onChange(scenario: Scenario): void;
  /** Of the prices and the freight. */
  currency: string;
  /** The rates came with the demonstration. */
  proposed: boolean;
  /** With the rates that it takes from other scenarios. */
  calculated: Scenario;
}

const fieldsOf = ({ scenario, calculated, onChange }: ScenarioFormProps) => ({
  set: (change: Partial<Scenario>) => onChange({ ...scenario, ...change }),
  figure: (name: Figure) => ({
    value: scenario[name],
    placeholder:
      calculated[name] === scenario[name] ? undefined : plainDecimal(calculated[name]!, name === "rate_e6" ? 6 : 4),
    onChange: (value: number | null) =>
      onChange({ ...scenario, [name]: value, is_costed: scenario.is_costed || COST_FIGURES.includes(name) }),
  }),
  platform: scenario.mode === "plataforma",
});

export function ScenarioForm(props: ScenarioFormProps) {
  const { scenario, onChange, currency } = props;
  const { set, figure, platform } = fieldsOf(props);
  const inPesos = currency === "CLP";
  return (
    <Card title={`Escenario ${scenario.name}`}>
      <div className="stack">
        <div className="stack tight">
          <Segmented
            label="Cómo llega"
            options={choices(MODES)}
            value={scenario.mode}
            onChange={mode => onChange(withMode(scenario, mode))}
          />
          <p className="small muted">{DESCRIPTIONS[scenario.mode]}</p>
        </div>
        <div className="columns">
          <TextField label="Nombre" {...field(scenario, set, "name")} />
          {!platform && (
            <SelectField label="Transporte" options={choices(TRANSPORTS)} {...field(scenario, set, "transport")} />
          )}
          <WholeField label="Días hasta tu bodega" {...figure("transit_days")} />
          <RateField
            label={inPesos ? "Dólar (CLP por USD)" : "Tipo de cambio (CLP por USD)"}
            hint={inPesos && "Solo para comparar con los límites en dólares"}
            {...figure("rate_e6")}
          />
          <MoneyField
            label={`${platform ? "Envío cobrado" : "Flete internacional"} (${currency})`}
            currency={currency}
            hint={platform && "El que muestra el resumen de compra (0 si es gratis)"}
            {...figure("freight_minor")}
          />
          {!platform && <Customs {...props} />}
          <Vat {...props} />
        </div>
        <LocalCosts {...props} />
      </div>
    </Card>
  );
}

function Customs(props: ScenarioFormProps) {
  const { set, figure } = fieldsOf(props);
  const insurance = props.scenario.insurance_mode;
  return (
    <>
      <SelectField
        label="Seguro"
        hint={insurance === "teorico" && "Solo para el valor aduanero: no se paga"}
        options={INSURANCES}
        {...field(props.scenario, set, "insurance_mode")}
      />
      {insurance === "contratado" && (
        <PercentField exact label="Seguro (% de FOB + flete)" {...figure("insurance_ppm")} />
      )}
      {insurance === "teorico" && (
        <PercentField
          exact
          label="Seguro teórico (% del FOB)"
          hint="El que declara tu agente si no tomaste seguro"
          {...figure("notional_ppm")}
        />
      )}
      <PercentField
        exact
        label="Arancel (% sobre CIF)"
        hint="Según la clasificación. Con certificado de origen de un TLC puede ser 0 %"
        {...figure("duty_ppm")}
      />
    </>
  );
}

function Vat(props: ScenarioFormProps) {
  const { set, figure, platform } = fieldsOf(props);
  return (
    <>
      <PercentField
        exact
        label={platform ? "IVA que cobra la plataforma (%)" : "IVA de importación (%)"}
        hint={props.proposed ? "Valor de demostración" : "Ingresa el porcentaje vigente"}
        {...figure("vat_ppm")}
      />
      {platform && (
        <MoneyField
          label="IVA cobrado en el resumen ($)"
          hint="Si la plataforma muestra otro monto (descuentos, cupones), escríbelo: reemplaza el cálculo"
          {...figure("vat_charged_clp")}
        />
      )}
      <Checkbox
        className="wide"
        label="Recupero el IVA como crédito"
        hint={platform ? "Con boleta normalmente no; confírmalo con tu contador" : "Si lo recuperas, no suma al costo"}
        {...field(props.scenario, set, platform ? "platform_vat_recoverable" : "vat_recoverable")}
      />
    </>
  );
}

function LocalCosts(props: ScenarioFormProps) {
  const { figure, platform } = fieldsOf(props);
  const { mode } = props.scenario;
  return (
    <div className="columns">
      <div className="wide">
        <h3>Gastos en Chile (CLP)</h3>
        <p className="small muted">
          Si recuperas el IVA, ingresa los servicios sin IVA (neto): el IVA de esas facturas es crédito.
        </p>
      </div>
      {mode === "agente" && (
        <MoneyField label="Agente de aduana" hint="Honorarios, gastos de despacho, EDI" {...figure("agent_clp")} />
      )}
      {mode === "courier" && (
        <MoneyField
          label="Cargo del courier por el trámite"
          hint="Desaduanaje, manejo, entrega"
          {...figure("agent_clp")}
        />
      )}
      {mode === "agente" && <MoneyField label="Gastos portuarios y almacenaje" {...figure("port_clp")} />}
      <MoneyField label="Transporte a tu bodega" {...figure("inland_clp")} />
      {!platform && <MoneyField label="Gastos bancarios" {...figure("bank_clp")} />}
      <MoneyField
        label={platform ? "Otros cargos de la plataforma" : "Otros"}
        hint={platform && "Garantía de envío, cargos por servicio"}
        {...figure("other_clp")}
      />
    </div>
  );
}
