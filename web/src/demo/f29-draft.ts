import { byCode } from "../areas/tax/codes";
import { calculateF29 } from "../areas/tax/f29";
import { addMonths, formatPesos, sumOf } from "../base";
import type { F29DocView, F29Inputs, F29Source, F29View, Note, TaxDirection, TaxProfile } from "../base/api";
import { lacksVatRate } from "./business";
import { countCorrectedOnce } from "./corrections";
import { isFee, liveExpenses } from "./expenses";
import { sorted, warning } from "./operation";
import {
  addOwnPurchases,
  addOwnSales,
  checkPurchaseRegister,
  checkSalesRegister,
  checkVoidedPurchases,
  type Line,
  type TypedDocument,
} from "./own-documents";
import { emittedPayslips } from "./payslips";
import { dueDate, f29Months, registerOf } from "./periods";
import { part } from "./state";
import { indicatorsOf } from "./workers";

export const DIRECTIONS: TaxDirection[] = ["venta", "compra"];
export const NO_PROFILE = {
  regime: "14d3",
  ppm_rate_ppm: null,
  utm_decimals: null,
  due_day: null,
  common_use_ppm: null,
};

export const taxes = part(() => ({
  profile: { ...NO_PROFILE } as TaxProfile,
  documents: [] as TypedDocument[],
  lastId: 0,
}));

export const noInputs = (): F29Inputs => ({
  remnant_amount: null,
  utm_prev: null,
  utm_cur: null,
  ppm_loss: false,
  ppm_credit: 0,
  ppm_base_override: null,
  common_use_ppm: null,
  manual: {},
  kept_profile: null,
});

export const monthOf = (period: string) => f29Months.byPeriod[period] ?? { inputs: noInputs(), declared: null };

const sourceOf = (period: string, direction: TaxDirection): F29Source =>
  registerOf(period, direction) ?? { direction, source: "orvane", file_name: null, imported_at: null, rows: 0 };

function documentsOf(period: string) {
  const stored = taxes.documents.flatMap(one => (one.period === period ? [one.doc] : []));
  const place = ({ direction, issue_date, sii_type, folio }: F29DocView) =>
    `${DIRECTIONS.indexOf(direction)} ${issue_date ?? ""} ${String(sii_type).padStart(3, "0")} ${folio ?? ""}`;
  const sources = DIRECTIONS.map(direction => sourceOf(period, direction));
  const { declared } = monthOf(period);
  const month = { period, sources, docs: sorted(stored, place), checks: [] as Note[], declared };
  const [ownSales, ownPurchases] = sources.map(({ source }) => source === "orvane");
  if (ownSales && lacksVatRate())
    month.checks.push({
      code: null,
      severity: "falta",
      text: "Falta tu tasa de IVA (Mi negocio): hasta que la anotes, tus ventas se guardan sin IVA.",
    });
  const typed = taxes.documents.filter(one => one.doc.origin === "manual");
  if (ownSales) addOwnSales(month, typed);
  else checkSalesRegister(month);
  if (ownPurchases) addOwnPurchases(month, typed);
  else
    checkPurchaseRegister(
      month,
      taxes.documents.map(one => one.doc),
    );
  checkVoidedPurchases(month);
  countCorrectedOnce(month, typed);
  if (ownSales || ownPurchases)
    month.checks.push({
      code: null,
      severity: "info",
      text:
        "Parte del borrador usa los datos de ORVANE. Para que coincida con sii.cl, " +
        "importa el Registro de Compras y Ventas del mes.",
    });
  return month;
}

/** The single tax withheld from the payslips paid in the month goes to code 48, unless the user typed his own. */
function payrollTax(period: string, typed: number | undefined, checks: Note[]) {
  const paid = emittedPayslips().filter(slip => slip.pay_date.startsWith(period));
  if (paid.length === 0) return null;
  const amount = sumOf(paid, slip => slip.result.tax);
  const pesos = formatPesos(amount);
  const summed = `El código 48 suma el impuesto único de ${paid.length} liquidación(es) pagada(s) este mes (${pesos}).`;
  const differs =
    `Ingresaste el código 48 a mano, pero las liquidaciones pagadas este mes retienen ${pesos}. ` +
    "Revisa cuál corresponde.";
  if (typed === undefined) checks.push({ code: 48, severity: "info", text: summed });
  else if (typed !== amount) checks.push({ ...warning(differs), code: 48 });
  return { payslips: paid.length, amount, applied: typed === undefined };
}

