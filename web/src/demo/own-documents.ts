// The business's own records as the tax documents of a month, for as long as no register is imported.
import { siiTypeOf } from "../areas/documents/kinds";
import { addMonths, formatMonth, formatPesos, groupBy, sumOf } from "../base";
import type { DocTotals, F29DocView, F29View, PurchaseDetail, PurchaseKind, TaxDirection } from "../base/api";
import { F29_FORM } from "../base/tables";
import { business } from "./business";
import { correctedBy } from "./corrected";
import { customerOf, supplierOf } from "./customers";
import { liveExpenses, spending } from "./expenses";
import { importing, pesosOfCost } from "./imports";
import { sorted, warning, withoutZeros } from "./operation";
import { declaredBetween, f29Months } from "./periods";
import { buying, livePurchases } from "./purchases";
import { liveSales, type Sale, selling } from "./sales";
import { part } from "./state";

/** With what the page never sees: whose document it is, and when an own record was noted. */
export interface Line extends F29DocView {
  rut: string | null;
  noted_at: string | null;
}
export type TypedDocument = { period: string; doc: Line };

export type Month = Pick<F29View, "period" | "checks" | "declared"> & { docs: Line[] };
type Amounts = Pick<DocTotals, "exempt_minor" | "net_minor" | "tax_minor">;

export const taxDocument = (direction: TaxDirection, sii_type: number, given: Partial<Line>): Line => ({
  origin: "orvane",
  id: null,
  folio: null,
  issue_date: null,
  counterpart: null,
  direction,
  sii_type,
  count: 1,
  exempt_minor: 0,
  net_minor: 0,
  tax_minor: 0,
  tax_non_rec_minor: 0,
  common_use_tax_minor: 0,
  kind: direction === "compra" ? "giro" : null,
  not_of_business: false,
  reference: null,
  uid: null,
  rut: null,
  noted_at: null,
  ...given,
});

export const chosenKinds = part(() => ({ of: {} as Record<string, PurchaseKind | undefined> }));

/** Noted anew, a purchase keeps the kind that was chosen. */
export const chosenKindOf = (uid: string | undefined): PurchaseKind =>
  uid ? (chosenKinds.of[uid] ?? chosenKindOf(correctedBy(uid))) : "giro";

/** Folios and RUTs are written in different ways. */
export const plainCode = (text: string | null) => withoutZeros((text ?? "").toUpperCase().replace(/[^\dK]/g, ""));

const baseOf = (doc: F29DocView) => doc.exempt_minor + doc.net_minor;
export const isCreditNote = ({ sii_type }: F29DocView) => F29_FORM.credit_notes.includes(sii_type);

/** After its own, a purchase may still stand in the F29 of these. */
export const MONTHS_OF_CREDIT = 2;

/** Whoever types one in may leave out its folio, day and RUT. Sales may well be alike. */
export function isSameDocument(one: Line, other: Line) {
  if (one.direction !== other.direction || one.sii_type !== other.sii_type) return false;
  const [rut, otherRut] = [plainCode(one.rut), plainCode(other.rut)];
  if (rut && otherRut && rut !== otherRut) return false;
  const sameTax = one.tax_minor === other.tax_minor;
  const sameAmounts = sameTax && baseOf(one) === baseOf(other);
  const [folio, otherFolio] = [plainCode(one.folio), plainCode(other.folio)];
  if (folio && otherFolio)
    return folio === otherFolio && (!!(rut && otherRut) || (one.tax_minor ? sameTax : sameAmounts));
  const mayShareDay = !one.issue_date || !other.issue_date || one.issue_date === other.issue_date;
  return one.direction === "compra" && mayShareDay && sameAmounts;
}

/** The first ones, and how many more. */
export function someOf(numbers: readonly string[]) {
  const MOST = 8;
  const first = numbers.slice(0, MOST).join(", ");
  return numbers.length > MOST ? `${first} y ${numbers.length - MOST} más` : first;
}

