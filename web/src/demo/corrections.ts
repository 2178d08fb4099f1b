// What was voided after the F29 of its month had been declared with it, and may have been noted anew.
import { siiTypeOf } from "../areas/documents/kinds";
import { formatMonth, formatPesos, groupBy, localIso, normalizeText, sumOf } from "../base";
import type { TaxDirection } from "../base/api";
import { F29_FORM } from "../base/tables";
import { takesPlaceOf } from "./corrected";
import { supplierOf } from "./customers";
import { liveExpenses, spending } from "./expenses";
import { sorted, warning } from "./operation";
import {
  changedAt,
  correctedImportVat,
  folioOf,
  type Month,
  notedAnew,
  someOf,
  type TypedDocument,
  taxDateOf,
  tellCountedElsewhere,
} from "./own-documents";
import { declaredBetween, f29Months, registerOf } from "./periods";
import { buying, livePurchases } from "./purchases";
import { selling } from "./sales";

interface Noted {
  number: string;
  tax_minor: number;
}

/** One document that a declared F29 has: the records that had it then, and those that have it today. */
interface Correction {
  direction: TaxDirection;
  period: string;
  voidedOn: string;
  was: Noted[];
  now: Noted[];
}

interface Told {
  timeline: { at: string; text: string }[];
}
const notedAt = ({ timeline }: Told) => timeline[0]?.at ?? "";
const voidedAt = ({ timeline }: Told) => timeline.find(({ text }) => text.startsWith("Anulado"))?.at ?? "";

const vatOf = ({ number, totals }: { number: string; totals: { tax_minor: number } }) => ({ number, ...totals });

function corrections(): Correction[] {
  const found = new Map<string, Correction>();
  const add = (
    direction: TaxDirection,
    kind: string | null,
    key: unknown[],
    day: string,
    voided: string,
    was: Noted,
    now: Noted[],
  ) => {
    const type = siiTypeOf(kind, { tax_minor: 1, exempt_minor: 0 });
    if (!type || F29_FORM.credit_notes.includes(type) || (direction === "compra" && type === 39)) return;
    const period = day.slice(0, 7);
    const name = JSON.stringify([period, direction, kind, ...key]);
    const one = found.get(name) ?? { direction, period, voidedOn: "", was: [], now };
    one.was.push(was);
    one.voidedOn = [one.voidedOn, localIso(new Date(voided))].sort()[1]!;
    found.set(name, one);
  };

  for (const voided of buying.purchases.filter(one => one.status === "anulada")) {
    const { supplier_uid, doc_kind, issue_date } = voided;
    const folio = folioOf(voided);
    const declared = declaredBetween(notedAt(voided), voidedAt(voided), "compra", issue_date);
    if (!declared) continue;
    const anew = livePurchases().filter(
      one =>
        takesPlaceOf(voided.uid, one.uid) ||
        (one.supplier_uid === supplier_uid &&
          one.doc_kind === doc_kind &&
          one.doc_number === folio &&
          (folio || (one.issue_date === issue_date && notedAt(one) > declared))),
    );
    const key = [supplier_uid, folio ?? issue_date];
    add("compra", doc_kind, key, issue_date, voidedAt(voided), vatOf(voided), anew.map(vatOf));
  }
  for (const voided of spending.expenses.filter(one => one.status === "anulado" && one.tax_minor > 0)) {
    const declared = declaredBetween(notedAt(voided), voidedAt(voided), "compra", voided.date);
    if (!declared) continue;
    const keyOf = ({ date, supplier_uid, tax_minor, total_minor }: typeof voided) =>
      [date, supplier_uid, tax_minor, total_minor].join(" ");
    const anew = liveExpenses().filter(one => keyOf(one) === keyOf(voided) && notedAt(one) > declared);
    add("compra", "factura", [keyOf(voided)], voided.date, voidedAt(voided), voided, anew);
  }
  for (const voided of selling.sales.filter(one => one.commercial_state === "anulada")) {
    const { external_ref: reference, documentation_state: state } = voided;
    const anew = state === "documentada" ? notedAnew(voided) : [];
    const [day, at] = [taxDateOf(voided), changedAt(voided)];
    if (reference && anew.length > 0 && declaredBetween(reference.marked_at, at, "venta", day))
      add("venta", reference.doc_kind, [reference.external_number], day, at, vatOf(voided), anew.map(vatOf));
  }
  return [...found.values()];
}

const numbersOf = (records: Noted[]) => someOf(records.map(one => one.number).sort());

/** A declared F29 keeps the document, so it counts there, also when another record has it today. */
export function countCorrectedOnce(month: Month) {
  const elsewhere: (Noted & { period: string })[] = [];
  for (const { period, now } of corrections())
    for (const record of now) {
      const line = month.docs.find(doc => doc.reference === record.number);
      if (!line) continue;
      if (period === month.period) line.noted_at = null;
      else {
        month.docs = month.docs.filter(doc => doc !== line);
        elsewhere.push({ ...record, period });
      }
    }
  tellCountedElsewhere(month, elsewhere);
}

