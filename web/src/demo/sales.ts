import { hidesVat, saleDocumentKinds } from "../areas/documents/kinds";
import { addDays, formatDate, formatMoney, formatQty, joined, mulDiv, sumOf } from "../base";
import type {
  DispatchRow,
  DocLine,
  DocPayment,
  EffectInput,
  ExternalRef,
  LinkedDoc,
  QuoteDetail,
  QuoteListRow,
  SaleDetail,
  SaleFilterInput,
  SaleListRow,
  SaleTerms,
  SaleTermsInput,
} from "../base/api";
import { business } from "./business";
import { catalogOperations, referenceKinds } from "./catalog";
import { corrected, correctedBy, isCorrected, takePlace } from "./corrected";
import { customerOf } from "./customers";
import { goodsNamed, priceLines } from "./lines";
import {
  checkPayment,
  followDay,
  type Kept,
  keepPayments,
  paidBeyond,
  paidOf,
  paymentState,
  paymentsOf,
  recordPayment,
  settledBy,
  voidPayment,
  voidPayments,
} from "./money";
import {
  byUid,
  change,
  finds,
  found,
  newestFirst,
  type Operations,
  refuse,
  required,
  saved,
  sorted,
  stretchOf,
  tell,
  text,
  texts,
  withoutZeros,
} from "./operation";
import { clock, newUid, nextNumber, now, part } from "./state";
import {
  activeReservations,
  averageCost,
  bringBack,
  countedAsMoved,
  defaultWarehouse,
  goodOf,
  isCostUnknown,
  isCountedAfter,
  type Moving,
  movedAnew,
  moveStock,
  namedLines,
  onHand,
  type Product,
  productOf,
  reserved,
  stock,
} from "./stock";

type Derived =
  | "customer_name"
  | "customer_rut"
  | "wants_invoice"
  | "payment_state"
  | "total_minor"
  | "paid_minor"
  | "cost_minor"
  | "quote_number"
  | "quote_date"
  | "quote_total_minor"
  | "payments"
  | "chain"
  | "dispatch"
  | "paid_before"
  | "beyond"
  | "replaced_by";
export type Sale = Omit<SaleDetail, Derived>;
type Quote = Omit<
  QuoteDetail,
  "customer_name" | "customer_rut" | "total_minor" | "sale_number" | "sale_total_minor"
> & { prospect_name: string | null };

export const selling = part(() => ({ sales: [] as Sale[], quotes: [] as Quote[] }));

type State = Pick<Sale, "commercial_state">;
export const isDraft = (sale: State) => ["borrador", "cotizada", "aceptada"].includes(sale.commercial_state);
const isLive = (sale: State) => sale.commercial_state === "efectuada" || sale.commercial_state === "cerrada";
export const liveSales = () => selling.sales.filter(isLive);

export const saleOf = (uid: string) => found(byUid(selling.sales, uid), "esa venta");
const quoteOf = (uid: string) => found(byUid(selling.quotes, uid), "esa cotización");
export const customerName = (uid: string | null) => (uid ? customerOf(uid).name : "Cliente ocasional");
const customerRut = (uid: string | null) => uid && customerOf(uid).rut;
const sourceOf = (sale: Sale, date: string) => ({ type: sale.doc_type, uid: sale.uid, number: sale.number, date });

export const lineCost = ({ qty_milli, unit_cost_e4 }: DocLine) => mulDiv(qty_milli, unit_cost_e4 ?? 0, 10_000_000);

export function saleRow(sale: Sale): SaleListRow {
  const { uid, doc_type, number, issue_date, due_date, commercial_state, documentation_state } = sale;
  const [paid_minor, total_minor] = [paidOf(uid, true), sale.totals.total_minor];
  const neverEffected = sale.payment_method === null;
  return {
    uid,
    doc_type,
    number,
    customer_name: customerName(sale.customer_uid),
    issue_date,
    due_date,
    commercial_state,
    payment_state: neverEffected ? "sin_pago" : paymentState(paid_minor, total_minor),
    documentation_state,
    total_minor,
    paid_minor,
  };
}

