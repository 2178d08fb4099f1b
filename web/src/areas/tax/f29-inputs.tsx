import { formatMoney, formatMonth, formatPpm } from "../../base";
import type { F29Inputs, F29View } from "../../base/api";
import { call } from "../../core/backend";
import { Link } from "../../core/router";
import { Button, Checkbox, field, figure, MoneyField, SettingsSection, useToast } from "../../ui";
import { withAmount } from "./codes";
import type { Month, Typed } from "./drafts";
import { formCodes, utmMonths } from "./f29";

const OTHER_WITHHOLDINGS = [
  { code: 49, label: "Retención 3 % préstamo tasa 0, trabajadores (49)" },
  { code: 155, label: "Retención 3 % préstamo tasa 0, honorarios (155)" },
  { code: 50, label: "Retención art. 20 N°2 (50)", hint: "Intereses y otras rentas de capital pagadas" },
  { code: 153, label: "Retención a directores (153)" },
  { code: 156, label: "Aumento 3 % del PPM, préstamo tasa 0 (156)" },
];

type Fields = Pick<Typed<F29Inputs>, "inputs" | "change"> & { view: F29View };

export function InputsCard({ view, show, editable, typed }: Month & { typed: Typed<F29Inputs> }) {
  const toast = useToast();
  const fields = { view, inputs: editable ? typed.inputs : view.inputs, change: typed.change };
  const save = async () => {
    show(await call("save_f29_inputs", { period: view.period, inputs: typed.inputs }));
    toast("success", "Datos del F29 guardados.");
  };
  return (
    <SettingsSection
      title="Datos que ingresas tú"
      subtitle="Lo que ORVANE no sabe por sí solo. Se guardan con el borrador de este mes."
      action="Guardar"
      disabled={!typed.changed}
      onSave={editable ? save : undefined}
    >
      <fieldset className="stack" disabled={!editable}>
        <Remnant {...fields} />
        <Withholdings {...fields} />
        <Ppm {...fields} />
      </fieldset>
    </SettingsSection>
  );
}

function Remnant({ view, inputs, change }: Fields) {
  const { remnant_suggested, remnant_from, inputs: saved } = view;
  const carried = saved.remnant_amount ?? remnant_suggested;
  const readjusted = formCodes(view)[504];
  const [own, next] = utmMonths(view.period);
  return (
    <>
      <h3 className="tax-section">Remanente de crédito fiscal del mes anterior</h3>
      <div className="tax-trio first-wider">
        <MoneyField
          label="Remanente declarado (código 77)"
          placeholder={remnant_suggested === null ? "0" : formatMoney(remnant_suggested)}
          hint={
            remnant_from
              ? `Declarado en ${formatMonth(remnant_from)}: ${formatMoney(remnant_suggested!)}`
              : "El que quedó en el F29 del mes pasado"
          }
          {...field(inputs, change, "remnant_amount")}
        />
        <MoneyField
          label={`UTM de ${own}`}
          hint="En sii.cl: Valores y fechas → UTM"
          {...field(inputs, change, "utm_prev")}
        />
        <MoneyField
          label={`UTM de ${next}`}
          hint="La del mes en que declaras este F29"
          {...field(inputs, change, "utm_cur")}
        />
      </div>
      {readjusted !== undefined && (
        <p className="box small">
          {formatMoney(carried!)} ÷ {formatMoney(saved.utm_prev!)} × {formatMoney(saved.utm_cur!)} ={" "}
          <strong>{formatMoney(readjusted)}</strong> reajustado.
        </p>
      )}
    </>
  );
}

function Withholdings({ view: { payroll_tax, inputs: saved }, inputs, change }: Fields) {
  const box = (code: number) => ({
    value: inputs.manual[code] ?? null,
    onChange: (amount: number | null) => change({ manual: withAmount(inputs.manual, code, amount) }),
  });
  return (
    <>
      <h3 className="tax-section">Retenciones e impuesto único</h3>
      <div className="columns">
        <MoneyField
          label="Impuesto único de segunda categoría (48)"
          placeholder={payroll_tax ? formatMoney(payroll_tax.amount) : undefined}
          hint={
            payroll_tax
              ? `De ${payroll_tax.payslips} liquidación(es) pagada(s) este mes: ` +
                `${formatMoney(payroll_tax.amount)}. Déjalo vacío para usar ese monto.`
              : "Del sueldo empresarial y de los trabajadores: " +
                "se completa solo con las liquidaciones emitidas en Remuneraciones"
          }
          {...box(48)}
        />
        <MoneyField
          label="Retención de honorarios (151)"
          hint="Retenciones de las boletas de honorarios que pagaste este mes"
          {...box(151)}
        />
      </div>
      <details className="tax-more" open={OTHER_WITHHOLDINGS.some(({ code }) => saved.manual[code])}>
        <summary>Otras retenciones</summary>
        <div className="in-pairs">
          {OTHER_WITHHOLDINGS.map(({ code, ...texts }) => (
            <MoneyField key={code} {...texts} {...box(code)} />
          ))}
        </div>
      </details>
    </>
  );
}

function Ppm({ view: { profile, period, inputs: saved, declared }, inputs, change }: Fields) {
  const rate = profile.ppm_rate_ppm === null ? "sin ingresar" : formatPpm(profile.ppm_rate_ppm, 3);
  return (
    <>
      <h3 className="tax-section">PPM</h3>
      <div className="columns">
        <Checkbox
          label="Tengo pérdida tributaria (suspende el PPM)"
          hint="Código 30: si el año anterior terminó con pérdida"
          {...field(inputs, change, "ppm_loss")}
        />
        <MoneyField
          label="Crédito imputable al PPM (68)"
          hint="PPM voluntario u otros créditos que te indique tu contador"
          {...figure(inputs, change, "ppm_credit")}
        />
      </div>
      <p className="small muted">
        Tasa de PPM: <strong>{rate}</strong> ·{" "}
        {!saved.kept_profile ? (
          <Link to={`/contabilidad?tab=configuracion&periodo=${period}`}>cambiar</Link>
        ) : inputs.kept_profile ? (
          "la que tenías al declarar este mes"
        ) : (
          "al guardar se usa tu configuración de hoy"
        )}
      </p>
      {inputs.kept_profile && !declared && (
        <div>
          <Button size="sm" variant="secondary" onClick={() => change({ kept_profile: null })}>
            Usar la configuración tributaria de hoy
          </Button>
        </div>
      )}
    </>
  );
}
