// What a customer has bought and owes, and the documents that back his credit.
import { daysBetween, formatPesos, sumOf } from "../base";
import type { CreditDocStatus, CustomerCredit } from "../base/api";
import { CREDIT_DOC_KINDS } from "../base/tables";
import { customerOf } from "./customers";
import { linkText, liveFiles } from "./documents";
import { byUid, change, found, newestFirst, type Operations, refuse, texts } from "./operation";
import { liveSales, saleRow } from "./sales";
import { clock, part } from "./state";
import { can } from "./users";

type Doc = Pick<CreditDocStatus, "status" | "attachment_uid" | "issued_on" | "verified_on" | "note">;
const NO_DOC: Doc = { status: "pendiente", attachment_uid: null, issued_on: null, verified_on: null, note: null };

/** By customer, then by kind. */
const credit = part(() => ({ docs: {} as Record<string, Record<string, Doc>> }));

const salesOf = (uid: string) => newestFirst(liveSales().filter(sale => sale.customer_uid === uid)).map(saleRow);
const owed = (sales: ReturnType<typeof salesOf>) => sumOf(sales, sale => sale.total_minor - sale.paid_minor);

const docsOf = (uid: string) =>
  CREDIT_DOC_KINDS.map((kind): CreditDocStatus => {
    const doc = credit.docs[uid]?.[kind.kind] ?? NO_DOC;
    const file = byUid(liveFiles(), doc.attachment_uid);
    const stale = kind.fresh_days > 0 && !!doc.issued_on && daysBetween(doc.issued_on, clock.today) > kind.fresh_days;
    return { ...kind, ...doc, attachment_uid: file?.uid ?? null, file_name: file?.file_name ?? null, stale };
  });

function advice(
  { enabled, days, limit_minor, overdue_minor, available_minor, docs_ready }: Omit<CustomerCredit, "advice">,
  docs: CreditDocStatus[],
) {
  const listed = (what: string, some: CreditDocStatus[]) =>
    some.length > 0 && `${what}: ${some.map(doc => doc.label).join(", ")}.`;
  const over = -(available_minor ?? 0);
  return [
    overdue_minor > 0 &&
      `Tiene ${formatPesos(overdue_minor)} vencidos: pídele que se ponga al día antes de darle más crédito.`,
    enabled && over > 0 && `Debe ${formatPesos(over)} más que su cupo: véndele al contado hasta que baje la deuda.`,
    enabled && limit_minor === null && "Ponle un cupo para saber hasta cuánto puede deberte.",
    enabled && days === 0 && "Fija los días de crédito: así acuerdan desde el principio cuándo te paga.",
    enabled && docs_ready === 0 && "Parte con un cupo bajo y un plazo corto, y súbelos cuando veas que paga a tiempo.",
    listed(
      "Verifica antes de confiarte",
      docs.filter(doc => doc.status === "recibido"),
    ),
    listed(
      "Conviene actualizar",
      docs.filter(doc => doc.stale),
    ),
  ].filter(text => text !== false);
}

function creditOf(uid: string): CustomerCredit {
  const customer = customerOf(uid);
  const [sales, docs, limit_minor] = [salesOf(uid), docsOf(uid), customer.credit_limit_minor];
  const applicable = docs.filter(
    doc => doc.status !== "no_aplica" && (!doc.company_only || customer.kind === "empresa"),
  );
  const figures = {
    enabled: customer.credit_enabled,
    days: customer.payment_terms_days,
    limit_minor,
    conditions: customer.credit_conditions,
    debt_minor: owed(sales),
    overdue_minor: owed(sales.filter(sale => (sale.due_date ?? sale.issue_date) < clock.today)),
    available_minor: limit_minor === null ? null : limit_minor - owed(sales),
    docs,
    docs_applicable: applicable.length,
    docs_ready: applicable.filter(doc => doc.status === "recibido" || doc.status === "verificado").length,
  };
  return { ...figures, advice: advice(figures, applicable) };
}

export const customerCardOperations = {
  customer({ uid }) {
    const sales = can("ventas.ver") ? salesOf(uid) : [];
    const days = [...new Set(sales.map(sale => sale.issue_date))];
    return {
      ...customerOf(uid),
      sales_count: sales.length,
      revenue_minor: sumOf(sales, sale => sale.total_minor),
      receivable_minor: owed(sales),
      last_sale_date: days[0] ?? null,
      avg_days_between: days.length > 1 ? Math.round(daysBetween(days.at(-1)!, days[0]!) / (days.length - 1)) : null,
      recent: sales.slice(0, 8),
    };
  },
  customer_credit: ({ uid }) => creditOf(uid),
  save_credit_doc: change("cliente.credito", ({ uid, kind, input }) => {
    if (!CREDIT_DOC_KINDS.some(one => one.kind === kind)) refuse("Tipo de documento no válido.");
    const doc = {
      ...texts(input, ["attachment_uid", "issued_on", "verified_on", "note"]),
      status: input.status || "pendiente",
    };
    if (doc.attachment_uid) {
      const file = found(byUid(liveFiles(), doc.attachment_uid), "el documento adjunto");
      file.links = [...new Set([...file.links, linkText({ entity: "cliente", uid })])];
    }
    if ((doc.note?.length ?? 0) > 1000) refuse("La nota admite hasta 1.000 caracteres.");
    credit.docs[uid] = { ...credit.docs[uid], [kind]: doc };
    return creditOf(uid);
  }),
} satisfies Operations;
