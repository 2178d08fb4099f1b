import type { ReactNode } from "react";
import { formatMoney, formatRate, todayIso } from "../../base";
import type { F22Params, F22View } from "../../base/api";
import { backend, call } from "../../core/backend";
import { useQuery } from "../../core/router";
import { useSession } from "../../core/session";
import {
  Badge,
  Button,
  Card,
  Checkbox,
  DecimalField,
  field,
  figure,
  Loaded,
  MoneyField,
  Notice,
  PercentField,
  Problem,
  SelectField,
  Totals,
  useLoad,
  useSaving,
  useToast,
  whenLeaving,
} from "../../ui";
import { CopyCodes, explanations, NoteList, useTyped, Warnings } from "./drafts";
import { f22Label, redraftF22 } from "./f22";
import { BalancesCard, Box17Card, CapitalCard, PpmCard, type Year } from "./f22-cards";

export function F22Tab({ year }: { year: number }) {
  const [, setQuery] = useQuery();
  const f22 = useLoad(() => call("f22", { year }), [year]);
  const thisYear = Number(todayIso().slice(0, 4));
  const years = [...new Set([thisYear, thisYear - 1, thisYear - 2, thisYear - 3, year])];
  return (
    <>
      <div className="line">
        <SelectField
          aria-label="Año comercial"
          options={years.map(year => ({
            value: String(year),
            label: `Año comercial ${year} (F22 de abril ${year + 1})`,
          }))}
          value={String(year)}
          onChange={anio => whenLeaving(() => setQuery({ anio }))}
        />
        {f22.data &&
          (f22.data.in_progress ? (
            <Badge tone="warning">Proyección: el año aún no termina</Badge>
          ) : (
            <Badge>Borrador</Badge>
          ))}
        <span className="muted">Régimen Pro Pyme general (14 D N°3)</span>
      </div>
      <Loaded from={f22}>{saved => <Draft key={saved.year} saved={saved} onSaved={f22.set} />}</Loaded>
    </>
  );
}

function Draft({ saved, onSaved }: { saved: F22View; onSaved(view: F22View): void }) {
  const toast = useToast();
  const editable = useSession().can("contabilidad.editar");
  const typed = useTyped(saved.inputs);
  const view = redraftF22(saved, typed.inputs);
  const year = { view, change: typed.change };
  const notes = [...view.checks, ...view.result.notes];
  const { fields, save, busy, error } = useSaving(async () => {
    onSaved(await call("save_f22_inputs", { year: view.year, inputs: view.inputs }));
    toast("success", "Datos del F22 guardados.");
  }, !typed.changed);
  return (
    <div ref={fields} className="stack tax-year">
      <div className="with-side tax-form">
        <fieldset className="stack" disabled={!editable}>
          <Warnings title="Revisa" notes={notes} />
          {explanations(notes).length > 0 && (
            <Notice title="Para que sepas">
              <NoteList notes={explanations(notes)} />
            </Notice>
          )}
          <ValuesCard {...year} />
          <Box17Card {...year} />
          <PpmCard {...year} />
          <BalancesCard {...year} />
          <CapitalCard {...year} />
        </fieldset>
        <aside className="stack sticky">
          <ResultCard view={view}>
            <Problem text={error} />
            {editable && (
              <Button onClick={save} disabled={!typed.changed || busy}>
                {busy ? "Guardando…" : "Guardar"}
              </Button>
            )}
          </ResultCard>
        </aside>
      </div>
    </div>
  );
}

function ResultCard({ view, children }: { view: F22View; children: ReactNode }) {
  const { codes, idpc_gross } = view.result;
  const pesos = (code: number) => formatMoney(codes[code] ?? 0);
  const balance = codes[305] ?? 0;
  const rated = view.inputs.params.idpc_rate_ppm > 0;
  const without = rated && view.without_incentive?.codes[305];
  return (
    <Card title={rated && balance > 0 ? "Impuesto a pagar" : rated && balance < 0 ? "Saldo a favor" : "Resultado"}>
      <div className="stack">
        <p className="tax-result">{rated ? formatMoney(Math.abs(balance)) : "—"}</p>
        <Totals
          items={[
            { label: "Base imponible (18)", value: pesos(18) },
            { label: "Impuesto de primera categoría", value: formatMoney(idpc_gross) },
            19 in codes && { label: "− Rebajas (19)", value: pesos(19) },
            { label: "= Impuesto (20)", value: pesos(20) },
            { label: "− PPM reajustados (36)", value: pesos(36) },
            { label: "= Resultado (305)", value: pesos(305) },
          ]}
        />
        {typeof without === "number" && (
          <p className="box small">
            Sin el incentivo 14 E el resultado sería {formatMoney(without)}: ahorras{" "}
            <strong>{formatMoney(without - balance)}</strong> este año, a cambio de reinvertir esas utilidades.
          </p>
        )}
        <div className="stack tight">
          {children}
          <CopyCodes
            title={`F22 AT ${view.tax_year} (año comercial ${view.year})`}
            rows={Object.entries(codes).flatMap(([code, amount]) =>
              amount ? [[code, f22Label(Number(code)), amount]] : [],
            )}
            done="Códigos copiados."
          />
        </div>
      </div>
    </Card>
  );
}

const RULES = {
  idpc_rate_ppm: "IDPC_PROPYME_TASA_PPM",
  incentive_rate_ppm: "INCENTIVO_14E_TASA_PPM",
  incentive_cap_uf_e4: "INCENTIVO_14E_TOPE_UF_E4",
} as const;

function ValuesCard({ view: { inputs }, change }: Year) {
  const toast = useToast();
  const param = (key: keyof F22Params) =>
    figure(inputs.params, part => change({ params: { ...inputs.params, ...part } }), key);
  const fillFromRules = () => {
    if (!backend.ruleValue?.(RULES.idpc_rate_ppm))
      return toast(
        "info",
        "No hay un paquete normativo con estos valores: " +
          "ingrésalos desde las instrucciones del F22 del SII o pregúntale a tu contador.",
      );
    const params = { ...inputs.params };
    for (const key of Object.keys(RULES) as (keyof typeof RULES)[])
      params[key] ||= backend.ruleValue(RULES[key])?.value ?? 0;
    change({ params });
  };
  return (
    <Card title="Datos del año" subtitle="Valores del SII para el año comercial">
      <div className="stack">
        <div className="columns">
          <PercentField label="Tasa del impuesto de primera categoría" exact {...param("idpc_rate_ppm")} />
          <MoneyField
            label="Rebajas al impuesto (código 19)"
            hint="Créditos que te indique tu contador"
            {...figure(inputs, change, "rebates")}
          />
        </div>
        <Checkbox
          label="Acoger el incentivo al ahorro (art. 14 E)"
          hint="Rebaja la base por las utilidades que se quedan en la empresa"
          {...field(inputs, change, "incentive")}
        />
        {inputs.incentive && (
          <div className="tax-trio">
            <PercentField label="Porcentaje" exact {...param("incentive_rate_ppm")} />
            <DecimalField label="Tope" suffix="UF" decimals={4} {...param("incentive_cap_uf_e4")} />
            <DecimalField
              label="UF al 31 de diciembre"
              decimals={2}
              shown={uf_e2 => formatRate(uf_e2 * 10_000)}
              {...param("uf_e2")}
            />
          </div>
        )}
        <div>
          <Button variant="subtle" size="sm" onClick={fillFromRules}>
            Usar valores del paquete normativo
          </Button>
        </div>
      </div>
    </Card>
  );
}
