// A payslip's life: new, draft, emitted, voided. From its emission on it is only read back. And the severance.

import { totalOf } from "../areas/payroll/pay-lines";
import { calculatePayslip, inputWithMonth } from "../areas/payroll/payslip";
import { calculateSeverance, isRefused, MOST_VACATION_E2, severanceInput } from "../areas/payroll/severance";
import { addMonths, addNote, formatMoney, formatMonth, lastDayOf, sumOf } from "../base";
import type {
  ContractKind,
  GratificationMode,
  Health,
  Indicators,
  IndicatorsView,
  NoteSeverity,
  PayslipInput,
  PayslipMonth,
  PayslipResult,
  PayslipView,
  SeveranceForm,
  Terms,
  Worker,
} from "../base/api";
import { change, found, type Operations, refuse, sameText, within } from "./operation";
import { checkedPeriod, openPeriod } from "./periods";
import { now, part } from "./state";
import { can } from "./users";
import {
  allWorkers,
  checkedDate,
  checkedItems,
  checkFigures,
  daysInService,
  fundName,
  indicatorsOf,
  isOwedPayslip,
  workerOf,
} from "./workers";

/** Each as it was last shown. Of a draft only the month's data count: the rest is calculated anew. */
const payslips = part(() => ({ all: [] as PayslipView[] }));

type EmittedPayslip = PayslipView & { pay_date: string };

export const emittedPayslips = () => payslips.all.filter((slip): slip is EmittedPayslip => slip.status === "emitida");

/** What each emitted payslip costs the employer, with its month. */
export const payrollCosts = () =>
  emittedPayslips().map(({ period, result }) => ({ period, cost: result.employer_cost }));

/** What the month's cost, for whoever may see it. */
export const payrollCostIn = (period: string) =>
  sumOf(can("remuneraciones.ver") ? payrollCosts() : [], one => (one.period === period ? one.cost : 0));

function noteFirst(result: Pick<PayslipResult, "notes" | "complete">, severity: NoteSeverity, text: string) {
  result.notes.unshift({ code: null, severity, text });
  if (severity === "falta") result.complete = false;
}

const healthOf = ({ health, isapre_plan_uf_e4, isapre_plan_clp }: Terms): Health =>
  health === "isapre"
    ? { kind: health, plan_uf_e4: isapre_plan_uf_e4 || null, plan_clp: isapre_plan_clp || null }
    : { kind: health === "ninguna" ? health : "fonasa" };

const LEGAL_WEEKS = [
  ["2024-04", 45],
  ["2026-04", 44],
  ["2028-04", 42],
] as const;

/** What the contract and the indicators give, before the month's own data. */
const inputOfTerms = (person: Worker, period: string, { params, afp }: Indicators): PayslipInput => {
  const { terms, is_owner, start_date } = person;
  return {
    params,
    worker: {
      contract: terms.contract as ContractKind,
      owner_salary: is_owner,
      afp_ppm: afp.find(fund => sameText(fundName(fund.name) ?? "", terms.afp ?? ""))?.rate_ppm ?? null,
      afp_name: terms.afp,
      health: healthOf(terms),
      health_name: terms.health_name,
      afc: terms.afc,
      employer_contrib: terms.employer_contrib,
      accident: terms.accident,
      weekly_hours: terms.weekly_hours,
      family_loads: terms.family_loads,
      invalid_loads: terms.invalid_loads,
      allowance_income: terms.allowance_income,
      apv: terms.apv,
      eleven_years: start_date <= `${addMonths(period, -11 * 12)}-01`,
    },
    base_salary: terms.base_salary,
    days_in_service: daysInService(person, period),
    legal_week_hours: LEGAL_WEEKS.find(([until]) => period < until)?.[1] ?? 40,
    overtime_surcharge_ppm: terms.overtime_surcharge_ppm,
    gratification: terms.gratification as GratificationMode,
    gratification_amount: terms.gratification_amount,
    ...emptyMonth(),
    days: 30,
  };
};

const emptyMonth = (): PayslipMonth => ({ days: null, overtime_hours_e2: 0, items: [], deductions: [], advance: 0 });