function add(month: Month, direction: TaxDirection, kind: string | null, amounts: Amounts, more: Partial<Line>) {
  const [{ exempt_minor, net_minor, tax_minor }, type] = [amounts, siiTypeOf(kind, amounts)];
  if (type) month.docs.push(taxDocument(direction, type, { exempt_minor, net_minor, tax_minor, ...more }));
}

const inMonth = <T extends { number: string }>(
  { period }: Pick<Month, "period">,
  list: T[],
  dateOf: (one: T) => string,
) => sorted(list, one => dateOf(one) + one.number).filter(one => dateOf(one).startsWith(period));

/** One warning for all of them, which begins with their count. */
function warnOf(month: Month, list: unknown[], text: string) {
  if (list.length > 0) month.checks.push(warning(`${list.length} ${text}`));
}

/** A sale belongs to the day of its tax document, and while that has none, to its own. */
export const taxDateOf = (sale: Sale) => sale.external_ref?.issue_date ?? sale.issue_date;

const salesBeing = (month: Pick<Month, "period">, state: Sale["documentation_state"], sales = liveSales()) =>
  inMonth(month, sales, taxDateOf).filter(sale => sale.documentation_state === state);

const worth = (sales: Sale[]) => formatPesos(sumOf(sales, sale => sale.totals.total_minor));

function checkUndocumented(month: Month, advice: string) {
  const pending = salesBeing(month, "pendiente");
  const text = `${pending.length} venta(s) del mes por ${worth(pending)} siguen sin documentar: ${advice}.`;
  if (pending.length > 0) month.checks.push({ ...warning(text), code: 538 });
}

/** Of a dispatch guide alone it has none. */
const hasType = (sale: Sale) => siiTypeOf(sale.external_ref?.doc_kind ?? null, sale.totals) !== null;

/** The sales that have the document of a voided one today. Noted anew with it, that document stands. */
export const notedAnew = ({ external_ref, ...voided }: Sale) =>
  salesBeing({ period: "" }, "documentada").filter(
    ({ external_ref: own }) =>
      own?.external_number &&
      withoutZeros(own.external_number) === withoutZeros(external_ref?.external_number ?? "") &&
      own.doc_kind === external_ref?.doc_kind &&
      own.marked_at >= changedAt(voided),
  );

/** Those whose document needs a credit note. */
const voidedSales = () =>
  sorted(selling.sales, sale => taxDateOf(sale) + sale.number).filter(
    sale =>
      sale.commercial_state === "anulada" &&
      sale.documentation_state === "documentada" &&
      hasType(sale) &&
      notedAnew(sale).length === 0,
  );

/** Takes the document of these amounts out of those typed in, if it is there. */
function take(typed: TypedDocument[], { totals }: Sale, fits: (one: TypedDocument) => boolean) {
  const place = typed.findIndex(
    one =>
      one.doc.tax_minor === totals.tax_minor && baseOf(one.doc) + one.doc.tax_minor === totals.total_minor && fits(one),
  );
  return place >= 0 && typed.splice(place, 1).length > 0;
}

export const changedAt = (sale: Pick<Sale, "timeline">) => sale.timeline.at(-1)?.at ?? "";

/**
 * The voided sales whose credit note the user typed in. It lowers the VAT of its month, so the sale counts in its own.
 */
function creditedSales(typed: readonly TypedDocument[]) {
  const notes = typed.filter(({ doc }) => doc.direction === "venta" && isCreditNote(doc));
  return voidedSales().filter(sale => {
    const month = taxDateOf(sale).slice(0, 7);
    return take(
      notes,
      sale,
      one => one.period === month || (one.period > month && changedAt(sale).slice(0, 7) > month),
    );
  });
}

/** Saved without VAT, with goods that bear it, under a document that does too. */
const lacksVat = (
  kind: string | null,
  { totals, lines }: { totals: DocTotals; lines: { taxable: boolean; net_minor: number }[] },
) =>
  totals.tax_minor === 0 &&
  lines.some(line => line.taxable && line.net_minor > 0) &&
  [33, 39, 48].includes(siiTypeOf(kind, { tax_minor: 1, exempt_minor: 0 }) ?? 0);

