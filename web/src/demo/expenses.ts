import { netFromGross } from "../areas/catalog/pricing";
import { groupBy, mulDiv, sumOf } from "../base";
import type { ExpenseCategoryInput, ExpenseDetail, ExpenseFilterInput, ExpenseSummary } from "../base/api";
import { FIRST_EXPENSE_CATEGORIES } from "../base/tables";
import { vatRate } from "./business";
import { supplierOf } from "./customers";
import { paidOf, paymentsOf, recordPayment, voidPayments } from "./money";
import {
  byUid,
  change,
  finds,
  found,
  type Operations,
  refuse,
  required,
  sameText,
  sorted,
  stretchOf,
  tell,
  text,
  voidReason,
} from "./operation";
import { newUid, nextNumber, part } from "./state";

type Derived = "category" | "group_name" | "supplier_name" | "paid_minor" | "payment_state" | "payments";
type Expense = Omit<ExpenseDetail, Derived> & { recurring_id: number | null };

export const spending = part(() => ({
  categories: structuredClone(FIRST_EXPENSE_CATEGORIES),
  expenses: [] as Expense[],
}));

export const liveExpenses = () => spending.expenses.filter(expense => expense.status === "registrado");
export const expenseCategoryOf = (id: number) =>
  spending.categories.find(one => one.id === id) ?? refuse("Elige una categoría.");
export const activeExpenseCategories = () =>
  sorted(
    spending.categories.filter(one => !one.archived),
    one => one.name,
  );

const allCategories = () => sorted(spending.categories, one => `${Number(one.archived)}${one.group_name}\t${one.name}`);
const expenseOf = (uid: string) => found(byUid(spending.expenses, uid), "ese gasto");

function expenseRow(expense: Expense): ExpenseSummary {
  const {
    uid,
    number,
    date,
    due_date,
    category_id,
    supplier_uid,
    description,
    quantity_milli,
    unit_minor,
    total_minor,
    status,
  } = expense;
  const { name: category, group_name } = expenseCategoryOf(category_id);
  const paid_minor = paidOf(uid);
  const owed = paid_minor >= total_minor ? "pagado" : paid_minor > 0 ? "abonado" : "por_pagar";
  return {
    uid,
    number,
    date,
    due_date,
    category_id,
    category,
    group_name,
    supplier_name: supplier_uid && supplierOf(supplier_uid).name,
    description,
    quantity_milli,
    unit_minor,
    total_minor,
    paid_minor,
    status,
    payment_state: status === "anulado" ? status : owed,
  };
}

function expenseDetail(expense: Expense): ExpenseDetail {
  const { recurring_id: _, ...kept } = expense;
  return { ...kept, ...expenseRow(expense), payments: paymentsOf(expense.uid) };
}

function pay(
  { uid, number, description }: Expense,
  amount_minor: number,
  method: string,
  date: string,
  account_uid?: string | null,
) {
  const detail = `Gasto ${number} · ${description}`;
  return recordPayment(
    { kind: "pago", source_uid: uid, detail, link: `/gastos/gasto/${uid}`, amount_minor, method, date },
    account_uid,
  );
}

function saveCategory(input: ExpenseCategoryInput) {
  const name = required(input.name, "Escribe el nombre de la categoría (hasta 60 caracteres).", "validacion", 60);
  if (spending.categories.some(one => one.id !== input.id && sameText(one.name, name)))
    refuse("Esa categoría ya existe.", "duplicado");
  if ((input.monthly_budget_minor ?? 0) < 0) refuse("El presupuesto no puede ser negativo.");
  const fields = {
    name,
    behavior: input.fixed ? ("fijo" as const) : ("variable" as const),
    group_name: text(input.group_name) ?? "Otros",
    monthly_budget_minor: input.monthly_budget_minor || null,
    archived: !!input.archived,
  };
  if (input.id) Object.assign(expenseCategoryOf(input.id), fields);
  else spending.categories.push({ ...fields, id: spending.categories.length + 1 });
}

const foundExpenses = ({ query, from, to, category_id, include_void }: ExpenseFilterInput) =>
  sorted(include_void ? spending.expenses : liveExpenses(), one => one.date + one.number)
    .reverse()
    .map(expenseRow)
    .filter(
      row =>
        row.date >= (from || row.date) &&
        row.date <= (to || row.date) &&
        row.category_id === (category_id ?? row.category_id) &&
        finds(query, row.number, row.description, row.category, row.supplier_name),
    );

