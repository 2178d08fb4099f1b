// The people on the payroll, each month's indicators, and the employer's own data.

import { calendarDay } from "../areas/payroll/severance";
import { noTerms } from "../areas/payroll/terms";
import { daysBetween, lastDayOf } from "../base";
import type {
  DeductionItemInput,
  EarningItemInput,
  Indicators,
  IndicatorsInput,
  IndicatorsView,
  PayrollSettings,
  Terms,
  TermsInput,
  Worker,
} from "../base/api";
import { CCAF_NAMES, MUTUAL_NAMES } from "../base/tables";
import { change, found, type Operations, refuse, required, sorted, text, within } from "./operation";
import { checkedPeriod } from "./periods";
import { readRut } from "./rut";
import { now, part } from "./state";

export const staff = part(() => ({
  workers: [] as Worker[],
  indicators: {} as Record<string, Pick<IndicatorsView, "indicators" | "source" | "updated_at">>,
  employer: { ccaf: 0, mutual: null, region: null, comuna: null } as PayrollSettings,
}));

/** "AFP Habitat" is Habitat. */
export const fundName = (name: string | null | undefined) => text(name?.replace(/^\s*afp /i, ""));

export const workerOf = (id: number) => found(staff.workers[id - 1], "esa persona");
export const allWorkers = () =>
  sorted(staff.workers, one => `${Number(!one.active)}${Number(!one.is_owner)}${one.name}`);

export function daysInService({ start_date, end_date }: Worker, period: string) {
  const [first, last] = [`${period}-01`, lastDayOf(period)];
  const from = start_date > first ? start_date : first;
  const to = end_date && end_date < last ? end_date : last;
  return from === first && to === last ? 30 : Math.max(daysBetween(from, to) + 1, 0);
}

export const isOwedPayslip = (worker: Worker, period: string) =>
  (worker.active || !!worker.end_date) && daysInService(worker, period) > 0;

export const checkedDate = (given: string, what: string) =>
  calendarDay(given) ? given : refuse(`La fecha de ${what} no es una fecha válida.`);

/** So that no payslip has to refuse when it is shown. */
export function checkFigures(value: unknown) {
  if (typeof value === "number" && Math.abs(value) > 1e10) refuse("El monto excede el rango permitido.", "monto");
  if (value && typeof value === "object") Object.values(value).forEach(checkFigures);
}

export function checkedItems(given: { items?: EarningItemInput[]; deductions?: DeductionItemInput[] }) {
  const items = (given.items ?? []).map(item => ({ taxable: true, lre: null, ...item }));
  const deductions = (given.deductions ?? []).map(item => ({ lre: null, ...item }));
  if ([...items, ...deductions].some(item => !text(item.label) || item.amount < 0))
    refuse("Cada haber y descuento necesita un nombre y un monto positivo.");
  return { items, deductions };
}

function checkedTerms(given: TermsInput, is_owner: boolean): Terms {
  const terms: Terms = {
    ...noTerms(),
    ...given,
    ...checkedItems(given),
    afp: fundName(given.afp),
    health_name: text(given.health_name),
    apv: given.apv ? { amount_clp: null, amount_uf_e4: null, institution: null, ...given.apv } : null,
  };
  const anyAmount = (...amounts: (number | null)[]) => amounts.some(amount => (amount ?? 0) > 0);
  if (terms.base_salary <= 0) refuse(`Ingresa el ${is_owner ? "monto del sueldo empresarial" : "sueldo base"}.`);
  if (!within(terms.weekly_hours, 1, 60)) refuse("La jornada semanal debe estar entre 1 y 60 horas.");
  if (terms.gratification === "fija" && terms.gratification_amount <= 0)
    refuse("Ingresa el monto de la gratificación pactada.");
  if (terms.health === "isapre" && !anyAmount(terms.isapre_plan_uf_e4, terms.isapre_plan_clp))
    refuse("Ingresa el valor del plan de Isapre (en UF o en pesos).");
  if (terms.family_loads + terms.invalid_loads > 30) refuse("Revisa el número de cargas familiares.");
  if (terms.apv && !anyAmount(terms.apv.amount_clp, terms.apv.amount_uf_e4))
    refuse("Ingresa el monto del APV (en pesos o en UF).");
  checkFigures(terms);
  return terms;
}