function checkUntaxed(month: Month, list: { number: string; totals: DocTotals }[], what: string, advice: string) {
  if (!business.profile.tax_enabled) return;
  const total = formatPesos(sumOf(list, one => one.totals.total_minor));
  warnOf(
    month,
    list,
    `${what}(s) del mes por ${total} se guardaron sin IVA, cuando aún no tenías una tasa: ` +
      `${someOf(list.map(one => one.number))}. ` +
      `Si su documento lleva IVA, anúlalas y regístralas de nuevo${advice}.`,
  );
}

export function addOwnSales(month: Month, typed: readonly TypedDocument[]) {
  const credited = creditedSales(typed);
  const documents = typed.filter(({ doc }) => doc.direction === "venta" && !isCreditNote(doc));
  const [voided, lacksCreditNote]: Sale[][] = [[], []];
  const undone = voidedSales();
  for (const sale of inMonth(month, [...liveSales(), ...undone], taxDateOf)) {
    if (sale.documentation_state !== "documentada") continue;
    if (undone.includes(sale)) {
      const isTyped = take(documents, sale, one => one.period === month.period);
      const hasCreditNote = credited.includes(sale);
      if (!hasCreditNote) (isTyped ? lacksCreditNote : voided)!.push(sale);
      if (isTyped || !hasCreditNote) continue;
    }
    add(month, "venta", sale.external_ref?.doc_kind ?? null, sale.totals, {
      folio: sale.external_ref?.external_number ?? null,
      issue_date: taxDateOf(sale),
      counterpart: sale.customer_uid && customerOf(sale.customer_uid).name,
      reference: sale.number,
      rut: sale.customer_uid && customerOf(sale.customer_uid).rut,
      noted_at: sale.external_ref?.marked_at ?? null,
    });
  }

  checkUntaxed(
    month,
    inMonth(month, liveSales(), taxDateOf).filter(sale => lacksVat(sale.external_ref?.doc_kind ?? null, sale)),
    "venta",
    ": sin eso tu F29 paga de menos",
  );
  checkUndocumented(month, "no entran al borrador hasta que anotes su factura o boleta");
  const onlyGuide = salesBeing(month, "documentada").filter(sale => !hasType(sale));
  warnOf(
    month,
    onlyGuide,
    `venta(s) del mes por ${worth(onlyGuide)} tienen solo guía de despacho: ` +
      "no entran al borrador hasta que anotes su factura o boleta.",
  );
  for (const sale of undone) {
    const period = taxDateOf(sale).slice(0, 7);
    const declaredAt = f29Months.byPeriod[period]?.declared?.at;
    const declared =
      period < month.period && declaredAt && declaredAt <= changedAt(sale) && changedAt(sale).startsWith(month.period);
    if (!declared || credited.includes(sale)) continue;
    const text =
      `Anulaste ${sale.number}, que ya declaraste en el F29 de ${formatMonth(period)}: agrega a mano su nota de ` +
      `crédito (tipo 61, con ${formatPesos(sale.totals.tax_minor)} de IVA) en el F29 del mes en que la emitas.`;
    month.checks.push(warning(text));
  }
  const tellVoided = (sales: Sale[], advice: string) =>
    warnOf(month, sales, `venta(s) documentada(s) por ${worth(sales)} se anularon${advice}`);
  tellVoided(
    voided!,
    month.declared
      ? ". Si el F29 que declaraste las incluía, su nota de crédito va en el F29 del mes en que la emitas: " +
          "agrégala ahí."
      : " y quedaron fuera del borrador: su factura o boleta y su nota de crédito se compensan. " +
          "Si emitiste la nota en otro mes, agrégala a mano en el F29 de ese mes.",
  );
  tellVoided(
    lacksCreditNote!,
    " y agregaste solo su factura o boleta: agrega también su nota de crédito, en el mes en que la emitas.",
  );
  const without = salesBeing(month, "no_aplica").filter(sale => sale.totals.tax_minor > 0);
  warnOf(
    month,
    without,
    `venta(s) del mes con IVA por ${worth(without)} tienen su documentación como «no aplica»: ` +
      "no entran al borrador. " +
      "Si emitiste factura o boleta, anótala en la venta o importa el registro de ventas del SII.",
  );
}