export function quoteRow({
  uid,
  number,
  customer_uid,
  prospect_name,
  issue_date,
  valid_until,
  status,
  totals,
}: Quote): QuoteListRow {
  const expired = (status === "borrador" || status === "enviada") && !!valid_until && valid_until < clock.today;
  return {
    uid,
    number,
    customer_name: customer_uid ? customerName(customer_uid) : (prospect_name ?? "Interesado"),
    issue_date,
    valid_until,
    status: expired ? "vencida" : status,
    total_minor: totals.total_minor,
  };
}

function quoteDetail(quote: Quote): QuoteDetail {
  const { prospect_name: _, ...kept } = quote;
  const first = byUid(selling.sales, quote.sale_uid);
  const sale = first?.commercial_state === "anulada" ? (byUid(selling.sales, madeAnew(first)[0]?.uid) ?? first) : first;
  return {
    ...kept,
    ...quoteRow(quote),
    sale_uid: sale?.uid ?? null,
    lines: namedLines(quote),
    customer_rut: customerRut(quote.customer_uid),
    sale_number: sale?.number ?? null,
    sale_total_minor: sale && sale.commercial_state !== "anulada" ? sale.totals.total_minor : null,
  };
}

/** What its customer can see of it. */
const asRead = (quote: Quote) =>
  JSON.stringify({
    ...quoteDetail(quote),
    lines: quote.lines.map(line => ({ ...line, product_uid: null })),
    outdated: false,
  });

/** The stock of each good covers its oldest reservations first. */
function dispatches(): DispatchRow[] {
  const left = new Map<string, number>();
  return activeReservations().map(({ id, sale_uid, product_uid, warehouse_uid, qty_milli, dispatched_milli }) => {
    const [sale, product] = [saleOf(sale_uid), productOf(product_uid)];
    const on_hand_milli = onHand(product, warehouse_uid);
    const pending_milli = qty_milli - dispatched_milli;
    const available = left.get(product_uid + warehouse_uid) ?? Math.max(on_hand_milli, 0);
    const reserved_milli = Math.min(pending_milli, available);
    left.set(product_uid + warehouse_uid, available - reserved_milli);
    return {
      id,
      sale_uid,
      sale_number: sale.number,
      issue_date: sale.issue_date,
      customer: sale.customer_uid && customerName(sale.customer_uid),
      product_uid,
      product_name: product.name,
      sku: product.sku,
      unit: product.unit,
      ordered_milli: qty_milli,
      dispatched_milli,
      pending_milli,
      reserved_milli,
      missing_milli: pending_milli - reserved_milli,
      on_hand_milli,
    };
  });
}

const madeAnew = ({ uid }: Sale): LinkedDoc[] =>
  selling.sales
    .filter(one => one.commercial_state !== "anulada" && corrected(uid).includes(one.uid))
    .map(({ number, doc_type, uid }) => ({ number, kind: doc_type, uid, label: "Venta" }));

function saleToReplace(uid: string) {
  const voided = saleOf(uid);
  if (voided.commercial_state !== "anulada") refuse("Anula la venta antes de registrarla de nuevo.", "estado");
  const [anew] = madeAnew(voided);
  return anew ? refuse(`${voided.number} ya se registró de nuevo: es ${anew.number}.`, "estado") : voided;
}

/** For the voided sale whose place it takes. */
function paidBefore(uid: string) {
  const voided = selling.sales.filter(
    one => one.commercial_state === "anulada" && one.payment_method !== null && corrected(uid).includes(one.uid),
  );
  const last = voided.at(-1);
  return last ? followDay(paymentsOf(last.uid, true), last.issue_date, saleOf(uid).issue_date) : [];
}