function calculated(input: PayslipInput, { indicators, saved, from_period }: IndicatorsView) {
  const result = calculatePayslip(input);
  const lacks = (text: string) => noteFirst(result, "falta", text);
  const { afp_name, afp_ppm } = input.worker;
  const hint = indicators.afp.length > 0 ? " (revisa que el nombre coincida)" : "";
  if (afp_name && afp_ppm === null) lacks(`Falta la tasa de la AFP ${afp_name} en los indicadores del mes${hint}.`);
  if (from_period)
    lacks(
      `Los indicadores de este mes no están confirmados: se están usando los de ${from_period}. ` +
        "Revísalos y guárdalos antes de emitir.",
    );
  else if (!saved) lacks("Faltan los indicadores del mes (UF, UTM, topes, tasas de AFP y tabla del impuesto único).");
  return result;
}

function draftInput(worker: Worker, month: PayslipMonth, { period, indicators }: IndicatorsView) {
  const input = inputOfTerms(worker, period, indicators);
  return inputWithMonth({ input, worker, days_suggested: input.days_in_service }, month);
}

/** What every month brings, taxable or not. The law leaves out overtime and the family allowance. */
function monthlyPay(worker: Worker, given: IndicatorsView) {
  const { taxable_earnings, other_earnings } = calculatePayslip(
    draftInput(worker, { ...emptyMonth(), days: 30 }, given),
  );
  return [...taxable_earnings, ...other_earnings].filter(({ lre }) => lre !== 2102 && lre !== 2311);
}

/** The one that is not voided, stored or not. */
function payslipOf(workerId: number, period: string): PayslipView {
  const [worker, given] = [workerOf(workerId), indicatorsOf(checkedPeriod(period))];
  const kept = payslips.all.find(one => one.worker.id === workerId && one.period === period && !one.voided_at);
  if (kept?.status === "emitida") return kept;
  const month = kept?.month ?? emptyMonth();
  const input = draftInput(worker, month, given);
  return {
    id: kept?.id ?? null,
    status: kept?.status ?? "nueva",
    period,
    worker,
    month,
    days_suggested: input.days_in_service,
    input,
    result: calculated(input, given),
    indicators_saved: given.saved,
    indicators_source: given.source,
    default_pay_date: lastDayOf(period),
    pay_date: null,
    emitted_at: null,
    voided_at: null,
    void_reason: null,
  };
}

function payslipById(id: number) {
  const kept = found(
    payslips.all.find(one => one.id === id),
    "esa liquidación",
  );
  return kept.status === "borrador" ? payslipOf(kept.worker.id, kept.period) : kept;
}

function keep(slip: PayslipView) {
  const id = slip.id ?? (payslips.all.at(-1)?.id ?? 0) + 1;
  const others = payslips.all.filter(one => one.id !== id);
  payslips.all = [...others, structuredClone({ ...slip, id })].sort((a, b) => a.id! - b.id!);
  return payslipById(id);
}

