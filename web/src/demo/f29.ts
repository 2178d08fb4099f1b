// The monthly return: what the user types, imports and declares.
import { isExemptType } from "../areas/documents/kinds";
import { MOST_PESOS } from "../areas/tax/codes";
import { KIND_OPTIONS, REGIME_LABELS } from "../areas/tax/labels";
import { parseRcv } from "../areas/tax/rcv";
import { addDays, addMonths, formatMonth, formatPesos, groupBy, lastDayOf, sumOf } from "../base";
import type { F29Source, F29View, TaxDirection, TaxProfile, TaxProfileInput } from "../base/api";
import { F29_FORM } from "../base/tables";
import { errorText } from "../core/backend";
import { checkCorrections, ownPurchasesBefore } from "./corrections";
import { f29Payment, isF29Late, pendingDuties, pendingPayroll } from "./duties";
import { liveExpenses } from "./expenses";
import { DIRECTIONS, type Draft, draftOf, monthOf, NO_PROFILE, noInputs, taxes } from "./f29-draft";
import { money } from "./money";
import { change, found, type Operations, refuse, required, sorted, text, warning, within } from "./operation";
import {
  chosenKinds,
  isSameDocument,
  type Line,
  MONTHS_OF_CREDIT,
  plainCode,
  someOf,
  taxDocument,
} from "./own-documents";
import { checkedPeriod, f29Months, openPeriod } from "./periods";
import { livePurchases } from "./purchases";
import { clock, now } from "./state";

const cameLate = ({ declared }: Draft, line: Line) => !!declared?.at && (line.noted_at ?? "") > declared.at;

const lateOf = (month: Draft, direction: TaxDirection) =>
  month.docs.filter(
    doc =>
      doc.direction === direction &&
      doc.tax_minor > 0 &&
      cameLate(month, doc) &&
      !F29_FORM.credit_notes.includes(doc.sii_type),
  );

const lacksSales = (month: Draft) =>
  lateOf(month, "venta").length > 0 && month.declared?.codes[538] !== month.result.codes[538];

/** Documented lately, after they were declared. */
export function monthsLackingSales() {
  const MOST_DAYS = 60;
  const since = addDays(clock.today, -MOST_DAYS);
  return Object.keys(f29Months.byPeriod).filter(period => {
    const month = draftOf(period);
    return lacksSales(month) && lateOf(month, "venta").some(doc => doc.noted_at! >= since);
  });
}

/** What was noted after its month was declared stands in no declaration. */
function checkLate(month: Draft) {
  const tell = (text: string) => month.checks.push(warning(text));
  const late = (of: Draft, direction: TaxDirection) => {
    const docs = lateOf(of, direction);
    const tax = formatPesos(sumOf(docs, doc => doc.tax_minor));
    return docs.length > 0 && `${someOf(docs.map(doc => doc.reference ?? ""))}, con ${tax} de IVA`;
  };
  if (!month.declared) {
    for (let back = 1; back <= MONTHS_OF_CREDIT; ++back) {
      const before = draftOf(addMonths(month.period, -back));
      if (!before.declared) return;
      const bought = late(before, "compra");
      if (bought)
        tell(
          `Anotaste después de declarar ${formatMonth(before.period)}: ${bought}. Para no perder ese crédito, ` +
            "agrégalo aquí: «Compras y ventas del mes» → Compras → «Agregar a mano», con su folio y su fecha.",
        );
    }
    return;
  }
  const [sold, bought] = [late(month, "venta"), late(month, "compra")];
  if (lacksSales(month))
    tell(
      `Documentaste después de declarar: ${sold}. ` +
        "Si no iba en lo que declaraste, rectifica el F29 en sii.cl y reábrelo aquí.",
    );
  if (!bought) return;
  let open = addMonths(month.period, 1);
  while (monthOf(open).declared) open = addMonths(open, 1);
  tell(
    `Anotaste después de declarar: ${bought}. Ese crédito no está en lo que declaraste. ${
      open <= addMonths(month.period, MONTHS_OF_CREDIT)
        ? `No reabras este mes: agrégalo a mano en el F29 de ${formatMonth(open)}.`
        : "Pregúntale a tu contador cómo recuperarlo."
    }`,
  );
}