function saleDetail(sale: Sale): SaleDetail {
  const { uid, number, doc_type, external_ref: ref } = sale;
  const quote = byUid(selling.quotes, sale.quote_uid);
  const voided = sale.commercial_state === "anulada";
  const payments = paymentsOf(uid, voided);
  const chain: LinkedDoc[] = [
    ...(quote ? [{ number: quote.number, kind: "COT", uid: quote.uid, label: "Cotización" }] : []),
    { number, kind: doc_type, uid, label: doc_type === "FV" ? "Factura interna" : "Venta" },
    ...(voided ? [] : payments).map(({ number, method }) => ({
      number,
      kind: "PAG",
      uid: null,
      label: `Pago · ${method}`,
    })),
  ];
  if (ref) {
    const name = joined(" ", ref.doc_kind, ref.external_number && `Nº ${ref.external_number}`);
    chain.push({ number: name || "Documentada", kind: "REF", uid: null, label: "Referencia externa" });
  }
  const dispatch = dispatches().filter(row => row.sale_uid === uid);
  const before = isDraft(sale) ? paidBefore(uid) : [];
  return {
    ...sale,
    ...saleRow(sale),
    lines: namedLines(sale),
    cost_minor: sumOf(sale.lines, lineCost),
    customer_rut: customerRut(sale.customer_uid),
    wants_invoice: wantsInvoice(sale),
    quote_number: quote?.number ?? null,
    quote_date: quote?.issue_date ?? null,
    quote_total_minor: quote?.totals.total_minor ?? null,
    payments,
    beyond: paidBeyond("cobro", sale.customer_uid, before.length > 0 ? before : payments),
    chain,
    dispatch,
    paid_before: before,
    replaced_by: voided ? madeAnew(sale) : [],
  };
}

/** Its customer is a business. A private person may have a RUT too. */
function wantsInvoice({ doc_type, customer_uid, terms }: Sale) {
  const [customer, receiver] = [customer_uid && customerOf(customer_uid), terms?.receiver];
  return (
    doc_type === "FV" ||
    (!!customer && customer.kind === "empresa") ||
    !!(customer && customer.business_activity) ||
    !!receiver?.activity ||
    [customer && customer.rut, receiver?.rut].some(rut => Number.parseInt(rut?.replaceAll(".", "") ?? "", 10) >= 5e7)
  );
}

/** Closes a sale that is paid and has nothing left to document, and answers it. */
function settled(sale: Sale) {
  if (
    sale.commercial_state === "efectuada" &&
    saleRow(sale).payment_state === "pagada" &&
    sale.documentation_state !== "pendiente"
  ) {
    sale.commercial_state = "cerrada";
    tell(sale, "Cerrada automáticamente: pagada y sin documentación pendiente");
  }
  return saleDetail(sale);
}

const RECEIVER_TEXTS = [
  "rut",
  "name",
  "trade_name",
  "activity",
  "address",
  "commune",
  "city",
  "region",
  "email",
  "phone",
  "contact",
] as const;

function checkTerms(terms: SaleTermsInput | null | undefined, issue_date: string): SaleTerms | null {
  if (!terms) return null;
  const references = (terms.references ?? [])
    .filter(one => text(one.folio) || one.date)
    .map(({ kind = "", ...one }) => {
      if (!/^C:.{1,40}$/.test(kind) && !referenceKinds().some(known => known.code === kind))
        refuse("Tipo de referencia no válido.");
      const folio = required(
        one.folio,
        "Cada referencia necesita su número o folio (hasta 40 caracteres).",
        "validacion",
        40,
      );
      return { kind, folio, ...texts(one, ["date", "note"]) };
    });
  const credit_days = terms.payment === "credito" ? (terms.credit_days ?? 30) : null;
  if (credit_days !== null && (credit_days < 1 || credit_days > 365)) refuse("Los días de crédito van de 1 a 365.");
  const due_date = credit_days === null ? null : (text(terms.due_date) ?? addDays(issue_date, credit_days));
  if (due_date && due_date < issue_date) refuse("El vencimiento no puede ser anterior al documento.", "vencimiento");
  return {
    ...texts(terms, ["card", "bank", "transfer_date", "operation", "account_uid"]),
    payment: terms.payment ?? "",
    credit_days,
    due_date,
    references,
    receiver: terms.receiver ? texts(terms.receiver, RECEIVER_TEXTS) : null,
  };
}