const BOLETAS = [35, 38, 39, 41];

/** What an imported register of sales may lack. */
export function checkSalesRegister(month: Month) {
  checkUndocumented(month, "revisa que tengan su factura o boleta y que esté en el registro");
  if (month.docs.some(doc => doc.direction === "venta" && BOLETAS.includes(doc.sii_type))) return;
  const own = salesBeing(month, "documentada").filter(sale =>
    BOLETAS.includes(siiTypeOf(sale.external_ref?.doc_kind ?? null, sale.totals) ?? 0),
  );
  if (own.length === 0) return;
  const tax = formatPesos(sumOf(own, sale => sale.totals.tax_minor));
  month.checks.push(
    warning(
      `El registro de ventas no trae boletas, y en ORVANE hay ${own.length} documentada(s) con ${tax} de IVA: ` +
        "agrégalas a mano como un resumen del mes.",
    ),
  );
}

function addExpenses(month: Month, all = liveExpenses()) {
  const expenses = inMonth(month, all, one => one.date).filter(one => one.tax_minor > 0);
  for (const {
    uid,
    number: reference,
    date: issue_date,
    supplier_uid,
    description,
    net_minor,
    tax_minor,
    ...one
  } of expenses) {
    const supplier = supplier_uid ? supplierOf(supplier_uid) : { name: description, rut: null };
    const more = { counterpart: supplier.name, rut: supplier.rut, noted_at: one.timeline[0]?.at ?? null };
    const kind = chosenKinds.of[uid] ?? "giro";
    month.docs.push(taxDocument("compra", 33, { issue_date, net_minor, tax_minor, reference, uid, kind, ...more }));
  }
  warnOf(
    month,
    expenses.filter(({ uid }) => !chosenKinds.of[uid]),
    "gasto(s) con IVA se tomaron como facturas del giro. Si alguno se pagó con boleta, su IVA no da crédito: " +
      "márcalo como «Sin derecho a crédito» en «Compras y ventas del mes» → Compras.",
  );
}

const importCosts = () =>
  importing.imports.flatMap(folder =>
    folder.costs.map(cost => ({
      ...cost,
      import_uid: folder.uid,
      number: folder.number,
      day: cost.cost_date ?? cost.created_at.slice(0, 10),
      pesos: pesosOfCost(cost, folder),
      counts: cost.status === "vigente" && folder.stage !== "anulada",
    })),
  );

/** The VAT of imports and of their services, on its day. */
export const importTaxes = () =>
  importCosts().filter(cost => cost.counts && (cost.kind === "iva_importacion" || cost.recoverable_tax));

/**
 * The VAT of an import that was voided after its month had been declared, with what was noted anew for the same
 * document, or in the same month when its number was the mistake.
 */
export function correctedImportVat() {
  const credits = importCosts().filter(cost => cost.recoverable_tax && !cost.is_estimate);
  return credits.flatMap(was => {
    const declared = declaredBetween(was.created_at, was.voided_at ?? "", "compra", was.day);
    if (!declared) return [];
    const period = was.day.slice(0, 7);
    const now = credits.filter(
      one =>
        one.counts &&
        one.import_uid === was.import_uid &&
        one.kind === was.kind &&
        one.created_at >= declared.at &&
        ((one.document_ref && withoutZeros(one.document_ref) === withoutZeros(was.document_ref ?? "")) ||
          one.day.startsWith(period)),
    );
    return [{ period, was, now, stands: declared.stands }];
  });
}

