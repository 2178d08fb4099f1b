import { addDays, daysBetween, formatRut, netFromGross, type PricedLine, todayIso, withKeys } from "../../base";
import type {
  BusinessProfile,
  CustomerSummary,
  PromotionEntry,
  QuoteDetail,
  Receiver,
  SaleDetail,
  SaleTerms,
} from "../../base/api";
import { call } from "../../core/backend";
import { vatRateOf } from "../business/vat";
import { type DocumentLine, lineName, type Products, productsOf } from "../catalog/document-lines";
import { type DiscountedLine, promotionsOn, recognisePromotions } from "../promotions/promotions";
import { agreedMethod, paymentMethodLabel } from "./texts";

// A quote or a sale while it is being written.

export type Kind = "COT" | "VEN" | "FV";
export type Line = DocumentLine & DiscountedLine;
/** A reference as it is typed: an empty text counts as none. */
export interface TypedReference {
  key: number;
  kind: string;
  folio: string;
  date: string | null;
  note: string;
}
export type Terms = Omit<SaleTerms, "references" | "receiver">;

export interface Draft {
  customer: CustomerSummary | null;
  /** Quotes only: somebody who is no customer yet. */
  prospect: string | null;
  issue_date: string | null;
  /** Undefined until it is typed: 15 days after the quote. */
  valid_until: string | null | undefined;
  lines: Line[];
  notes: string;
  terms: Terms;
  references: TypedReference[];
  receiver: Receiver | null;
}

const NO_TERMS: Terms = {
  payment: "",
  card: null,
  credit_days: null,
  due_date: null,
  bank: null,
  transfer_date: null,
  operation: null,
  account_uid: null,
};

export function receiverOf(customer: CustomerSummary): Receiver {
  const { name, trade_name, business_activity, address, commune, city, region, phone } = customer;
  return {
    rut: customer.rut && formatRut(customer.rut),
    name,
    trade_name,
    activity: business_activity,
    address,
    commune,
    city,
    region,
    email: customer.invoice_email || customer.email,
    phone,
    contact: customer.contact_name,
  };
}

/** The days of credit that a customer's sales are proposed with. */
export const usualCredit = (customer: CustomerSummary | null) =>
  customer?.credit_enabled && customer.payment_terms_days > 0 ? customer.payment_terms_days : null;

/** What a chosen customer brings along: his data for the document, and the credit that he has. */
export function withCustomer(draft: Draft, customer: CustomerSummary | null): Draft {
  let { terms } = draft;
  const credit_days = usualCredit(customer);
  if (credit_days && !terms.payment) terms = { ...terms, payment: "credito", credit_days, due_date: null };
  if (!customer && terms.payment === "credito") terms = { ...terms, payment: "" };
  return { ...draft, customer, prospect: null, terms, receiver: customer && receiverOf(customer) };
}

export interface Opened {
  kind: Kind;
  /** What is being edited; null for a new document. */
  document: SaleDetail | QuoteDetail | null;
  /** The voided sale that is made anew. */
  voided: SaleDetail | null;
  draft: Draft;
  business: BusinessProfile | null;
  promotions: PromotionEntry[];
  /** How they are typed. */
  pricesWithVat: boolean;
  /** Of the lines; those that are added come along. */
  products: Products;
}

/** The customer goes on paying prices that were written while there was no VAT. */
export const holdVat = <Priced extends PricedLine>(lines: readonly Priced[], rate_ppm: number | null) =>
  lines.map(line => {
    const { taxable, unit_price_minor: told, gross_price_minor } = line;
    if (!taxable || (gross_price_minor ?? null) !== null) return line;
    return { ...line, unit_price_minor: netFromGross(told, rate_ppm), gross_price_minor: told };
  });

/** Whether prices were typed with VAT; null when nothing tells, as with those that came with a product. */
function typedWithVat(lines: Line[], products: Products) {
  const priced = lines.filter(line => line.taxable && line.unit_price_minor > 0);
  if (priced.some(line => typeof line.gross_price_minor === "number")) return true;
  const asProduct = (line: Line) => products.get(line.product_uid ?? "")?.price_minor === line.unit_price_minor;
  return priced.every(asProduct) ? null : false;
}