function addSale(
  fields: Pick<Sale, "doc_type" | "customer_uid" | "issue_date" | "lines" | "totals" | "notes"> & Partial<Sale>,
  told: string,
) {
  const sale: Sale = {
    uid: newUid("ven"),
    number: nextNumber(fields.doc_type),
    due_date: null,
    commercial_state: "borrador",
    documentation_state: "no_aplica",
    payment_method: null,
    quote_uid: null,
    external_ref: null,
    void_reason: null,
    timeline: [],
    terms: null,
    ...fields,
  };
  selling.sales.push(sale);
  tell(sale, told);
  return sale;
}

function dueDate(sale: Sale, input: EffectInput) {
  if (!sale.customer_uid) refuse("Para vender a crédito elige un cliente: necesitamos saber quién te debe.", "credito");
  const due = required(input.due_date || sale.terms?.due_date, "Indica la fecha en que te pagarán.", "vencimiento");
  return due < sale.issue_date ? refuse("La fecha de pago no puede ser anterior a la venta.", "vencimiento") : due;
}

function requireStock(sale: Sale) {
  const warehouse = defaultWarehouse();
  const short = sale.lines.filter(({ product_uid }) => {
    const good = goodOf(product_uid);
    const guarded = good?.stock_policy === "bloquear" || (good?.stock_policy === "general" && !stock.allow_negative);
    const wanted = sumOf(sale.lines, line => (line.product_uid === product_uid ? line.qty_milli : 0));
    const enough = () => onHand(good!, warehouse) - reserved(good!, warehouse) >= wanted;
    return guarded && !isCountedAfter(good, warehouse, sale.issue_date) && !enough();
  });
  if (short.length > 0)
    refuse(
      `No hay stock suficiente en la bodega principal: ${short.map(line => line.description).join(", ")}. ` +
        "Registra la compra o un ajuste, o en la ficha del producto elige vender sin stock o tomar reservas.",
      "sin_stock",
    );
}

function leaving(sale: Sale, product: Product, { qty_milli }: DocLine): Moving {
  const { issue_date: date } = sale;
  const moving = { product, date, warehouse_uid: defaultWarehouse(), qty_milli: -qty_milli };
  return movedAnew(moving, byUid(selling.sales, correctedBy(sale.uid)), date) ?? moving;
}

/** Takes the goods of every line out or reserves them, at the cost that is expected. Answers how many are reserved. */
function handOver(sale: Sale) {
  const warehouse_uid = defaultWarehouse();
  const before = stock.reservations.length;
  for (const line of sale.lines.filter(one => one.product_uid)) {
    const product = productOf(line.product_uid);
    line.unit_cost_e4 = isCostUnknown(product) ? null : averageCost(product, warehouse_uid);
    if (product.kind === "servicio") continue;
    if (product.stock_policy !== "reservar") {
      const { date, place: corrects } = leaving(sale, product, line);
      moveStock(product, "salida", -line.qty_milli, { ...sourceOf(sale, date), sold: line, corrects });
    } else
      stock.reservations.push({
        id: stock.reservations.length + 1,
        sale_uid: sale.uid,
        line,
        product_uid: product.uid,
        warehouse_uid,
        qty_milli: line.qty_milli,
        dispatched_milli: 0,
        status: "activa",
      });
  }
  return stock.reservations.length - before;
}

type Received = Pick<DocPayment, "amount_minor" | "method" | "date"> & { account_uid?: string | null };

function collect(sale: Sale, { amount_minor, method, date, account_uid }: Received, kept?: Kept) {
  const detail = `Cobro ${sale.number} · ${customerName(sale.customer_uid)}`;
  recordPayment(
    {
      kind: "cobro",
      source_uid: sale.uid,
      party_uid: sale.customer_uid,
      detail,
      link: `/ventas/${sale.uid}`,
      amount_minor,
      method,
      date,
    },
    account_uid,
    kept,
  );
}

