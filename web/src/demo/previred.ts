// What the month's emitted payslips owe to each institution.
import { healthLabel } from "../areas/payroll/labels";
import { groupBy, normalizeText, sumOf } from "../base";
import type { PayLine, PayslipView, PreviredKind, PreviredRow, Terms } from "../base/api";
import { CCAF_NAMES, MUTUAL_NAMES } from "../base/tables";
import { type Operations, sorted, warning } from "./operation";
import { emittedPayslips } from "./payslips";
import { checkedPeriod, dueDate } from "./periods";
import { allWorkers, indicatorsOf, isOwedPayslip, staff } from "./workers";

type Payee = [kind: PreviredKind, institution: string];

const KINDS: PreviredKind[] = ["afp", "apv", "salud", "afc", "seguro_social", "mutual", "otro", "asignacion"];
const UNEMPLOYMENT_FUND: Payee = ["afc", "Seguro de cesantía (AFC)"];

const pensionFund = (terms: Terms): Payee => ["afp", `AFP ${terms.afp ?? "—"}`];

/** None for the tax, which is paid with the F29. */
function payeeOfDeduction({ key }: PayLine, terms: Terms): Payee | null {
  if (key === "afp") return pensionFund(terms);
  if (key === "apv")
    return [key, `APV ${terms.apv?.institution || pensionFund(terms)[1]}`.replace("V AFP", "V en AFP")];
  if (key.startsWith("salud")) return ["salud", healthLabel(terms) ?? "Fonasa"];
  return key === "afc" ? UNEMPLOYMENT_FUND : null;
}

function payeeOfContribution({ key, label }: PayLine, { input, worker }: PayslipView): Payee {
  const insurer = MUTUAL_NAMES[staff.employer.mutual ?? -1];
  if (key === "ley16744") return ["mutual", `Seguro de accidentes${insurer ? `: ${insurer}` : " (mutual o ISL)"}`];
  if (key === "afc_empleador") return UNEMPLOYMENT_FUND;
  const payee = input.params.employer.find(rate => rate.code === key)?.payee ?? "afp";
  if (payee === "afp") return pensionFund(worker.terms);
  return payee === "seguro_social" ? [payee, "Seguro Social Previsional"] : ["otro", label];
}

function sharesOf(slip: PayslipView): PreviredRow[] {
  const { legal_deductions, employer, other_earnings } = slip.result;
  const share = (payee: Payee | null, worker: number, employer: number) =>
    payee && (worker || employer)
      ? [{ kind: payee[0], institution: payee[1], worker, employer, total: worker + employer }]
      : [];
  const fund = staff.employer.ccaf ? `caja ${CCAF_NAMES[staff.employer.ccaf]}` : "IPS";
  const allowance = other_earnings.find(line => line.key === "asignacion_familiar")?.amount ?? 0;
  return [
    ...legal_deductions.flatMap(line => share(payeeOfDeduction(line, slip.worker.terms), line.amount, 0)),
    ...employer.flatMap(line => share(payeeOfContribution(line, slip), 0, line.amount)),
    ...share(["asignacion", `Asignación familiar pagada (la compensa la ${fund})`], 0, -allowance),
  ];
}

/** The names of those who are owed a payslip. */
const stillToEmit = (period: string) =>
  allWorkers()
    .filter(({ id }) => !emittedPayslips().some(slip => slip.worker.id === id && slip.period === period))
    .filter(worker => isOwedPayslip(worker, period))
    .map(worker => worker.name);

export const previredOperations = {
  previred({ period }) {
    const { previred_due_day } = indicatorsOf(checkedPeriod(period)).indicators;
    const slips = emittedPayslips().filter(slip => slip.period === period);
    const institutions = groupBy(slips.flatMap(sharesOf), share => normalizeText(share.institution));
    const rows = [...institutions.values()].map(shares => ({
      ...shares[0]!,
      worker: sumOf(shares, share => share.worker),
      employer: sumOf(shares, share => share.employer),
      total: sumOf(shares, share => share.total),
    }));
    const pending = stillToEmit(period);
    const notes = [];
    if (staff.employer.mutual === null && rows.some(row => row.kind === "mutual"))
      notes.push(warning("Indica tu mutual (o ISL) en los datos del empleador."));
    if (pending.length > 0)
      notes.push(warning(`Faltan por emitir: ${pending.join(", ")}. El resumen solo suma las liquidaciones emitidas.`));
    return {
      period,
      rows: sorted(rows, row => KINDS.indexOf(row.kind) + row.institution),
      total: sumOf(rows, row => row.total),
      due_date: dueDate(period, previred_due_day),
      payslips: slips.length,
      pending,
      notes,
    };
  },
} satisfies Operations;
