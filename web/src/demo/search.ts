import { formatDate, formatQty, formatRut } from "../base";
import type { SearchHit } from "../base/api";
import { customers, searchParties, suppliers } from "./customers";
import { liveFiles } from "./documents";
import { finds, type Operations } from "./operation";
import { buying, orderRow } from "./purchases";
import { quoteRow, saleRow, selling } from "./sales";
import { onHand, stock } from "./stock";

function globalSearch(query: string): SearchHit[] {
  const hit = (kind: string, uid: string, title: string, subtitle: string) => ({ kind, uid, title, subtitle });
  const documents = <Row extends { uid: string; number: string; issue_date: string }>(
    kind: string,
    rows: Row[],
    party: (row: Row) => string,
  ) =>
    rows
      .filter(row => finds(query, row.number, party(row)))
      .reverse()
      .map(row => hit(kind, row.uid, `${row.number} · ${party(row)}`, formatDate(row.issue_date)));
  return [
    ...searchParties(customers.all, query).map(({ uid, name, rut }) =>
      hit("cliente", uid, name, rut ? `RUT ${formatRut(rut)}` : "Cliente"),
    ),
    ...stock.products
      .filter(one => finds(query, one.name, one.sku))
      .map(one => hit("producto", one.uid, one.name, `${one.sku} · stock ${formatQty(onHand(one))} ${one.unit}`)),
    ...documents("venta", selling.sales.map(saleRow), row => row.customer_name),
    ...documents("cotizacion", selling.quotes.map(quoteRow), row => row.customer_name),
    ...documents("orden_compra", buying.orders.map(orderRow), row => row.supplier_name),
    ...searchParties(suppliers.all, query).map(({ uid, name, rut }) =>
      hit("proveedor", uid, name, rut ? formatRut(rut) : "Proveedor"),
    ),
    ...liveFiles()
      .filter(file => finds(query, file.file_name, file.description))
      .map(file => hit("documento", file.uid, file.file_name, file.description ?? "Documento adjunto")),
  ];
}

export const searchOperations = {
  global_search: ({ query }) => (query.trim() ? globalSearch(query).slice(0, 30) : []),
} satisfies Operations;
