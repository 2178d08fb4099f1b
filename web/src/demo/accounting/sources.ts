// The entry that each kind of document gives.
import { COST_KINDS } from "../../areas/imports/terms";
import { isOutside, outsidePlace } from "../../areas/money/accounts";
import { divRound, groupBy, joined, localIso, sumOf } from "../../base";
import type { ImportCost, JournalEntry, JournalLine, LedgerAccount } from "../../base/api";
import { OUTSIDE_CONCEPTS } from "../../base/tables";
import { customerOf, supplierOf } from "../customers";
import { expenseCategoryOf, isFee, liveExpenses } from "../expenses";
import { costSource, importing } from "../imports";
import { inventory } from "../inventory";
import { accountOf, money, validTransfers } from "../money";
import { byUid, sorted } from "../operation";
import { emittedPayslips } from "../payslips";
import { f29Months } from "../periods";
import { documentName, livePurchases } from "../purchases";
import { CONTRIBUTIONS, purposeOf, TAXES } from "../purpose";
import { customerName, lineCost, liveSales, saleOf } from "../sales";
import { clock } from "../state";
import { foundWith, goodOf, type Movement, movementsOf, productOf, stock } from "../stock";
import { expenseCredit, expenseNet, materialsOf, purchaseCredit } from "../vat-credit";
import { type Concept, conceptAccount, groupAccount } from "./chart";

type Posting = Pick<JournalEntry, "key" | "date" | "reference" | "description" | "lines"> & Partial<JournalEntry>;

/** Nothing is no line, and a negative amount goes to the other side. */
function post({ code, name }: LedgerAccount, amount: number, memo: string | null = null): JournalLine[] {
  const sides = { debit_minor: Math.max(amount, 0), credit_minor: Math.max(-amount, 0) };
  return amount ? [{ account_code: code, account_name: name, ...sides, memo }] : [];
}
const debit = (concept: Concept, amount: number) => post(conceptAccount(concept), amount);
const credit = (concept: Concept, amount: number) => debit(concept, -amount);
const move = (amount: number, to: Concept, from: Concept) => [...debit(to, amount), ...credit(from, amount)];

/** Where the books have an account's money: in the till, at the bank, or where it went. */
function placeOf(account_uid: string): Concept {
  const account = accountOf(account_uid);
  return OUTSIDE_CONCEPTS[outsidePlace(account)] ?? (account.kind === "caja" ? "caja" : "bancos");
}

/** What «Sueldos e impuestos» paid, by the words of its transfer, or of the expense that was paid with a part of it. */
function debtNamed(words: string | null, unnamed: Concept): Concept {
  const { kind } = purposeOf(words);
  if (kind === TAXES) return "iva_debito";
  if (kind === CONTRIBUTIONS) return "retenciones";
  return kind ? "rem_por_pagar" : unnamed;
}

const movedBy = (uid: string) => stock.movements.filter(one => one.source_uid === uid);
export const worth = (movements: Pick<Movement, "qty_milli" | "unit_cost_e4">[]) =>
  divRound(
    movements.reduce((sum, one) => sum + BigInt(one.qty_milli) * BigInt(one.unit_cost_e4), 0n),
    10_000_000n,
  );

const openingBalances = () =>
  money.accounts.map<Posting>(({ uid, name, opening_date, opening_minor }) => ({
    key: `CTA:${uid}`,
    date: opening_date ?? clock.today,
    reference: "Saldo inicial",
    description: `Saldo inicial de ${name}`,
    origin: "apertura",
    link: "/dinero?tab=cuentas",
    lines: move(opening_minor, placeOf(uid), "capital"),
  }));

/**
 * The invented movements of long ago have no sale either: the books open with what they left. And with what was bought
 * for nothing, if somebody said later that it costs something.
 */
function openingStock() {
  const undocumented = stock.movements
    .filter(one => !one.source_uid)
    .map(one => ({ ...one, date: movementsOf(productOf(one.product_uid))[0]!.date }));
  const free = stock.movements.filter(
    ({ source_type, origin }) => ["COM", "OC"].includes(source_type) && origin.told_e4 === 0 && !origin.charged_e4,
  );
  const days = groupBy([...undocumented, ...free], one => one.date);
  return [...days].map<Posting>(([date, movements]) => ({
    key: `INI:${date}`,
    date,
    reference: "Stock inicial",
    description: "Stock inicial de productos",
    origin: "apertura",
    link: "/inventario",
    lines: move(worth(movements), "mercaderias", "capital"),
  }));
}

