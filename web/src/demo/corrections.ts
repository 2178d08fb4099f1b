// What was voided after the F29 of its month had been declared with it. What was noted anew stays in that month, also
// when it is reopened and declared anew.
import { siiTypeOf } from "../areas/documents/kinds";
import { formatMonth, formatPesos, groupBy, localIso, normalizeText, sumOf } from "../base";
import type { TaxDirection } from "../base/api";
import { F29_FORM } from "../base/tables";
import { takesPlaceOf } from "./corrected";
import { supplierOf } from "./customers";
import { liveExpenses, spending } from "./expenses";
import { sorted, warning, withoutZeros } from "./operation";
import {
  addOwnPurchases,
  addOwnSales,
  changedAt,
  correctedImportVat,
  folioOf,
  isSameDocument,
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
  /** By its own day. */
  period: string;
}

/**
 * One document that a declared F29 has: the records that had it then, and those that have it today. Once its month is
 * reopened or declared anew, nothing was.
 */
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

type Dated = { number: string; totals: { tax_minor: number } };
const vatOf = ({ number, totals: { tax_minor } }: Dated, day: string) => ({
  number,
  tax_minor,
  period: day.slice(0, 7),
});
const purchaseVat = (one: Dated & { issue_date: string }) => vatOf(one, one.issue_date);

function corrections(): Correction[] {
  const found = new Map<string, Correction>();
  const add = (
    direction: TaxDirection,
    kind: string | null,
    key: unknown[],
    day: string,
    voided: string,
    was: Noted | false,
    now: Noted[],
  ) => {
    const type = siiTypeOf(kind, { tax_minor: 1, exempt_minor: 0 });
    if (!type || F29_FORM.credit_notes.includes(type) || (direction === "compra" && type === 39)) return;
    const period = day.slice(0, 7);
    const name = JSON.stringify([period, direction, kind, ...key]);
    const one = found.get(name) ?? { direction, period, voidedOn: "", was: [], now };
    if (was) one.was.push(was);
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
          (folio
            ? withoutZeros(one.doc_number ?? "") === withoutZeros(folio)
            : !one.doc_number && one.issue_date === issue_date && notedAt(one) > declared.at)),
    );
    const key = [supplier_uid, folio ? withoutZeros(folio) : issue_date];
    const was = declared.stands && purchaseVat(voided);
    add("compra", doc_kind, key, issue_date, voidedAt(voided), was, anew.map(purchaseVat));
  }
  for (const voided of spending.expenses.filter(one => one.status === "anulado" && one.tax_minor > 0)) {
    const declared = declaredBetween(notedAt(voided), voidedAt(voided), "compra", voided.date);
    if (!declared) continue;
    const keyOf = ({ date, supplier_uid, tax_minor, total_minor }: typeof voided) =>
      [date, supplier_uid, tax_minor, total_minor].join(" ");
    const anew = liveExpenses().filter(one => keyOf(one) === keyOf(voided) && notedAt(one) > declared.at);
    const noted = (one: typeof voided) => vatOf({ ...one, totals: one }, one.date);
    const was = declared.stands && noted(voided);
    add("compra", "factura", [keyOf(voided)], voided.date, voidedAt(voided), was, anew.map(noted));
  }
  for (const voided of selling.sales.filter(one => one.commercial_state === "anulada")) {
    const { external_ref: reference, documentation_state: state } = voided;
    const anew = state === "documentada" ? notedAnew(voided) : [];
    const [day, at] = [taxDateOf(voided), changedAt(voided)];
    const declared = reference && anew.length > 0 && declaredBetween(reference.marked_at, at, "venta", day);
    if (!declared) continue;
    const noted = (sale: typeof voided) => vatOf(sale, taxDateOf(sale));
    const key = [withoutZeros(reference.external_number ?? "")];
    add("venta", reference.doc_kind, key, day, at, declared.stands && noted(voided), anew.map(noted));
  }
  const months = new Map<string, string>(); // what was noted anew more than once stays in the first
  return sorted([...found.values()], one => one.period).filter(({ period, now }) =>
    now.every(({ number }) => months.set(number, months.get(number) ?? period).get(number) === period),
  );
}

/** Its line stands among those of its own day. */
function lineDatedElsewhere(direction: TaxDirection, { period, number }: Noted, typed: readonly TypedDocument[]) {
  const there: Month = { period, checks: [], declared: null, docs: [] };
  (direction === "venta" ? addOwnSales : addOwnPurchases)(there, typed);
  return there.docs.find(doc => doc.reference === number);
}