/** Fee notes are in no register, and whoever pays one keeps a part of it back for the authority. */
function checkFees(period: string, withheld: number | undefined, checks: Note[]) {
  const fees = liveExpenses().filter(one => one.date.startsWith(period) && isFee(one));
  if (withheld || fees.length === 0) return;
  const text =
    `Hay ${fees.length} gasto(s) de Honorarios este mes por ${formatPesos(sumOf(fees, one => one.total_minor))} ` +
    "y ninguna retención en el código 151: si la boleta de honorarios la llevaba, anótala ahí.";
  checks.push({ ...warning(text), code: 151 });
}

/** The share of the VAT of common use that is a credit, once somebody told it. */
export function commonUseShare(period: string) {
  const { inputs } = monthOf(period);
  return inputs.common_use_ppm ?? (inputs.kept_profile ?? taxes.profile).common_use_ppm;
}

/** `expected_minor` is to be paid, as far as it can be told while a remnant's UTM is missing. */
export type Draft = Omit<F29View, "docs"> & { docs: Line[]; expected_minor: number };

/** Payroll needs each month's UTM too, and so do the F29 of two months. */
function utmOf(period: string, neighbour: string, typed: "utm_prev" | "utm_cur") {
  const { saved, indicators } = indicatorsOf(period);
  return (saved && indicators.params.utm) || monthOf(neighbour).inputs[typed];
}

export function draftOf(period: string): Draft {
  const [{ inputs, reopened }, month] = [monthOf(period), documentsOf(period)];
  const profile = inputs.kept_profile ?? taxes.profile;
  const previous = addMonths(period, -1);
  const remnant_suggested = monthOf(previous).declared?.declared_77 ?? null;
  const next = addMonths(period, 1);
  const [utm_own, utm_next] = [utmOf(period, previous, "utm_cur"), utmOf(next, next, "utm_prev")];
  const manual = byCode(inputs.manual);
  const payroll_tax = payrollTax(period, manual[48], month.checks);
  checkFees(period, manual[151], month.checks);
  const input = {
    docs: month.docs,
    manual: { 48: payroll_tax?.amount ?? 0, ...manual },
    common_use_ppm: commonUseShare(period),
    ppm: { ...inputs, ppm_rate_ppm: profile.ppm_rate_ppm },
    remnant: {
      period,
      remnant_amount: inputs.remnant_amount ?? remnant_suggested ?? 0,
      utm_prev: inputs.utm_prev ?? utm_own ?? 0,
      utm_cur: inputs.utm_cur ?? utm_next ?? 0,
      utm_decimals: profile.utm_decimals,
    },
  };
  const result = calculateF29(input);
  const likely = result.notes.some(note => note.code === 504)
    ? calculateF29({ ...input, remnant: { ...input.remnant, utm_prev: 1, utm_cur: 1 } }) // as it was declared
    : result;
  const summaryOf = (period: string, { declared } = monthOf(period)) => ({
    period,
    status: declared ? ("declarado" as const) : ("borrador" as const),
    declared_91: declared?.declared_91 ?? null,
  });
  const stored = Object.keys(f29Months.byPeriod).sort().reverse();
  return {
    ...month,
    status: summaryOf(period).status,
    profile,
    inputs,
    remnant_suggested,
    remnant_from: remnant_suggested === null ? null : previous,
    remnant_waits_in: null,
    result,
    expected_minor: likely.codes[91] ?? 0,
    filed_before: reopened
      ? { declared_77: reopened.declared_77, declared_91: reopened.declared_91, folio: reopened.folio }
      : null,
    utm_own,
    utm_next,
    due_date: dueDate(period, taxes.profile.due_day),
    is_late: false,
    periods: stored.map(one => summaryOf(one)),
    payroll_tax,
  };
}
