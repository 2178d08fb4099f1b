import { Banknote, Landmark, type LucideIcon, Wallet } from "lucide-react";
import { formatMoney, joined, normalizeText } from "../../base";
import type { AccountKind, MoneyAccount } from "../../base/api";
import { OUTSIDE_ACCOUNTS } from "../../base/tables";

export const ACCOUNT_KINDS: Record<AccountKind, { label: string; icon: LucideIcon }> = {
  caja: { label: "Caja", icon: Banknote },
  banco: { label: "Banco", icon: Landmark },
  billetera: { label: "Billetera digital", icon: Wallet },
};

/** As every payment form offers them; the program reads these same texts. */
export const PAYMENT_METHODS = ["Efectivo", "Transferencia", "Tarjeta de débito", "Tarjeta de crédito", "Cheque"];

// Neither has a place of its own in the program.
export const OWNERS_MONEY =
  "Lo que retiras o aportas como dueño no es gasto ni venta: es un traspaso hacia «Retiros del dueño», o desde ahí. " +
  "«Disponible» no lo suma, y los libros lo anotan como retiro.";
export const LOANS =
  "Un préstamo entra desde «Préstamos recibidos» y se devuelve hacia ahí: los libros lo anotan como deuda. " +
  "Los intereses sí son gasto.";
export const WAGES_PAID =
  "El sueldo de una liquidación, Previred y el F29 no van en Gastos: ya están descontados de tu utilidad. " +
  "Anota su pago como traspaso hacia «Sueldos e impuestos»: «Disponible» no lo suma, y los libros lo " +
  "descuentan de lo que debes.";
export const FINES =
  "Si es por multa o intereses, regístralos también en Gastos, pagados desde «Sueldos e impuestos»: " +
  "así bajan tu utilidad.";

type Named = Pick<MoneyAccount, "name">;

/** The place among the accounts that stand for money that has left the business, or -1. */
export const outsidePlace = ({ name }: Named) =>
  OUTSIDE_ACCOUNTS.findIndex(names => names.some(outside => normalizeText(outside) === normalizeText(name)));
export const isOutside = (account: Named) => outsidePlace(account) >= 0;
/** What the owner takes out of the business or puts into it. */
export const isOwners = (account: Named) => outsidePlace(account) === 0;
export const isWagesAndTaxes = (account: Named) =>
  outsidePlace(account) === outsidePlace({ name: "Sueldos e impuestos" });

/** What customers paid on top of a sale can pay for another one, and the owner's money for anything. */
export function mayPay(account: Named, incoming = false) {
  const isCustomers = outsidePlace(account) === outsidePlace({ name: "Pagos de más de clientes" });
  return incoming ? isCustomers || isOwners(account) : !isCustomers;
}

/** The account that stands for this place outside the business, whatever it is called. */
export const accountOutside = <Account extends Named>(accounts: readonly Account[], name: string) =>
  accounts.find(account => isOutside(account) && outsidePlace(account) === outsidePlace({ name }));

/** What is owed since more was paid than documents came to: to the business, or by it. */
export function paidTooMuch(accounts: readonly MoneyAccount[], kind: "cobro" | "pago") {
  const [name, sign, paid] =
    kind === "cobro"
      ? (["Pagos de más a proveedores", 1, "pagaste"] as const)
      : (["Pagos de más de clientes", -1, "te pagaron"] as const);
  const amount = sign * (accountOutside(accounts, name)?.balance_minor ?? 0);
  return amount > 0 && `${formatMoney(amount)} que ${paid} de más`;
}

/** In the order of those places: what is there, and what came from there when that was more. */
const OUTSIDE_SUMS = [
  ["Retirado", "Aportado"],
  ["Pagado", "Recibido"],
  ["Pagado", "Recibido"],
  ["Devuelto de más", "Por devolver"],
  ["Te deben", "Recibido de más"],
  ["Devuelto de más", "Por devolver"],
] as const;

/** "$85.000"; outside the business, where less than nothing is no overdraft, "Aportado $10.000". */
export function balanceText(account: Pick<MoneyAccount, "name" | "balance_minor">) {
  const { balance_minor: balance } = account;
  const sums = OUTSIDE_SUMS[outsidePlace(account)];
  return sums && balance !== 0
    ? `${sums[balance > 0 ? 0 : 1]} ${formatMoney(Math.abs(balance))}`
    : formatMoney(balance);
}
export const isOverdrawn = (account: MoneyAccount) => account.balance_minor < 0 && !isOutside(account);

/** Those whose money the business has. */
export const ownAccounts = (accounts: readonly MoneyAccount[]) =>
  activeAccounts(accounts).filter(account => !isOutside(account));

/**
 * Where money may go to or come from. Those outside the business stand last, the missing ones too: the program makes
 * them when a transfer or a payment names them.
 */
export function allAccounts(accounts: readonly MoneyAccount[]): MoneyAccount[] {
  const missing = OUTSIDE_ACCOUNTS.filter((_, place) => !accounts.some(account => outsidePlace(account) === place));
  return [
    ...ownAccounts(accounts),
    ...accounts.filter(isOutside),
    ...missing.map(([name]) => ({
      ...{ uid: name!, name: name!, kind: "banco" as const },
      ...{ bank_name: null, account_label: null, opening_date: null },
      ...{ opening_minor: 0, balance_minor: 0, later_minor: 0, archived: false },
    })),
  ];
}
export const accountOption = (account: MoneyAccount, label = account.name) => ({
  value: account.uid,
  label,
  ...(isOutside(account) && { group: "Fuera del negocio" }),
});

export const activeAccounts = (accounts: readonly MoneyAccount[]) => accounts.filter(account => !account.archived);

export const accountName = ({ name, account_label }: Pick<MoneyAccount, "name" | "account_label">) =>
  joined(" · ", name, account_label);

/** The program makes it when a payment finds none. */
export const FIRST_ACCOUNT = { kind: "caja", name: "Caja", account_label: null } as const;

export const isCash = (method: string) => /^efect/i.test(method.trim());

/** The account that a payment takes by itself, as the program chooses it. */
export function automaticAccount(accounts: readonly MoneyAccount[], method: string) {
  const order: AccountKind[] = isCash(method) ? ["caja", "billetera", "banco"] : ["banco", "billetera", "caja"];
  return order.map(kind => ownAccounts(accounts).find(account => account.kind === kind)).find(Boolean);
}
