// The reports of money: what is owed and since when, what came in and went out, and the VAT.
import { isOutside } from "../../areas/money/accounts";
import { addDays, daysBetween, sumOf } from "../../base";
import { type Due, payables, receivables } from "../dues";
import { accountOf, money, validTransfers } from "../money";
import { clock } from "../state";
import { expenseCredit, purchaseCredit } from "../vat-credit";
import { dated, expensesIn, importCreditsIn, monthsOf, purchasesIn, salesIn, sumSales } from "./facts";
import type { Builders, Cell, Table } from "./table";

const AGES = ["Al día", "1 a 30 días", "31 a 60 días", "61 a 90 días", "Más de 90 días"];
const ORIGINS = { venta: "Otro", compra: "Compra", gasto: "Gasto", importacion: "Importación" };

const daysLate = (due: Due) => Math.max(daysBetween(due.due_date, clock.today), 0);
const ageOf = (due: Due) => AGES[Math.min(Math.ceil(daysLate(due) / 30), 4)]!;

function addByAge(table: Table, label: string, dues: Due[], whose: (due: Due) => Cell[]) {
  table.head(["vence", "Vence", "date"], ["monto", "Monto"], ["pagado", "Pagado"], ["saldo", "Saldo"]);
  table.head(["dias", "Días vencido", "days"], ["tramo", "Tramo", "text"]);
  for (const due of dues) {
    const amounts = [due.amount_minor, due.amount_minor - due.pending_minor, due.pending_minor];
    table.add([...whose(due), due.due_date, ...amounts, daysLate(due), ageOf(due)], due.link);
  }
  table.total("Total", "monto", "pagado", "saldo");
  const owed = (age: string) => sumOf(dues, due => (ageOf(due) === age ? due.pending_minor : 0));
  const late = AGES.slice(1).filter(owed);
  table.figure(label, table.sum("saldo"));
  table.figure("Vencido", sumOf(late, owed), "money", late.length > 0 ? "danger" : null);
  for (const age of late) table.figure(`Vencido ${age}`, owed(age), "money", "warning");
  table.notes = [`Saldos abiertos al ${clock.today}.`];
}

function flows(from: string, to: string) {
  const owned = (uid: string) => Number(!isOutside(accountOf(uid)));
  const paid = dated(money.payments, one => one.date, from, to)
    .filter(one => one.status === "vigente")
    .map(one => owned(one.account_uid) * (one.kind === "cobro" ? one.amount_minor : -one.amount_minor));
  const moved = dated(validTransfers(), one => one.date, from, to).map(
    one => (owned(one.to_uid) - owned(one.from_uid)) * one.amount_minor,
  );
  const inOf = (amounts: number[]) => sumOf(amounts, amount => Math.max(amount, 0));
  const [collected, others, outflow] = [inOf(paid), inOf(moved), -sumOf([...paid, ...moved], one => Math.min(one, 0))];
  return { collected, others, outflow, net: collected + others - outflow };
}

export const moneyReports: Builders = {
  por_cobrar(table) {
    table.head(["cliente", "Cliente", "text"], ["doc", "Documento", "text"], ["emision", "Emisión", "date"]);
    addByAge(table, "Total por cobrar", receivables(), due => [due.party, due.document, due.issue_date]);
  },

  por_pagar(table) {
    table.head(["proveedor", "Proveedor o concepto", "text"], ["origen", "Origen", "text"]);
    table.head(["doc", "Documento", "text"]);
    addByAge(table, "Total por pagar", payables(), due => [due.party, ORIGINS[due.origin], due.document]);
    table.notes.push("No incluye préstamos, sueldos ni impuestos.");
  },

  flujo_caja(table, request) {
    table.head(["mes", "Mes", "month"], ["entradas", "Entradas (cobros)"], ["otras", "Otras entradas"]);
    table.head(["salidas", "Salidas (pagos)"], ["neto", "Flujo del mes"], ["saldo", "Saldo al cierre"]);
    const balanceOn = (day: string) =>
      sumOf(money.accounts, account => (isOutside(account) ? 0 : account.opening_minor)) + flows("", day).net;
    for (const { month, from, to } of monthsOf(request.from, request.to)) {
      const { collected, others, outflow, net } = flows(from, to);
      table.add([month, collected, others, outflow, net, balanceOn(to)]);
    }
    const closing = balanceOn(request.to);
    table.total("Total", "entradas", "otras", "salidas", "neto")[5] = closing;
    table.figure("Saldo al inicio", balanceOn(addDays(request.from, -1)));
    table.figure("Entradas", table.sum("entradas") + table.sum("otras"));
    table.figure("Salidas", table.sum("salidas"));
    table.figure("Saldo al final", closing, "money", closing < 0 ? "danger" : "success");
    table.notes = [
      "Cobros y pagos registrados en cajas y bancos en pesos; los traspasos entre cuentas no cambian el total.",
    ];
    if (table.sum("otras"))
      table.notes.push("Otras entradas: préstamos recibidos, retiros devueltos y otro dinero que no es cobro.");
    else table.drop("otras");
    table.plot("entradas", "salidas");
  },

  iva(table, request) {
    table.head(["mes", "Mes", "month"], ["debito", "IVA ventas (débito)"], ["credito_c", "IVA compras (crédito)"]);
    table.head(["credito_g", "IVA gastos (crédito)"], ["credito_i", "IVA importaciones (crédito)"]);
    table.head(["resultado", "Resultado"]);
    let [owed, remnant] = [0, 0];
    for (const { month, from, to } of monthsOf(request.from, request.to)) {
      const sold = sumSales(salesIn(from, to)).tax;
      const bought = sumOf(purchasesIn(from, to), purchaseCredit);
      const spent = sumOf(expensesIn(from, to), expenseCredit);
      const imported = importCreditsIn(from, to);
      const result = sold - bought - spent - imported;
      table.add([month, sold, bought, spent, imported, result]);
      owed += Math.max(result - remnant, 0);
      remnant = Math.max(remnant - result, 0);
    }
    table.total("Total", "debito", "credito_c", "credito_g", "credito_i", "resultado");
    table.figure("IVA débito", table.sum("debito"));
    table.figure("IVA crédito", table.sum("credito_c") + table.sum("credito_g") + table.sum("credito_i"));
    if (owed > 0 || remnant === 0)
      table.figure("IVA a pagar (estimado)", owed, "money", owed > 0 ? "warning" : "success");
    if (remnant > 0) table.figure("Remanente (estimado)", remnant, "money", "success");
    table.plot("debito", "resultado");
    table.notes = [
      "Resultado positivo = IVA a pagar; negativo = remanente, que se descuenta en los meses siguientes. " +
        "Es una estimación desde tus documentos: no incluye el remanente anterior al período. " +
        "El borrador del F29 está en Impuestos.",
    ];
  },
};