/** In an earlier month that has one and is still a draft. */
function remnantWaitsIn(month: Draft) {
  const MOST_MONTHS = 12;
  let before = month;
  for (let back = 1; back <= MOST_MONTHS; ++back) {
    if (before.declared || before.remnant_from || before.inputs.remnant_amount !== null) break;
    before = draftOf(addMonths(month.period, -back));
    const remnant = before.result.codes[77];
    if (!remnant) continue;
    const text =
      `El F29 de ${formatMonth(before.period)} sigue en borrador, con un remanente de ${formatPesos(remnant)}: ` +
      "pasa al mes siguiente cuando lo marques como declarado.";
    month.checks.push({ ...warning(text), code: 504 });
    return before.period;
  }
  return null;
}

function f29Of(period: string): F29View {
  const month = draftOf(checkedPeriod(period));
  const remnant_waits_in = remnantWaitsIn(month);
  checkLate(month);
  checkCorrections(month, taxes.documents);
  const declared = month.declared && { ...month.declared, ...f29Payment(period) };
  const { expected_minor: _, ...view } = month;
  return {
    ...view,
    declared,
    is_late: isF29Late(period),
    remnant_waits_in,
    docs: month.docs.map(({ rut: _, noted_at: __, ...doc }) => doc),
  };
}

const directionOf = (given: string) =>
  DIRECTIONS.find(one => one === given) ?? refuse("Indica si es el registro de compras o de ventas.");
const kindOf = (given: string) =>
  KIND_OPTIONS.find(one => one.value === given)?.value ?? refuse("Clasificación de compra no válida.");

const store = (period: string, doc: Line) => taxes.documents.push({ period, doc: { ...doc, id: ++taxes.lastId } });

const keyOf = (sii_type: number, folio: string | null, rut: string | null) =>
  folio && rut && `${sii_type} ${plainCode(folio)} ${plainCode(rut)}`;

function ensureCountedNowhere(period: string, given: Line) {
  for (let away = -MONTHS_OF_CREDIT; away <= MONTHS_OF_CREDIT; ++away) {
    const month = draftOf(addMonths(period, away));
    const same = month.docs.find(line => isSameDocument(line, given) && !cameLate(month, line));
    const number = same?.reference ? ` (${same.reference})` : "";
    if (same)
      refuse(
        `Ese documento ya está en el F29 de ${formatMonth(month.period)}${number}: ` +
          "si es otro, anota su folio, su fecha y su RUT.",
      );
  }
}

/** A document counts once. Answers what tells the month whose F29 has a row of a register already, if any. */
function countedElsewhere(period: string, direction: TaxDirection) {
  const stored = taxes.documents.filter(one => one.doc.direction === direction && one.period !== period);
  const own = direction === "compra" ? ownPurchasesBefore(period) : [];
  const months = new Map<string, string>();
  for (const one of [...sorted(stored, one => one.period).map(({ doc, ...one }) => ({ ...doc, ...one })), ...own]) {
    const key = keyOf(one.sii_type, one.folio, one.rut);
    if (key && !months.has(key)) months.set(key, one.period);
  }
  // Those typed in may lack their RUT, and this month's own stay when a register comes.
  const typed = taxes.documents.filter(({ doc }) => doc.origin === "manual" && doc.folio);
  return (row: ReturnType<typeof parseRcv>["rows"][number]) => {
    const { sii_type, folio, counterpart_rut: rut, exempt_minor, net_minor, tax_minor } = row;
    const line = taxDocument(direction, sii_type, { folio, rut, exempt_minor, net_minor, tax_minor });
    const same = folio && typed.find(one => isSameDocument(one.doc, line));
    return months.get(keyOf(sii_type, folio, rut) || "") ?? (same ? same.period : "");
  };
}

function documentToChange(id: number) {
  const stored = found(
    taxes.documents.find(one => one.doc.id === id),
    "el documento",
  );
  openPeriod(stored.period);
  return stored;
}

/** Its documents go with it; those typed in stay. */
function dropRegister(period: string, direction: string) {
  taxes.documents = taxes.documents.filter(
    one => one.period !== period || one.doc.direction !== direction || one.doc.origin !== "rcv",
  );
  f29Months.registers = f29Months.registers.filter(one => one.period !== period || one.source.direction !== direction);
}