/** Tells of which months' F29 have these already. */
export function tellCountedElsewhere(month: Month, records: { period: string; number: string }[]) {
  for (const [period, there] of sorted([...groupBy(records, one => one.period)], ([period]) => period)) {
    const numbers = someOf(there.map(one => one.number).sort());
    month.checks.push(
      warning(`El F29 de ${formatMonth(period)} ya tiene el documento de ${numbers}: cuenta solo allá.`),
    );
  }
}

/** The costs that name one import declaration make one document. A service's VAT stands on an invoice of its own. */
function addImportVat(month: Month) {
  const anew = sorted(correctedImportVat(), ({ period }) => period);
  const declared = new Map<number, string>();
  for (const { period, now } of anew) for (const { id } of now) if (!declared.has(id)) declared.set(id, period);
  const standing = new Set(anew.filter(one => one.stands).flatMap(({ now }) => now.map(({ id }) => id)));
  const isElsewhere = ({ id }: { id: number }) => (declared.get(id) ?? month.period) !== month.period;
  const all = sorted(importTaxes(), cost => cost.day + cost.number).filter(
    cost => cost.day.startsWith(month.period) || declared.get(cost.id) === month.period,
  );
  const taxes = all.filter(cost => !isElsewhere(cost));
  const notedAt = ({ id, created_at }: { id: number; created_at: string }) => (standing.has(id) ? null : created_at);
  const costs = taxes.filter(cost => cost.kind === "iva_importacion");
  for (const cost of taxes)
    if (cost.kind !== "iva_importacion" && !cost.is_estimate && cost.pesos !== 0)
      month.docs.push(
        taxDocument("compra", 33, {
          folio: cost.document_ref,
          issue_date: cost.day,
          counterpart: cost.supplier_uid && supplierOf(cost.supplier_uid).name,
          tax_minor: cost.pesos,
          reference: cost.number,
          noted_at: notedAt(cost),
        }),
      );
  const real = costs.filter(cost => !cost.is_estimate && cost.pesos !== 0);
  for (const { number } of real.filter(cost => !cost.document_ref))
    month.checks.push(
      warning(`El IVA de importación de ${number} no tiene número de declaración de ingreso: agrégalo en la carpeta.`),
    );
  const declarations = groupBy(real, cost => cost.document_ref ?? `${cost.number}·${cost.day}`);
  for (const [, parts] of sorted([...declarations], ([name]) => name))
    month.docs.push(
      taxDocument("compra", 914, {
        folio: parts[0]!.document_ref,
        issue_date: parts[0]!.day,
        reference: parts[0]!.number,
        noted_at: notedAt(parts[0]!),
        counterpart: "Servicio Nacional de Aduanas",
        tax_minor: sumOf(parts, cost => (cost.recoverable_tax ? cost.pesos : 0)),
        tax_non_rec_minor: sumOf(parts, cost => (cost.recoverable_tax ? 0 : cost.pesos)),
        kind: parts.some(cost => cost.recoverable_tax) ? "giro" : "sin_derecho",
      }),
    );
  tellCountedElsewhere(
    month,
    all.filter(isElsewhere).map(({ id, number }) => ({ number, period: declared.get(id)! })),
  );
  warnOf(
    month,
    costs.filter(cost => cost.is_estimate),
    "IVA de importación del mes todavía es estimado: " +
      "no entra al borrador hasta que ingreses el monto real de la declaración de ingreso.",
  );
}

/** A voided purchase has given its folio free, and is known by it all the same. */
export const folioOf = ({ doc_number, number }: Pick<PurchaseDetail, "doc_number" | "number">) =>
  doc_number?.replace(` (anulado ${number})`, "") ?? null;

