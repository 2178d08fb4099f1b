// Who owes the business, and what it owes.
import type { DueRow } from "../base/api";
import { supplierOf } from "./customers";
import { expenseCategoryOf, liveExpenses } from "./expenses";
import { costDocument, costSource, importing } from "./imports";
import { paidOf } from "./money";
import { sorted } from "./operation";
import { documentName, livePurchases } from "./purchases";
import { customerName, liveSales } from "./sales";

export interface Due extends DueRow {
  origin: "venta" | "compra" | "gasto" | "importacion";
  source_uid: string;
  supplier_uid?: string | null;
  issue_date: string;
}

const open = (dues: Omit<Due, "pending_minor">[]): Due[] =>
  sorted(dues, due => due.due_date)
    .map(due => ({ ...due, pending_minor: due.amount_minor - paidOf(due.source_uid) }))
    .filter(due => due.pending_minor > 0);

export const dueRow = ({ origin: _, source_uid: __, supplier_uid: ___, issue_date: ____, ...row }: Due): DueRow => row;

export const receivables = () =>
  open(
    liveSales().map(({ uid, number, customer_uid, issue_date, due_date, totals }) => ({
      kind: "cobro",
      origin: "venta",
      source_uid: uid,
      issue_date,
      due_date: due_date ?? issue_date,
      party: customerName(customer_uid),
      document: number,
      link: `/ventas/${uid}`,
      amount_minor: totals.total_minor,
    })),
  );

export function payables() {
  const party = (supplier_uid: string | null, otherwise = "") =>
    supplier_uid ? supplierOf(supplier_uid).name : otherwise;
  const purchases = livePurchases().map(one => ({
    origin: "compra" as const,
    source_uid: one.uid,
    supplier_uid: one.supplier_uid,
    issue_date: one.issue_date,
    due_date: one.due_date,
    party: party(one.supplier_uid),
    document: documentName(one),
    link: `/compras/doc/${one.uid}`,
    amount_minor: one.totals.total_minor,
  }));
  const expenses = liveExpenses().map(one => ({
    origin: "gasto" as const,
    source_uid: one.uid,
    supplier_uid: one.supplier_uid,
    issue_date: one.date,
    due_date: one.due_date,
    party: party(one.supplier_uid, expenseCategoryOf(one.category_id).name),
    document: `${one.number} · ${one.description}`,
    link: `/gastos/gasto/${one.uid}`,
    amount_minor: one.total_minor,
  }));
  const costs = importing.imports.flatMap(folder =>
    folder.costs.map(cost => ({
      origin: "importacion" as const,
      source_uid: costSource(cost),
      supplier_uid: cost.supplier_uid,
      issue_date: cost.cost_date ?? cost.created_at.slice(0, 10),
      due_date: cost.payable_due,
      party: party(cost.supplier_uid, "Importación"),
      document: costDocument(folder, cost),
      link: `/comex/importacion/${folder.uid}`,
      amount_minor: cost.payable_amount_minor ?? 0,
    })),
  );
  return open(
    [...purchases, ...expenses, ...costs].map(due => ({
      ...due,
      kind: "pago",
      due_date: due.due_date ?? due.issue_date,
    })),
  );
}