/** Reads all that the editor starts from. Without the customer or the business's data it still works. */
export async function openDraft(
  quote: boolean,
  uid: string | undefined,
  query: Record<string, string>,
): Promise<Opened> {
  const document = !uid ? null : await (quote ? call("quote", { uid }) : call("sale", { uid }));
  const voided = !document && query.de ? await call("sale", { uid: query.de }) : null;
  const from = document ?? voided;
  const customerUid = from ? from.customer_uid : query.cliente;
  const counted = ["sin_iva", "con_iva"].map(view => call("count_products", { query: "", filter: { view } }));
  const [[withoutVat, withVat], promotions, products, business, customer] = await Promise.all([
    Promise.all(counted).catch(() => [0, 0]),
    call("promotions").catch(() => []),
    productsOf(from?.lines ?? []),
    call("business").catch(() => null),
    customerUid ? call("customer", { uid: customerUid }).catch(() => null) : null,
  ]);
  const type = from && "doc_type" in from ? from.doc_type : query.tipo;
  const kind = quote ? "COT" : type === "FV" ? "FV" : "VEN";
  const draft = from ? storedDraft(from, customer) : withCustomer(emptyDraft(), customer);
  if (voided) draft.terms = asPaid(voided, draft.terms);
  const rate_ppm = vatRateOf(business);
  if (!document && from?.totals.net_minor === 0 && rate_ppm !== null) draft.lines = holdVat(draft.lines, rate_ppm);
  draft.lines = recognisePromotions(promotionsOn(draft.issue_date, promotions), draft.lines, customer);
  const asMostProducts = withVat! > withoutVat!;
  const pricesWithVat = typedWithVat(draft.lines, products) ?? business?.prices_with_vat ?? asMostProducts;
  return { promotions, products, kind, document, voided, draft, business, pricesWithVat };
}

const emptyDraft = (): Draft => ({
  customer: null,
  prospect: null,
  issue_date: todayIso(),
  valid_until: undefined,
  lines: [],
  notes: "",
  terms: NO_TERMS,
  references: [],
  receiver: null,
});

function storedDraft(document: SaleDetail | QuoteDetail, customer: CustomerSummary | null): Draft {
  const {
    references = [],
    receiver = null,
    ...terms
  } = ("terms" in document && document.terms) || (NO_TERMS as Partial<SaleTerms> & Terms);
  return {
    customer,
    prospect: "valid_until" in document && !document.customer_uid ? document.customer_name : null,
    issue_date: document.issue_date,
    valid_until: "valid_until" in document ? document.valid_until : null,
    lines: withKeys(document.lines, lineName).map(line => ({
      key: line.key,
      product_uid: line.product_uid,
      description: line.description,
      qty_milli: line.qty_milli,
      unit_price_minor: line.unit_price_minor,
      gross_price_minor: line.gross_price_minor,
      discount_ppm: line.discount_ppm,
      taxable: line.taxable,
    })),
    notes: document.notes ?? "",
    terms: dueByDays(terms, document.issue_date),
    references: withKeys(references, ({ kind, folio }) => `${kind} ${folio}`).map(({ note, ...reference }) => ({
      ...reference,
      note: note ?? "",
    })),
    receiver: receiver
      ? { ...receiver, rut: receiver.rut && formatRut(receiver.rut) }
      : customer && receiverOf(customer),
  };
}

/** How a sale was paid in the end, which need not be what was agreed. */
export function asPaid({ issue_date, due_date, payment_method, payments }: SaleDetail, agreed: Terms): Terms {
  if (payment_method === "Crédito" && due_date) {
    const credit_days = Math.max(1, daysBetween(issue_date, due_date));
    return dueByDays({ ...NO_TERMS, payment: "credito", credit_days, due_date }, issue_date);
  }
  const [payment] = payments;
  if (!payment) return agreed;
  const { method, date, account_uid } = payment;
  const transfer_date = date === issue_date ? null : date; // the sale's own day, whatever that becomes
  const details = paymentMethodLabel(agreed) === method ? agreed : NO_TERMS;
  return { ...details, ...agreedMethod(method), transfer_date, account_uid };
}

/** A due date that follows from the days of credit keeps following them when the document's date changes. */
export const dueByDays = (terms: Terms, issueDate: string): Terms =>
  terms.credit_days !== null && terms.due_date === addDays(issueDate, terms.credit_days)
    ? { ...terms, due_date: null }
    : terms;
