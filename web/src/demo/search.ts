import { formatDate, groupBy, joined } from "../base";
import type { SearchHit } from "../base/api";
import { customers, searchParties, supplierOf, suppliers } from "./customers";
import { liveFiles } from "./documents";
import { spending } from "./expenses";
import { finds, type Operations } from "./operation";
import { buying } from "./purchases";
import { customerName, selling } from "./sales";
import { stock } from "./stock";

/** Of each kind; of documents as many again that are voided. */
const MOST = 8;
const MOST_DOCUMENTS = 5;
const hit = (kind: string, uid: string, title: string, subtitle: string) => ({ kind, uid, title, subtitle });

interface About {
  name: string;
  date: string;
  state: string;
  /** By something else than its number. */
  found: boolean;
}

function globalSearch(query: string): SearchHit[] {
  const typed = query.replaceAll(" ", "");
  const isNumber = (number: string | null) => typed.length > 2 && /\d/.test(typed) && finds(typed, number);
  const [buyers, sellers] = [searchParties(customers.all, query), searchParties(suppliers.all, query)];
  const isWith = (parties: { uid: string }[], uid: string | null) => parties.some(party => party.uid === uid);

  /** The newest in force, and after them the voided ones. */
  function documents<Row extends { uid: string; number: string }>(
    kind: string,
    rows: Row[],
    tell: (row: Row) => About,
  ) {
    const found = rows
      .map(row => ({ uid: row.uid, number: row.number, ...tell(row) }))
      .filter(one => isNumber(one.number) || one.found)
      .reverse();
    const groups = groupBy(found, one => one.state.startsWith("anulad"));
    return [false, true].flatMap(voided =>
      (groups.get(voided) ?? [])
        .slice(0, MOST_DOCUMENTS)
        .map(({ uid, number, name, date, state }) =>
          hit(kind, uid, joined(" · ", number, name, voided && state.replace("a", "A")), formatDate(date)),
        ),
    );
  }

  return [
    ...buyers.slice(0, MOST).map(({ uid, name, rut }) => hit("cliente", uid, name, rut ? `RUT ${rut}` : "Cliente")),
    ...sellers
      .slice(0, MOST)
      .map(({ uid, name, rut }) => hit("proveedor", uid, name, joined(" · ", "Proveedor", rut && `RUT ${rut}`))),
    ...stock.products
      .filter(one => finds(query, one.name, one.sku))
      .slice(0, MOST)
      .map(one => hit("producto", one.uid, one.name, one.sku)),
    ...documents("cotizacion", selling.quotes, one => ({
      name: one.prospect_name ?? customerName(one.customer_uid),
      date: one.issue_date,
      state: one.status,
      found: isWith(buyers, one.customer_uid) || (!!one.prospect_name && finds(query, one.prospect_name)),
    })),
    ...documents("venta", selling.sales, one => ({
      name: customerName(one.customer_uid),
      date: one.issue_date,
      state: one.commercial_state,
      found: isWith(buyers, one.customer_uid),
    })),
    ...documents("orden_compra", buying.orders, one => ({
      name: supplierOf(one.supplier_uid).name,
      date: one.issue_date,
      state: one.status,
      found: isWith(sellers, one.supplier_uid),
    })),
    ...documents("compra", buying.purchases, one => ({
      name: supplierOf(one.supplier_uid).name,
      date: one.issue_date,
      state: one.status,
      found: isWith(sellers, one.supplier_uid) || isNumber(one.doc_number),
    })),
    ...documents("gasto", spending.expenses, one => ({
      name: one.description,
      date: one.date,
      state: one.status,
      found: finds(query, one.description),
    })),
    ...liveFiles()
      .filter(file => finds(query, file.file_name, file.description))
      .slice(0, MOST)
      .map(file => hit("documento", file.uid, file.file_name, file.description || "Documento adjunto")),
  ];
}

export const searchOperations = {
  global_search: ({ query }) => (query.trim() ? globalSearch(query) : []),
} satisfies Operations;