/** A service takes no goods with it: what it costs reaches the books by its own purchase, expense or payslip. */
const sales = () =>
  liveSales().map<Posting>(({ uid, doc_type, number, issue_date, customer_uid, lines, totals }) => {
    const goods = lines.filter(line => goodOf(line.product_uid));
    const cost = sumOf(goods, lineCost);
    return {
      key: `VEN:${uid}`,
      date: issue_date,
      reference: number,
      description: `Venta a ${customerName(customer_uid)}`,
      source_type: doc_type,
      link: `/ventas/${uid}`,
      lines: [
        ...debit("clientes", totals.total_minor),
        ...credit("ventas", totals.total_minor - totals.tax_minor),
        ...credit("iva_debito", totals.tax_minor),
        ...move(cost, "costo_ventas", "mercaderias"),
      ],
    };
  });

const costName = ({ description, kind }: Pick<ImportCost, "description" | "kind">) =>
  description ?? COST_KINDS[kind].label;

function collection(sale_uid: string, place: Concept, amount: number) {
  const { customer_uid } = saleOf(sale_uid);
  return {
    description: `Cobro a ${customer_uid ? customerOf(customer_uid).name : "Cliente ocasional"}`,
    source_type: "PAG",
    lines: move(amount, place, "clientes"),
  };
}

/** What was paid with the F29 is the part of a fee that was kept back, or a fine. */
const debtOf = (expense: ReturnType<typeof liveExpenses>[number]) =>
  isFee(expense)
    ? "retenciones"
    : debtNamed(expense.description, debtNamed(expenseCategoryOf(expense.category_id).name, "iva_debito"));

function payment(source_uid: string, from: Concept, amount: number) {
  const expense = byUid(liveExpenses(), source_uid);
  const place = expense && from === "rem_por_pagar" ? debtOf(expense) : from;
  const cost = importing.imports.flatMap(folder => folder.costs).find(one => costSource(one) === source_uid);
  const supplier_uid = (expense ?? cost ?? byUid(livePurchases(), source_uid))?.supplier_uid;
  const paid = expense ? `gasto: ${expense.description}` : cost && `importación: ${costName(cost)}`;
  return {
    description: supplier_uid ? `Pago a ${supplierOf(supplier_uid).name}` : `Pago de ${paid}`,
    source_type: "EGR",
    lines: move(amount, expense ? "acreedores" : "proveedores", place),
  };
}

const payments = () =>
  money.payments
    .filter(one => one.status === "vigente")
    .map<Posting>(({ kind, number, date, source_uid, account_uid, amount_minor }) => ({
      key: `${kind === "cobro" ? "PAG" : "EGR"}:${number}`,
      date,
      reference: number,
      ...(kind === "cobro" ? collection : payment)(source_uid, placeOf(account_uid), amount_minor),
    }));

const purchases = () =>
  livePurchases().map<Posting>(purchase => {
    const [{ total_minor }, credit_minor] = [purchase.totals, purchaseCredit(purchase)];
    const materials = materialsOf(purchase);
    return {
      key: `COM:${purchase.uid}`,
      date: purchase.issue_date,
      reference: documentName(purchase),
      description: `Compra a ${supplierOf(purchase.supplier_uid).name}`,
      source_type: "COM",
      link: `/compras/doc/${purchase.uid}`,
      lines: [
        ...debit("mercaderias", total_minor - credit_minor - materials),
        ...debit("compras_otros", materials),
        ...debit("iva_credito", credit_minor),
        ...credit("proveedores", total_minor),
      ],
    };
  });

const expenses = () =>
  liveExpenses().map<Posting>(expense => {
    const { uid, number, date, description, category_id, total_minor } = expense;
    const { name, group_name } = expenseCategoryOf(category_id);
    const account = name === "Remuneraciones" ? conceptAccount("remuneraciones") : groupAccount(group_name);
    return {
      key: `GAS:${uid}`,
      date,
      reference: number,
      description: `Gasto: ${description}`,
      source_type: "GAS",
      link: `/gastos/gasto/${uid}`,
      lines: [
        ...post(account, expenseNet(expense), name),
        ...debit("iva_credito", expenseCredit(expense)),
        ...credit("acreedores", total_minor),
      ],
    };
  });

const stockDocuments = () =>
  inventory.documents
    .filter(one => one.kind !== "transferencia")
    .map<Posting>(({ uid, kind, number, date }) => {
      const moved = movedBy(uid);
      const isGain = (one: Movement) => kind === "ingreso" || foundWith(one) > 0;
      const [gained, lost] = [worth(moved.filter(isGain)), -worth(moved.filter(one => !isGain(one)))];
      const source_type = kind === "ingreso" ? "ING" : "AJU";
      return {
        key: `${source_type}:${uid}`,
        date,
        reference: number,
        description: kind === "ingreso" ? "Ingreso de stock sin compra" : `Ajuste de inventario: ${moved[0]!.reason}`,
        source_type,
        link: "/inventario?tab=movimientos",
        lines: [
          ...move(gained, "mercaderias", kind === "ingreso" ? "aportes" : "sobrantes"),
          ...move(lost, "mermas", "mercaderias"),
        ],
      };
    });