/** A figure that nobody has entered is 0. */
function wholeIndicators({ params = {}, afp = [], previred_due_day = null, severance }: IndicatorsInput): Indicators {
  const { employer = [], tax_brackets = [], family_allowance: allowance } = params;
  return {
    params: {
      uf_e2: 0,
      utm: 0,
      imm: 0,
      cap_pension_uf_e4: 0,
      cap_afc_uf_e4: 0,
      health_ppm: 0,
      accident_ppm: 0,
      gratification: null,
      overtime_surcharge_ppm: 0,
      health_deduction: "up_to_cap",
      apv_b_cap_uf_e4: 0,
      ...params,
      afc: {
        worker_indefinite_ppm: 0,
        employer_indefinite_ppm: 0,
        employer_fixed_ppm: 0,
        employer_eleven_years_ppm: 0,
        ...params.afc,
      },
      employer: employer.map(rate => ({ base: "pension", lre: null, payee: null, ...rate })),
      tax_brackets: tax_brackets.map(bracket => ({ up_to_utm_e4: null, rebate_utm_e4: 0, ...bracket })),
      family_allowance: allowance
        ? {
            brackets: (allowance.brackets ?? []).map(bracket => ({ up_to_income: null, ...bracket })),
            full_days: allowance.full_days ?? 0,
          }
        : null,
    },
    afp,
    previred_due_day,
    severance: {
      uf_e2: 0,
      cap_uf_e4: 0,
      cap_years: 0,
      vacation_days_per_year: 0,
      obra_days_per_month_e2: 0,
      holidays: [],
      ...severance,
    },
  };
}

function checkIndicators(indicators: Indicators) {
  const limits = indicators.params.tax_brackets.map(bracket => bracket.up_to_utm_e4 ?? Infinity);
  if (limits.some((limit, at) => limit <= (limits[at - 1] ?? 0)))
    refuse("Los tramos del impuesto único deben ir de menor a mayor (solo el último sin límite).");
  if (indicators.afp.some(fund => !text(fund.name))) refuse("Cada AFP necesita un nombre.");
  if (indicators.severance.vacation_days_per_year > 365) refuse("Revisa los días de feriado.");
  checkFigures(indicators);
}

/** The month's own, or those that the latest earlier month lends it. */
export function indicatorsOf(period: string): IndicatorsView {
  const kept = Object.keys(staff.indicators).filter(month => month <= period);
  const from_period = kept.sort().at(-1) ?? null;
  const own = from_period ? staff.indicators[from_period]! : { indicators: wholeIndicators({}), source: null };
  const lent = { period, ...own, saved: false, from_period, updated_at: null };
  return from_period === period ? { ...lent, ...own, saved: true, from_period: null } : lent;
}

export const workerOperations = {
  workers: allWorkers,
  save_worker: change(
    ({ id }) => `remuneraciones.persona.${id ? "editar" : "crear"}`,
    ({ id, input }) => {
      const { is_owner = false, active = true } = input;
      const end_date = text(input.end_date);
      const worker: Worker = {
        id: id ? workerOf(id).id : staff.workers.length + 1,
        name: required(input.name, "Ingresa el nombre.", "nombre"),
        rut: readRut(input.rut) ?? refuse("RUT: el dígito verificador no corresponde.", "rut"),
        is_owner,
        active,
        position: text(input.position),
        start_date: checkedDate(input.start_date, "ingreso"),
        end_date: end_date && checkedDate(end_date, "término"),
        terms: checkedTerms(input.terms, is_owner),
      };
      if (end_date && end_date < worker.start_date)
        refuse("La fecha de término no puede ser anterior a la de ingreso.");
      const other = staff.workers.find(one => one.rut === worker.rut && one.id !== worker.id);
      if (other) refuse(`Ya existe una persona con el RUT ${other.rut} (${other.name}).`, "rut_duplicado");
      staff.workers[worker.id - 1] = worker;
      return worker;
    },
  ),

  payroll_indicators: ({ period }) => indicatorsOf(checkedPeriod(period)),
  save_payroll_indicators: change("remuneraciones.indicadores", ({ period, indicators: given, source }) => {
    const indicators = wholeIndicators(given);
    checkIndicators(indicators);
    staff.indicators[checkedPeriod(period)] = { indicators, source: text(source), updated_at: now() };
    return indicatorsOf(period);
  }),

  payroll_settings: () => staff.employer,
  save_payroll_settings: change("remuneraciones.empleador", ({ settings }) => {
    const { ccaf = 0, mutual = null, region = null, comuna = null } = settings;
    if (!CCAF_NAMES[ccaf] || !MUTUAL_NAMES[mutual ?? 0] || !within(region, 1, 16))
      refuse("Revisa la caja de compensación, la mutual y la región.");
    staff.employer = { ccaf, mutual, region, comuna };
    return staff.employer;
  }),
} satisfies Operations;