export const expenseOperations = {
  expense_categories: activeExpenseCategories,
  expense_categories_all: allCategories,
  add_expense_category: change("gasto.categoria", input => {
    saveCategory(input);
    return activeExpenseCategories();
  }),
  save_expense_category: change("gasto.categoria", ({ input }) => {
    saveCategory(input);
    return allCategories();
  }),

  list_expenses: ({ filter, stretch }) => stretchOf(foundExpenses(filter), stretch),
  expense_sums({ filter }) {
    const groups = [...groupBy(foundExpenses(filter), row => row.category_id)].map(([id, rows]) => {
      const registered = rows.filter(row => row.status === "registrado");
      return {
        id,
        category: rows[0]!.category,
        count: rows.length,
        total_minor: sumOf(registered, row => row.total_minor),
        owed_minor: sumOf(registered, row => row.total_minor - row.paid_minor),
      };
    });
    return groups.sort((a, b) => b.total_minor - a.total_minor || a.id - b.id).map(({ id: _, ...sums }) => sums);
  },
  expense: ({ uid }) => expenseDetail(expenseOf(uid)),
  register_expense: change("gasto.registrar", ({ input }) => {
    const { category_id, date, quantity_milli: typed_milli, unit_minor = null } = input;
    const category = expenseCategoryOf(category_id);
    const description = required(input.description, "Describe el gasto (hasta 200 caracteres).", "validacion", 200);
    if ((typed_milli ?? 1000) <= 0) refuse("La cantidad debe ser mayor que cero.", "cantidad");
    if ((unit_minor ?? 0) < 0) refuse("El valor no puede ser negativo.", "monto");
    const quantity_milli = unit_minor === null ? 1000 : (typed_milli ?? 1000);
    const total_minor = unit_minor === null ? input.total_minor : mulDiv(quantity_milli, unit_minor, 1000);
    if (total_minor <= 0) refuse("El monto debe ser mayor que cero.", "monto");
    const due_date = text(input.due_date) ?? date;
    if (due_date < date) refuse("El vencimiento no puede ser anterior al gasto.", "vencimiento");
    const net_minor = netFromGross(total_minor, input.tax_included ? vatRate() : null);
    const expense: Expense = {
      uid: newUid("gas"),
      number: nextNumber("GAS"),
      date,
      due_date,
      category_id,
      description,
      quantity_milli,
      supplier_uid: input.supplier_uid ? supplierOf(input.supplier_uid).uid : null,
      unit_minor: unit_minor ?? total_minor,
      net_minor,
      tax_minor: total_minor - net_minor,
      total_minor,
      status: "registrado",
      void_reason: null,
      notes: text(input.notes),
      recurring_id: input.recurring_id ?? null,
      timeline: [],
    };
    spending.expenses.push(expense);
    tell(expense, `${expense.number} registrado · ${category.name} · ${description}`);
    const paid = input.paid_method && pay(expense, total_minor, input.paid_method, date, input.paid_account_uid);
    tell(expense, paid ? `Pagado (${paid.method}) · ${paid.number}` : `Queda en Dinero que debes (vence ${due_date})`);
    return expenseDetail(expense);
  }),
  pay_expense: change("gasto.pagar", ({ uid, amountMinor, method, date, accountUid }) => {
    const expense = expenseOf(uid);
    if (expense.status !== "registrado") refuse("El gasto está anulado.", "estado");
    const pending = expense.total_minor - paidOf(uid);
    if (amountMinor <= 0 || amountMinor > pending)
      refuse("El monto debe ser mayor que cero y no superar el saldo.", "monto");
    const { number } = pay(expense, amountMinor, method, date, accountUid);
    tell(expense, `${amountMinor === pending ? "Pago final" : "Abono"} (${method}) · ${number}`);
    return expenseDetail(expense);
  }),
  void_expense: change("gasto.anular", ({ uid, reason }) => {
    const expense = Object.assign(expenseOf(uid), { void_reason: voidReason(reason) });
    if (expense.status === "anulado") refuse("El gasto ya está anulado.", "estado");
    expense.status = "anulado";
    tell(expense, `Anulado: ${expense.void_reason}`);
    if (voidPayments(uid)) tell(expense, "Pagos anulados: el dinero vuelve a la cuenta");
    return expenseDetail(expense);
  }),
} satisfies Operations;