/** Of its costs only those that became a debt, at the pesos of that debt. */
const imports = () =>
  importing.imports.flatMap(({ uid, number, costs, receipts }) => {
    const named = { reference: number, source_type: "IMP", link: `/comex/importacion/${uid}` };
    const owed = costs.map<Posting>(cost => {
      const debited = cost.recoverable_tax ? "iva_credito" : "importaciones";
      return {
        ...named,
        key: `IMPC:${cost.id}`,
        date: cost.cost_date ?? cost.created_at.slice(0, 10),
        description: `Importación: ${costName(cost)}`,
        lines: move(cost.payable_amount_minor ?? 0, debited, "proveedores"),
      };
    });
    const received = receipts.map<Posting>(receipt => ({
      ...named,
      key: `IMPR:${receipt.number}`,
      date: receipt.date,
      description: "Recepción de importación en bodega",
      lines: move(worth(movedBy(uid).filter(one => one.document === receipt.number)), "mercaderias", "importaciones"),
    }));
    return [...owed, ...received];
  });

function transfers() {
  const all = sorted(validTransfers(), one => one.date);
  return all.flatMap<Posting>((transfer, place) => {
    const { uid, date, from_uid, to_uid, amount_minor, notes } = transfer;
    // What comes back is taken for the latest payment of its amount.
    const before =
      isOutside(accountOf(from_uid)) &&
      all
        .slice(0, place)
        .filter(one => one.to_uid === from_uid && one.amount_minor === amount_minor)
        .at(-1);
    const [from, to] = [from_uid, to_uid].map(account => {
      const concept = placeOf(account);
      return concept === "rem_por_pagar" ? debtNamed((before || transfer).notes, concept) : concept;
    });
    if (conceptAccount(from!) === conceptAccount(to!)) return [];
    return {
      key: `TRF:${uid}`,
      date,
      reference: "Traspaso",
      description: joined(" · ", `Traspaso de ${accountOf(from_uid).name} a ${accountOf(to_uid).name}`, notes),
      link: "/dinero?tab=cuentas",
      lines: move(amount_minor, to!, from!),
    };
  });
}

/** What the employer had already given, an advance or a loan (column 3188), is owed to nobody else. */
const payslips = () =>
  emittedPayslips().map<Posting>(({ id, worker, period, pay_date, result }) => {
    const loans = result.other_deductions.filter(line => line.lre === 3188);
    const net = result.net + sumOf(loans, loan => loan.amount);
    return {
      key: `REM:${id}`,
      date: pay_date,
      reference: `Liquidación ${period}`,
      description: `Remuneración de ${worker.name}`,
      link: "/remuneraciones",
      lines: [
        ...debit("remuneraciones", result.employer_cost),
        ...credit("rem_por_pagar", net),
        ...credit("retenciones", result.employer_cost - net),
      ],
    };
  });

/** What is paid with a month's VAT. It is owed once that is declared, and corrections change what was owed then. */
const declaredForms = () =>
  Object.entries(f29Months.byPeriod).flatMap<Posting>(([period, { declared, reopened }]) => {
    const codes = (declared ?? reopened)?.codes;
    const first = f29Months.declarations.find(one => one.period === period);
    if (!codes || !first) return [];
    const [ppm = 0, vat = 0, total = 0] = [codes[62], codes[89], codes[595]];
    return {
      key: `F29:${period}`,
      date: localIso(new Date(first.at)),
      reference: `F29 ${period}`,
      description: "PPM y retenciones que pagas con el IVA",
      link: `/contabilidad?tab=f29&periodo=${period}`,
      lines: [...debit("ppm", ppm), ...debit("retenciones", total - vat - ppm), ...credit("iva_debito", total - vat)],
    };
  });

const SOURCES = [
  openingBalances,
  openingStock,
  sales,
  payments,
  purchases,
  expenses,
  stockDocuments,
  imports,
  transfers,
  payslips,
  declaredForms,
];

/** What all the documents give now. */
export const automaticEntries = () =>
  SOURCES.flatMap(source => source())
    .filter(posting => posting.lines.length > 0)
    .map<JournalEntry>(posting => ({
      origin: "automatico",
      source_type: null,
      link: null,
      status: "calculado",
      ...posting,
      key: `auto:${posting.key}`,
    }));