const numbersOf = (records: Noted[]) => someOf(records.map(one => one.number).sort());

/** A declared F29 keeps the document, so it counts there, also when another record has it today. */
export function countCorrectedOnce(month: Month, typed: readonly TypedDocument[]) {
  const elsewhere: (Noted & { period: string })[] = [];
  for (const { direction, period, was, now } of corrections())
    for (const record of now) {
      const line = month.docs.find(doc => doc.reference === record.number);
      if (period !== month.period) {
        if (!line) continue;
        month.docs = month.docs.filter(doc => doc !== line);
        elsewhere.push({ ...record, period });
        continue;
      }
      const own = record.period === period ? line : lineDatedElsewhere(direction, record, typed);
      if (!own) continue;
      if (own !== line && !month.docs.some(doc => isSameDocument(doc, own))) month.docs.push(own);
      if (was.length > 0) own.noted_at = null;
    }
  tellCountedElsewhere(month, elsewhere);
}

function importCorrections() {
  const corrected = [...groupBy(correctedImportVat(), ({ period, was }) => `${period} ${was.import_uid}`).values()];
  return corrected.map((all): Correction => {
    const { period, was } = all[0]!;
    const noted = (number: string, costs: { pesos: number }[]) =>
      costs.length > 0 ? [{ number, period, tax_minor: sumOf(costs, cost => cost.pesos) }] : [];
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
        all.filter(one => one.stands).map(one => one.was),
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
        doc.direction === voided.direction && doc.sii_type === 61 && doc.tax_minor === tax && period >= voided.period,
    ) ||
    livePurchases().some(
      one =>
        voided.direction === "compra" &&
        one.supplier_uid === supplier &&
        one.totals.tax_minor === tax &&
        one.issue_date.slice(0, 7) >= voided.period &&
        normalizeText(one.doc_kind ?? "").includes("credito"),
    )
  );
}

const isGone = ({ now }: Correction) => now.length === 0;

/** By month and side that was declared with other figures, apart for what is gone. No credit note makes up for it. */
function uncorrected(documents: readonly TypedDocument[], isTold: (one: Correction) => boolean) {
  const told = [...corrections(), ...importCorrections()].filter(
    one => isTold(one) && one.was.length > 0 && changeOf(one) !== 0 && !hasCreditNote(one, documents),
  );
  const place = (one: Correction) => `${one.period} ${one.direction === "venta" ? 0 : 1} ${isGone(one) ? 1 : 0}`;
  return sorted([...groupBy(told, place)], ([place]) => place)
    .map(([, all]) => all)
    .filter(all => sumOf(all, changeOf) !== 0);
}

/** The declared ones that such a check tells of. */
export const monthsToCorrect = (documents: readonly TypedDocument[]) => [
  ...new Set(uncorrected(documents, () => true).map(all => all[0]!.period)),
];

/** Only what changed in the VAT of a declared document matters. */
export function checkCorrections(month: Month, documents: readonly TypedDocument[]) {
  const isTold = ({ period, voidedOn }: Correction) =>
    month.declared ? period === month.period : period < month.period && voidedOn >= `${month.period}-01`;
  for (const all of uncorrected(documents, isTold)) {
    const [first, change] = [all[0], sumOf(all, changeOf)];
    const [name, pesos] = [formatMonth(first!.period), formatPesos(Math.abs(change))];
    const anew = `rectifica el de ${name} en sii.cl y reábrelo aquí.`;
    const corrected =
      `Corregiste ${numbersOf(all.flatMap(one => one.now))} después de declarar ${name}, y su IVA ` +
      `${change > 0 ? "subió" : "bajó"} ${pesos}`;
    const unused = first!.direction === "compra" ? "es crédito que aún no usas" : "falta declararlo";
    month.checks.push(
      warning(
        isGone(first!)
          ? `Anulaste ${numbersOf(all.flatMap(one => one.was))}, con ${pesos} de IVA que ya usaste en el F29 de ` +
              `${name}. Si el proveedor anuló su documento, su nota de crédito (tipo 61) va en el F29 del mes en que ` +
              `la recibas; si estaba mal anotado, ${anew}`
          : change < 0
            ? `${corrected}. Si fue por una nota de crédito (tipo 61), basta con que esté en el F29 de su mes; ` +
              `si estaba mal anotado, ${anew}`
            : `${corrected}: ${unused}. Rectifica ese F29 en sii.cl y reábrelo aquí.`,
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