function saleToDocument(uid: string) {
  const sale = saleOf(uid);
  return isLive(sale) ? sale : refuse("Solo se documentan ventas efectuadas.", "estado");
}

function document(sale: Sale, ref: Omit<ExternalRef, "marked_at">) {
  Object.assign(sale, { documentation_state: "documentada", external_ref: { ...ref, marked_at: now() } });
  tell(sale, joined(" Nº ", joined(" · ", "Marcada como documentada", ref.doc_kind), ref.external_number));
  return settled(sale);
}

function boletasToDocument(first?: string | null, last?: string | null) {
  const pending = liveSales().filter(
    ({ documentation_state, issue_date }) =>
      documentation_state === "pendiente" && issue_date >= (first ?? "") && issue_date <= (last ?? "9999"),
  );
  const sales = sorted(
    pending.filter(sale => !wantsInvoice(sale)),
    sale => sale.issue_date,
  );
  const told = {
    first: sales[0]?.issue_date ?? null,
    last: sales.at(-1)?.issue_date ?? null,
    count: sales.length,
    total_minor: sumOf(sales, sale => sale.totals.total_minor),
    tax_minor: sumOf(sales, sale => sale.totals.tax_minor),
    invoices: pending.length - sales.length,
  };
  return { sales, told };
}

/** It bears VAT, and there was no rate when it was written. */
const lacksVat = ({ lines, totals }: Sale | Quote) =>
  totals.net_minor === 0 && lines.some(line => line.taxable && line.net_minor > 0);
const drafts = () => selling.sales.filter(isDraft);
const openQuotes = () => selling.quotes.filter(({ status }) => status !== "convertida" && status !== "anulada");

export const pricesWithoutVat = () => ({
  products: catalogOperations.count_products({ query: "", filter: { view: "sin_iva" } }),
  quotes: openQuotes().filter(lacksVat).length,
  sales: drafts().filter(lacksVat).length,
});

/** A draft has the rate of today. What a customer was told changes only so that he pays it. */
export function followVatRate(notedWithVat: boolean) {
  const withVat = ({ lines }: Sale | Quote) =>
    lines.map(line => ({ ...line, gross_price_minor: line.unit_price_minor }));
  for (const document of [...drafts(), ...openQuotes()]) {
    const totalStays = notedWithVat && lacksVat(document);
    const told = "status" in document && document.status !== "borrador";
    if (totalStays || !told) Object.assign(document, priceLines(totalStays ? withVat(document) : document.lines));
  }
}

const VIEWS: Record<string, (row: SaleListRow) => boolean> = {
  por_cobrar: row => isLive(row) && row.payment_state !== "pagada",
  pendientes_doc: row => isLive(row) && row.documentation_state === "pendiente",
  borradores: isDraft,
  anuladas: row => row.commercial_state === "anulada",
};

function foundSales({ query, view }: SaleFilterInput) {
  const shown = VIEWS[view ?? ""] ?? (row => !!query?.trim() || row.commercial_state !== "anulada");
  return newestFirst(selling.sales)
    .map(saleRow)
    .filter(row => shown(row) && finds(query, row.number, row.customer_name));
}

const foundQuotes = (query: string | null | undefined) =>
  newestFirst(selling.quotes)
    .map(quoteRow)
    .filter(row => finds(query, row.number, row.customer_name));