function addPurchases(month: Month, all = livePurchases()) {
  const purchases = inMonth(month, all, one => one.issue_date);
  for (const purchase of purchases)
    add(month, "compra", purchase.doc_kind, purchase.totals, {
      folio: folioOf(purchase),
      issue_date: purchase.issue_date,
      counterpart: supplierOf(purchase.supplier_uid).name,
      reference: purchase.number,
      uid: purchase.uid,
      kind: chosenKindOf(purchase.uid),
      rut: supplierOf(purchase.supplier_uid).rut,
      noted_at: purchase.timeline[0]?.at ?? null,
    });
  checkUntaxed(
    month,
    purchases.filter(purchase => lacksVat(purchase.doc_kind, purchase)),
    "compra",
    " para no perder su crédito",
  );
}

export function addOwnPurchases(month: Month, typed: readonly TypedDocument[]) {
  addPurchases(month);
  addExpenses(month);
  addImportVat(month);
  const periodOf = (own: Line) =>
    own.origin === "orvane" &&
    own.direction === "compra" &&
    typed.find(
      one =>
        one.period >= month.period &&
        one.period <= addMonths(month.period, MONTHS_OF_CREDIT) &&
        isSameDocument(one.doc, own),
    )?.period;
  for (const [period, docs] of sorted([...groupBy(month.docs, doc => periodOf(doc) || "")], ([period]) => period))
    if (period) {
      const numbers = someOf(docs.map(doc => doc.reference ?? ""));
      const text = `Agregaste a mano en el F29 de ${formatMonth(period)} lo que ORVANE tiene como ${numbers}: `;
      month.checks.push(warning(`${text}cuenta solo allá.`));
    }
  month.docs = month.docs.filter(doc => !periodOf(doc));
}

/** Typed into this month, they go on counting there. */
export function checkVoidedPurchases(month: Month) {
  const [valid, voided] = [false, true].map(isVoid => {
    const docs: Line[] = [];
    for (let back = 0; back <= MONTHS_OF_CREDIT; ++back) {
      const own = { period: addMonths(month.period, -back), checks: [], declared: null, docs };
      addPurchases(own, isVoid ? buying.purchases.filter(one => one.status === "anulada") : livePurchases());
      addExpenses(own, isVoid ? spending.expenses.filter(one => one.status === "anulado") : liveExpenses());
    }
    return docs;
  });
  for (const line of month.docs) {
    if (line.origin !== "manual" || line.direction !== "compra" || line.tax_minor <= 0) continue;
    const isSame = (own: Line) => own.tax_minor === line.tax_minor && isSameDocument(own, line);
    const found = voided!.find(isSame);
    if (!found || valid!.some(isSame)) continue;
    const advice = month.declared
      ? "revisa si debes rectificar lo que declaraste"
      : "quítalo en «Compras y ventas del mes» → Compras";
    const text =
      `Anulaste ${found.reference}, pero su documento${line.folio ? ` ${line.folio}` : ""} sigue en este F29 con ` +
      `${formatPesos(line.tax_minor)} de IVA, porque lo agregaste a mano: si estaba mal anotado, ${advice}.`;
    month.checks.push(warning(text));
  }
}

/** The credit of an import is easily lost: the register may lack its declaration. */
export function checkPurchaseRegister(month: Month, typedIn: F29DocView[]) {
  const own = { ...month, docs: [] as Line[], checks: [] };
  addImportVat(own);
  for (const { sii_type, folio, tax_minor, reference } of own.docs) {
    const same = (doc: F29DocView) =>
      doc.sii_type === sii_type && plainCode(folio) !== "" && plainCode(doc.folio) === plainCode(folio);
    const known =
      month.docs.some(doc => doc.sii_type === sii_type && doc.tax_minor === tax_minor) || typedIn.some(same);
    if (sii_type !== 914 || tax_minor <= 0 || known) continue;
    const text =
      `El registro de compras no trae la declaración de ingreso${folio ? ` ${folio}` : ""} de ${reference}, ` +
      `con ${formatPesos(tax_minor)} de IVA: agrégala a mano (tipo 914) para no perder ese crédito.`;
    month.checks.push({ ...warning(text), code: 535 });
  }
}