function readRegister(content: string) {
  try {
    return parseRcv(content);
  } catch (error) {
    return refuse(`${errorText(error).replace(/./, first => first.toUpperCase())}.`);
  }
}

function checkedProfile(given: TaxProfileInput): TaxProfile {
  const profile = { ...NO_PROFILE, ...given };
  if (!Object.hasOwn(REGIME_LABELS, profile.regime)) refuse("Régimen tributario no válido.");
  if (!within(profile.ppm_rate_ppm, 0, 100_000)) refuse("La tasa de PPM debe estar entre 0 % y 10 %.");
  if (!within(profile.utm_decimals, 0, 6) || !within(profile.due_day, 1, 28))
    refuse("Revisa los decimales de UTM (0 a 6) y el día de vencimiento (1 a 28).");
  return profile;
}

export const f29Operations = {
  tax_profile: () => taxes.profile,
  save_tax_profile: change("impuestos.perfil", ({ profile }) => (taxes.profile = checkedProfile(profile))),

  f29: ({ period }) => f29Of(period),
  pending_payroll: ({ period }) => pendingPayroll(checkedPeriod(period)),
  pending_duties: pendingDuties,
  save_f29_inputs: change("f29.datos", ({ period, inputs: given }) => {
    const [month, inputs] = [monthOf(openPeriod(period)), { ...noInputs(), ...given }];
    const foreign = Object.keys(inputs.manual).find(code => !F29_FORM.manual_codes.includes(Number(code)));
    if (foreign) refuse(`El código ${foreign} no se ingresa a mano.`);
    const amounts = [
      inputs.remnant_amount,
      inputs.ppm_credit,
      inputs.ppm_base_override,
      ...Object.values(inputs.manual),
    ];
    const utms = [inputs.utm_prev, inputs.utm_cur];
    if (!amounts.every(amount => within(amount, 0, MOST_PESOS)) || !utms.every(utm => within(utm, 1, 10_000_000)))
      refuse("Revisa los montos ingresados.", "monto");
    const kept_profile = inputs.kept_profile && checkedProfile(inputs.kept_profile);
    f29Months.byPeriod[period] = { ...month, inputs: { ...inputs, kept_profile } };
    return f29Of(period);
  }),
  mark_f29_declared: change("f29.declarar", ({ period, declared77, declared91, folio }) => {
    const { inputs, profile, result } = f29Of(openPeriod(period));
    if (lastDayOf(period) >= clock.today) refuse("Solo se declaran meses ya terminados.", "mes");
    if (!within(declared77, 0, MOST_PESOS) || !within(declared91, 0, MOST_PESOS))
      refuse("Revisa los montos declarados.", "monto");
    const { codes } = result;
    const { reopened } = monthOf(period);
    // Filed once more as before, with a draft that says otherwise: what came since is still in no declaration.
    const unchanged =
      reopened?.declared_77 === declared77 &&
      reopened.declared_91 === declared91 &&
      (codes[77] !== declared77 || codes[91] !== declared91);
    const drafted = unchanged ? reopened : { at: now(), codes };
    const filed = { declared_77: declared77, declared_91: declared91, folio: text(folio) };
    const declared = { ...drafted, ...filed, unpaid_minor: declared91, noted_fines_minor: 0, payment: null };
    f29Months.byPeriod[period] = { inputs: { ...inputs, kept_profile: profile }, declared };
    if (!unchanged)
      f29Months.declarations.push({
        ...{ period, at: declared.at!, amount: declared91, transfers: money.transfers.length },
      });
    return f29Of(period);
  }),
  reopen_f29: change("f29.reabrir", ({ period, reason }) => {
    required(reason, "Indica por qué se reabre.", "motivo");
    const month = monthOf(period);
    if (month.inputs.kept_profile?.ppm_rate_ppm === null) month.inputs.kept_profile = null;
    month.reopened = month.declared ?? month.reopened;
    month.declared = null;
    return f29Of(period);
  }),

  add_tax_document: change("f29.documento", ({ period, input }) => {
    const { sii_type, exempt_minor = 0, net_minor = 0, tax_minor = 0, not_of_business = false } = input;
    if (!within(sii_type, 1, 999)) refuse("Revisa el tipo de documento.");
    const count = input.doc_count ?? 1;
    if (!within(count, 1, 1_000_000) || [exempt_minor, net_minor, tax_minor].some(one => Math.abs(one) > MOST_PESOS))
      refuse("Revisa la cantidad y los montos.", "monto");
    if (F29_FORM.credit_notes.includes(sii_type) && Math.min(exempt_minor, net_minor, tax_minor) < 0)
      refuse("Escribe los montos de la nota de crédito sin signo menos: el F29 ya los resta.", "monto");
    if (isExemptType(sii_type) && tax_minor !== 0)
      refuse("Un documento exento no lleva IVA: deja el IVA en $0 o elige otro tipo.", "monto");
    const doc = taxDocument(directionOf(input.direction), sii_type, {
      origin: "manual",
      folio: text(input.folio),
      issue_date: text(input.issue_date),
      counterpart: text(input.counterpart_name) ?? text(input.counterpart_rut),
      kind: input.purchase_kind ? kindOf(input.purchase_kind) : null,
      rut: text(input.counterpart_rut),
      ...{ count, exempt_minor, net_minor, tax_minor, not_of_business },
    });
    ensureCountedNowhere(openPeriod(period), doc);
    store(period, doc);
    return f29Of(period);
  }),
  delete_tax_document: change("f29.documento_quitar", ({ id }) => {
    const stored = documentToChange(id);
    if (stored.doc.origin !== "manual")
      refuse("Solo se quitan documentos ingresados a mano; para el registro del SII, vuelve a importarlo.");
    taxes.documents = taxes.documents.filter(one => one !== stored);
    return f29Of(stored.period);
  }),
  set_tax_document_kind: change("f29.clasificar", ({ id, kind }) => {
    const { period, doc } = documentToChange(id);
    if (doc.direction !== "compra") refuse("Solo las compras se clasifican.");
    doc.kind = kindOf(kind);
    return f29Of(period);
  }),
  set_own_purchase_kind: change("f29.clasificar", ({ uid, kind }) => {
    const purchase = livePurchases().find(one => one.uid === uid);
    const day = purchase?.issue_date ?? liveExpenses().find(one => one.uid === uid)?.date;
    const period = openPeriod(found(day, "el documento").slice(0, 7));
    chosenKinds.of[uid] = kindOf(kind);
    return f29Of(period);
  }),

  import_rcv: change("f29.importar", ({ period, direction: given, fileName = null, text: content }) => {
    const direction = directionOf(given);
    dropRegister(openPeriod(period), direction);
    const { rows: read, skipped } = readRegister(content);
    if (read.length === 0) refuse("El archivo no tiene documentos.");
    const { "": rows = [], ...others } = Object.fromEntries(groupBy(read, countedElsewhere(period, direction)));
    const elsewhere = sorted(Object.entries(others), ([month]) => month).map(([period, { length }]) => ({
      period,
      documents: length,
    }));
    if (rows.length === 0 && !others[period])
      refuse(
        `Todos los documentos de este archivo ya están en el F29 de ` +
          `${elsewhere.map(one => formatMonth(one.period)).join(", ")}: ` +
          `revisa que sea el registro de ${formatMonth(period)}.`,
      );
    const source: F29Source = { direction, source: "rcv", file_name: fileName, imported_at: now(), rows: rows.length };
    f29Months.registers.push({ period, source });
    for (const { counterpart_name, counterpart_rut, doc_count: count, purchase_kind, total_minor: _, ...row } of rows) {
      const counterpart = counterpart_name ?? counterpart_rut;
      const classed = direction === "compra" && { kind: purchase_kind, not_of_business: false };
      const more = { ...classed, origin: "rcv" as const, counterpart, rut: counterpart_rut, count };
      store(period, taxDocument(direction, row.sii_type, { ...row, ...more }));
    }
    const other_period = rows.filter(row => row.issue_date && !row.issue_date.startsWith(period)).length;
    return { rows: rows.length, skipped, other_period, elsewhere, view: f29Of(period) };
  }),
  clear_rcv: change("f29.quitar_registro", ({ period, direction }) => {
    dropRegister(openPeriod(period), direction);
    return f29Of(period);
  }),
} satisfies Operations;