export const saleOperations = {
  list_quotes: ({ query, stretch }) => stretchOf(foundQuotes(query), stretch),
  count_quotes: ({ query }) => foundQuotes(query).length,
  quote: ({ uid }) => quoteDetail(quoteOf(uid)),
  save_quote: change(saved("cotizacion"), ({ input, uid }) => {
    const fields = {
      ...priceLines(input.lines),
      ...texts(input, ["customer_uid", "prospect_name", "valid_until", "notes"]),
      issue_date: input.issue_date,
    };
    if (!fields.customer_uid && !fields.prospect_name)
      refuse("Elige un cliente o escribe el nombre del interesado.", "cliente");
    if (fields.valid_until && fields.valid_until < fields.issue_date)
      refuse("La validez no puede ser anterior a la fecha de la cotización.");
    if (uid) {
      const quote = quoteOf(uid);
      if (quote.status === "convertida" || quote.status === "anulada")
        refuse("Esta cotización ya no se puede modificar.", "bloqueada");
      const before = asRead(quote);
      Object.assign(quote, fields);
      quote.outdated ||= ["enviada", "aceptada"].includes(quote.status) && asRead(quote) !== before;
      return quoteDetail(quote);
    }
    const quote: Quote = {
      ...fields,
      uid: newUid("cot"),
      number: nextNumber("COT"),
      status: "borrador",
      sale_uid: null,
      outdated: false,
    };
    selling.quotes.push(quote);
    return quoteDetail(quote);
  }),
  set_quote_status: change("cotizacion.estado", ({ uid, status }) => {
    const quote = quoteOf(uid);
    if (quote.status === "convertida") refuse("La cotización ya se convirtió en venta.", "bloqueada");
    if (quote.status === "anulada") refuse("Esta cotización ya no cambia de estado.", "bloqueada");
    return quoteDetail(Object.assign(quote, { status, outdated: false }));
  }),
  convert_quote: change("cotizacion.convertir", ({ uid }) => {
    const quote = quoteOf(uid);
    if (quote.status === "convertida") refuse("Esta cotización ya se convirtió en venta.", "ya_convertida");
    if (quote.status === "anulada" || quote.status === "rechazada")
      refuse("Una cotización anulada o rechazada no se puede convertir.", "estado");
    const notes = quote.customer_uid ? quote.notes : joined("\n", `Interesado: ${quote.prospect_name}`, quote.notes);
    const sale = addSale(
      {
        ...priceLines(quote.lines),
        doc_type: "VEN",
        customer_uid: quote.customer_uid,
        issue_date: clock.today,
        notes,
        commercial_state: "aceptada",
        quote_uid: uid,
      },
      `Creada desde ${quote.number} sin volver a digitar`,
    );
    Object.assign(quote, { status: "convertida", sale_uid: sale.uid, outdated: false });
    return saleDetail(sale);
  }),

  list_sales: ({ filter, stretch }) => stretchOf(foundSales(filter), stretch),
  count_sales: ({ filter }) => foundSales(filter).length,
  sale: ({ uid }) => saleDetail(saleOf(uid)),
  voided_sales_alike: ({ customerUid, date, totalMinor, productUids }) =>
    newestFirst(selling.sales)
      .filter(
        one =>
          one.commercial_state === "anulada" &&
          one.payment_method !== null &&
          one.customer_uid === customerUid &&
          one.issue_date === date &&
          (one.totals.total_minor === totalMinor ||
            one.lines.some(line => productUids.includes(line.product_uid ?? ""))) &&
          !isCorrected(one.uid),
      )
      .map(saleRow),
  save_sale: change(saved("venta"), ({ input, uid }) => {
    const fields = {
      ...priceLines(input.lines),
      ...texts(input, ["customer_uid", "notes"]),
      issue_date: input.issue_date,
      terms: checkTerms(input.terms, input.issue_date),
    };
    if (!uid) {
      const replaced = input.replaces_uid ? saleToReplace(input.replaces_uid) : null;
      const sale = addSale({ ...fields, doc_type: input.doc_type }, "Creada como borrador");
      if (replaced) {
        takePlace(sale.uid, replaced.uid);
        tell(sale, `Toma el lugar de ${replaced.number}`);
      }
      return saleDetail(sale);
    }
    const sale = saleOf(uid);
    if (!isDraft(sale)) refuse("Una venta efectuada no se modifica: anúlala o registra una devolución.", "bloqueada");
    return saleDetail(Object.assign(sale, fields));
  }),
  effect_sale: change("venta.efectuar", ({ uid, input }) => {
    const sale = saleOf(uid);
    if (!isDraft(sale)) refuse("Esta venta ya fue efectuada o anulada.", "estado");
    const drafted = sale.issue_date;
    sale.issue_date = text(input.issue_date) ?? drafted;
    if (sale.issue_date !== drafted)
      tell(sale, `La venta es del ${formatDate(sale.issue_date)}, no del ${formatDate(drafted)}`);
    const [total, kept, before] = [sale.totals.total_minor, input.keeps_minor ?? 0, paidBefore(uid)];
    const keptFor = settledBy(kept, paidBeyond("cobro", sale.customer_uid, before), total);
    const rest = total - keptFor;
    const onCredit = input.mode === "credito" && (rest > 0 || total === 0);
    sale.due_date = onCredit ? dueDate(sale, input) : null;
    for (const line of sale.lines.filter(one => input.goods_lines?.includes(one.line_no)))
      line.product_uid = found(goodsNamed(line.description), `el producto de la línea ${line.line_no}`).uid;
    requireStock(sale);
    const counted = sale.lines.filter(line => {
      const good = goodOf(line.product_uid);
      return good && good.stock_policy !== "reservar" && countedAsMoved([leaving(sale, good, line)], true);
    }).length;
    const waiting = handOver(sale);
    sale.commercial_state = "efectuada";
    sale.payment_method = onCredit ? "Crédito" : input.method;
    sale.documentation_state = business.profile.documentation_reminder ? "pendiente" : "no_aplica";
    const moved = sale.lines.filter(line => goodOf(line.product_uid)).length > waiting + counted;
    tell(sale, `Venta efectuada: ${moved ? "se descontó stock y " : ""}se fijaron costo y margen`);
    if (counted > 0) tell(sale, "Lo que contaste después de esta venta queda como lo contaste");
    if (waiting > 0)
      tell(
        sale,
        `${waiting} ${waiting === 1 ? "producto queda" : "productos quedan"} por despachar: ` +
          "se descuenta del stock al despachar (Inventario → Por despachar)",
      );
    if (kept > 0) {
      if (total === 0) refuse("Una venta de $0 no conserva lo que te habían pagado.", "pagos");
      keepPayments(before, kept, keptFor, (payment, how) => collect(sale, payment, how));
      tell(sale, `Conserva lo que ya te habían pagado: ${formatMoney(kept)}`);
    }
    if (onCredit) tell(sale, "Queda en Dinero que te deben");
    else if (rest > 0) {
      const agreed = sale.terms?.payment === "transferencia" && input.method.startsWith("Transferencia");
      collect(sale, {
        amount_minor: rest,
        method: input.method,
        date: input.paid_on || (agreed && sale.terms?.transfer_date) || clock.today,
        account_uid: input.account_uid,
      });
      tell(sale, `Pago registrado (${input.method})`);
    }
    if (sale.documentation_state === "pendiente") tell(sale, "Pendiente de documentación tributaria");
    return settled(sale);
  }),
  register_payment: change("pago.registrar", ({ uid, amountMinor, method, date, accountUid }) => {
    const sale = saleOf(uid);
    if (sale.commercial_state !== "efectuada") refuse("Solo se registran pagos de ventas efectuadas.", "estado");
    const pending = sale.totals.total_minor - paidOf(uid);
    checkPayment(amountMinor, pending, "cobro");
    collect(sale, { amount_minor: amountMinor, method, date, account_uid: accountUid });
    tell(sale, `${amountMinor === pending ? "Pago final" : "Abono"} registrado (${method})`);
    return settled(sale);
  }),
  void_sale_payment: change("pago.anular", ({ uid, number, reason }) => {
    const sale = saleOf(uid);
    tell(sale, voidPayment(uid, number, reason));
    if (sale.commercial_state === "cerrada" && saleRow(sale).payment_state !== "pagada")
      sale.commercial_state = "efectuada";
    return saleDetail(sale);
  }),
  mark_documented: change("venta.documentar", ({ uid, reference }) => {
    const sale = saleToDocument(uid);
    if (hidesVat(text(reference.doc_kind), sale.totals.tax_minor))
      refuse("Esta venta tiene IVA y un documento exento no lo lleva: elige «Factura» o «Boleta».", "documento");
    const ref = texts(reference, ["doc_kind", "external_number", "issue_date", "observation"]);
    const other = [...selling.sales]
      .reverse()
      .find(
        one =>
          one !== sale &&
          one.documentation_state === "documentada" &&
          one.commercial_state !== "anulada" &&
          withoutZeros(one.external_ref?.external_number ?? "") === withoutZeros(ref.external_number ?? "") &&
          one.external_ref?.doc_kind === ref.doc_kind,
      );
    if (other && ref.external_number && !reference.shared)
      refuse(
        `Ya anotaste «${joined(" ", ref.doc_kind, ref.external_number)}» en ` +
          `${joined(" · ", other.number, other.customer_uid && customerName(other.customer_uid))}.`,
        "por_confirmar",
      );
    return document(sale, ref);
  }),
  set_documentation_not_applicable: change("venta.no_aplica", ({ uid }) => {
    const sale = saleToDocument(uid);
    sale.documentation_state = "no_aplica";
    tell(sale, "Documentación tributaria: no aplica");
    return settled(sale);
  }),
  boletas_to_document: ({ first, last }) => boletasToDocument(first, last).told,
  document_boletas: change("venta.documentar", ({ first, last, seenMinor }) => {
    const { sales, told } = boletasToDocument(first, last);
    if (told.total_minor !== seenMinor) refuse("Estas ventas cambiaron mientras tenías esto abierto.", "cambiado");
    for (const sale of sales) {
      const doc_kind = saleDocumentKinds(sale, business.profile.tax_enabled)[1]!;
      document(sale, { doc_kind, external_number: null, issue_date: sale.issue_date, observation: null });
    }
    return null;
  }),
  void_sale: change("venta.anular", ({ uid, reason, countHolds }) => {
    const sale = saleOf(uid);
    sale.void_reason = required(reason, "Escribe el motivo de la anulación: queda en la auditoría.", "motivo");
    if (sale.commercial_state === "anulada") refuse("La venta ya está anulada.", "estado");
    const waiting = activeReservations().filter(one => one.sale_uid === uid);
    for (const reservation of waiting) reservation.status = "liberada";
    if (waiting.length > 0) tell(sale, "Reservas por despachar liberadas");
    const returned = bringBack(sourceOf(sale, clock.today), sale.lines, countHolds);
    voidPayments(uid);
    sale.commercial_state = "anulada";
    tell(sale, `Anulada: ${sale.void_reason}${returned ? " (stock devuelto)" : ""}`);
    return saleDetail(sale);
  }),

  pending_dispatches: dispatches,
  dispatch_items: change("venta.despachar", ({ id, qtyMilli, date }) => {
    const reservation = found(
      activeReservations().find(one => one.id === id),
      "ese pedido por despachar",
    );
    const { line, warehouse_uid } = reservation;
    const [sale, product] = [saleOf(reservation.sale_uid), productOf(reservation.product_uid)];
    const rest = reservation.qty_milli - reservation.dispatched_milli - qtyMilli;
    if (qtyMilli <= 0 || rest < 0) refuse("La cantidad a despachar debe ser mayor que cero y no superar lo pendiente.");
    if (onHand(product, warehouse_uid) < qtyMilli && !isCountedAfter(product, warehouse_uid, date || clock.today))
      refuse(
        `No hay stock suficiente de ${product.name} para despachar: registra la compra o la recepción primero.`,
        "sin_stock",
      );
    moveStock(product, "salida", -qtyMilli, {
      ...sourceOf(sale, date || clock.today),
      sold: line,
      warehouse_uid,
      reason: "Despacho",
    });
    reservation.dispatched_milli += qtyMilli;
    if (rest === 0) reservation.status = "consumida";
    const left = rest > 0 ? `; quedan ${formatQty(rest)} por despachar` : " (completo)";
    tell(sale, `Despachado ${formatQty(qtyMilli)} ${product.unit} de ${product.name}${left}`);
    return dispatches();
  }),
} satisfies Operations;