export const payslipOperations = {
  payroll({ period }) {
    const { saved, from_period } = indicatorsOf(checkedPeriod(period));
    const rows = allWorkers()
      .map(({ id }) => payslipOf(id, period))
      .filter(slip => slip.id || isOwedPayslip(slip.worker, period))
      .map(({ worker, id, status, pay_date, result }) => {
        const { total_earnings, tax, to_pay, employer_cost, complete } = result;
        return { worker, payslip_id: id, status, pay_date, total_earnings, tax, to_pay, employer_cost, complete };
      });
    return {
      period,
      indicators_saved: saved,
      indicators_from: from_period,
      rows,
      voided: payslips.all.filter(one => one.period === period && one.voided_at).length,
      total_to_pay: sumOf(rows, row => row.to_pay),
      total_tax: sumOf(rows, row => row.tax),
      total_employer_cost: sumOf(rows, row => row.employer_cost),
    };
  },
  payslip: ({ workerId, period }) => payslipOf(workerId, period),
  payslip_by_id: ({ id }) => payslipById(id),
  save_payslip: change("remuneraciones.liquidacion.borrador", ({ workerId, period, month: given }) => {
    const slip = payslipOf(workerId, period);
    const month = { ...emptyMonth(), ...given, ...checkedItems(given) };
    if (!within(month.days, 0, 30)) refuse("Los días trabajados deben estar entre 0 y 30.");
    if (month.overtime_hours_e2 < 0 || month.advance < 0)
      refuse("Las horas extra y el anticipo no pueden ser negativos.");
    if (month.overtime_hours_e2 > 31 * 24 * 100) refuse("El monto excede el rango permitido.", "monto");
    checkFigures(month);
    if (slip.status === "emitida")
      refuse("Esta liquidación ya está emitida: anúlala para prepararla de nuevo.", "estado");
    return keep({ ...slip, status: "borrador", month });
  }),
  emit_payslip: change("remuneraciones.liquidacion.emitir", ({ workerId, period, payDate }) => {
    const slip = payslipOf(workerId, period);
    if (checkedDate(payDate, "pago") < period)
      refuse("La fecha de pago no puede ser anterior al mes de la liquidación.");
    if (slip.status === "emitida") refuse("Esta liquidación ya está emitida.", "estado");
    const missing = slip.result.notes.filter(note => note.severity === "falta").map(note => note.text);
    if (!slip.result.complete) refuse(`Para emitir la liquidación falta: ${missing.join(" ")}`);
    openPeriod(payDate.slice(0, 7));
    return keep({ ...slip, status: "emitida", days_suggested: slip.input.days, pay_date: payDate, emitted_at: now() });
  }),
  void_payslip: change("remuneraciones.liquidacion.anular", ({ id, reason }) => {
    const [slip, void_reason] = [payslipById(id), reason.trim()];
    if (void_reason.length < 3) refuse("Indica el motivo de la anulación.", "motivo");
    if (slip.status !== "emitida") refuse("Solo se anulan liquidaciones emitidas.", "estado");
    openPeriod(slip.pay_date!.slice(0, 7));
    return keep({ ...slip, status: "anulada", voided_at: now(), void_reason });
  }),
  discard_payslip({ workerId, period }) {
    const { id, status } = payslipOf(workerId, period);
    if (status === "borrador") payslips.all = payslips.all.filter(one => one.id !== id);
    return payslipOf(workerId, period);
  },

  severance({ workerId, form: given }) {
    const worker = workerOf(workerId);
    const form: SeveranceForm = {
      cause: null,
      notice_given: false,
      base_172: null,
      vacation_base: null,
      pending_vacation_days_e2: 0,
      vacation_taken_days_e2: 0,
      afc_offset: 0,
      ...given,
      deductions: (given.deductions ?? []).map(item => ({ lre: null, ...item })),
    };
    const period = checkedDate(form.end_date, "término").slice(0, 7);
    const cause = form.cause ?? refuse("Elige la causal de término.");
    if (Math.max(form.pending_vacation_days_e2, form.vacation_taken_days_e2) > MOST_VACATION_E2)
      refuse("Revisa los días de feriado.");
    if (isRefused(form)) refuse("La remuneración no puede ser negativa.");
    checkFigures(form);

    // The law takes the UF of the month before the end; its own month does when that one was never saved.
    const before = indicatorsOf(addMonths(period, -1));
    const used = before.saved ? before : indicatorsOf(period);
    const { indicators, saved, period: indicators_period } = used;
    const pay = monthlyPay(worker, used);
    const suggested_base = totalOf(pay);
    const rules = { ...indicators.severance, uf_e2: indicators.severance.uf_e2 || indicators.params.uf_e2 };
    const input = severanceInput(worker, rules, form, cause, suggested_base);
    const result = calculateSeverance(input);
    if (form.base_172 === null) {
      const lines = pay.map(({ label, amount }) => `${label} ${formatMoney(amount)}`).join(" + ");
      const left = "No cuentan las horas extra ni la asignación familiar.";
      addNote(result, "info", `Última remuneración según la ficha: ${lines}. ${left}`);
      if (worker.terms.gratification === "art50" && !pay.some(line => line.key === "gratificacion"))
        addNote(
          result,
          "falta",
          "A la última remuneración le falta la gratificación del art. 50: " +
            "ingresa el ingreso mínimo y su regla en los indicadores del mes.",
        );
    }
    const rulesOf = used.from_period ?? indicators_period;
    if (rulesOf !== period)
      addNote(result, "info", `La UF y las reglas de este finiquito son las de ${formatMonth(rulesOf)}.`);
    if (worker.is_owner)
      noteFirst(
        result,
        "aviso",
        "El sueldo empresarial no nace de un contrato de trabajo: normalmente no hay finiquito ni indemnizaciones. " +
          "Confírmalo con tu contador.",
      );
    if (!saved)
      noteFirst(result, "falta", "Faltan los indicadores del mes anterior al término (UF y reglas del finiquito).");
    return { worker, form, input, result, suggested_base, indicators_period, indicators_saved: saved };
  },
} satisfies Operations;