function importCorrections() {
  const corrected = [...groupBy(correctedImportVat(), ({ period, was }) => `${period} ${was.import_uid}`).values()];
  return corrected.map((all): Correction => {
    const { period, was } = all[0]!;
    const noted = (number: string, costs: { pesos: number }[]) =>
      costs.length > 0 ? [{ number, tax_minor: sumOf(costs, cost => cost.pesos) }] : [];
    return {
      direction: "compra",
      period,
      voidedOn: localIso(
        new Date(
          all
            .map(one => one.was.voided_at!)
            .sort()
            .at(-1)!,
        ),
      ),
      was: noted(
        `costos de ${was.number}`,
        all.map(one => one.was),
      ),
      now: noted(was.number, [...new Map(all.flatMap(one => one.now.map(cost => [cost.id, cost]))).values()]),
    };
  });
}

const changeOf = ({ was, now }: Correction) => sumOf(now, one => one.tax_minor) - sumOf(was, one => one.tax_minor);

/** Typed into an F29, in a register, or noted as a purchase. */
function hasCreditNote(voided: Correction, documents: readonly TypedDocument[]) {
  const tax = -changeOf(voided);
  const supplier = buying.purchases.find(one => one.number === voided.was[0]!.number)?.supplier_uid;
  return (
    documents.some(
      ({ period, doc }) =>
        doc.direction === "compra" && doc.sii_type === 61 && doc.tax_minor === tax && period >= voided.period,
    ) ||
    livePurchases().some(
      one =>
        one.supplier_uid === supplier &&
        one.totals.tax_minor === tax &&
        one.issue_date.slice(0, 7) >= voided.period &&
        normalizeText(one.doc_kind ?? "").includes("credito"),
    )
  );
}

const WHAT_CHANGED: Record<TaxDirection, [rose: string, fell: string]> = {
  compra: ["es crédito que aún no usas", "es crédito que usaste de más"],
  venta: ["falta declararlo", "lo declaraste de más"],
};

/** Only what changed in the VAT of a declared document matters. */
export function checkCorrections(month: Month, documents: readonly TypedDocument[]) {
  const isGone = ({ now }: Correction) => now.length === 0;
  const told = [...corrections(), ...importCorrections()].filter(
    one =>
      (month.declared
        ? one.period === month.period
        : one.period < month.period && one.voidedOn >= `${month.period}-01`) &&
      changeOf(one) !== 0 &&
      !(isGone(one) && hasCreditNote(one, documents)),
  );
  const place = (one: Correction) => `${one.period} ${one.direction === "venta" ? 0 : 1} ${isGone(one) ? 1 : 0}`;
  for (const [, [first, ...others]] of sorted([...groupBy(told, place)], ([place]) => place)) {
    const all = [first!, ...others];
    const change = sumOf(all, changeOf);
    if (change === 0) continue;
    const [name, pesos] = [formatMonth(first!.period), formatPesos(Math.abs(change))];
    const [rose, fell] = WHAT_CHANGED[first!.direction];
    month.checks.push(
      warning(
        isGone(first!)
          ? `Anulaste ${numbersOf(all.flatMap(one => one.was))}, con ${pesos} de IVA que ya usaste en el F29 de ` +
              `${name}. Si el proveedor anuló su documento, su nota de crédito (tipo 61) va en el F29 del mes en que ` +
              `la recibas; si estaba mal anotado, rectifica el de ${name} en sii.cl y reábrelo aquí.`
          : `Corregiste ${numbersOf(all.flatMap(one => one.now))} después de declarar ${name}, y su IVA ` +
              `${change > 0 ? "subió" : "bajó"} ${pesos}: ${change > 0 ? rose : fell}. ` +
              "Rectifica ese F29 en sii.cl y reábrelo aquí.",
      ),
    );
  }
}

/** What tells the purchases that earlier months without a register count; a declared one, those of its declaration. */
export const ownPurchasesBefore = (period: string) =>
  buying.purchases.flatMap(purchase => {
    const { issue_date, doc_kind, supplier_uid, totals, status } = purchase;
    const [month, sii_type, folio] = [issue_date.slice(0, 7), siiTypeOf(doc_kind, totals), folioOf(purchase)];
    const declared = f29Months.byPeriod[month]?.declared?.at;
    const counts =
      month < period &&
      !registerOf(month, "compra") &&
      (status === "registrada" || (declared && voidedAt(purchase) >= declared)) &&
      !(declared && notedAt(purchase) > declared);
    return counts && sii_type ? [{ period: month, sii_type, folio, rut: supplierOf(supplier_uid).rut }] : [];
  });
