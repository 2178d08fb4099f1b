// Accounts, and the one list of payments. No balance is kept: it is the sum of what moved.
import { accountOutside, automaticAccount, outsidePlace } from "../areas/money/accounts";
import { formatMoney, joined, sumOf } from "../base";
import type {
  AccountInput,
  AccountKind,
  DocPayment,
  LedgerEntry,
  MoneyAccount,
  PaidBeyond,
  PaymentState,
  PaymentStatus,
} from "../base/api";
import { OUTSIDE_ACCOUNTS } from "../base/tables";
import type { Path } from "../core/paths";
import {
  byUid,
  change,
  found,
  type Operations,
  refuse,
  required,
  sameText,
  sorted,
  text,
  voidReason,
} from "./operation";
import { clock, newUid, nextNumber, part } from "./state";

interface Payment extends Omit<DocPayment, "account"> {
  kind: "cobro" | "pago";
  /** The sale, purchase, expense or import cost that it pays. */
  source_uid: string;
  /** The customer or the supplier. */
  party_uid: string | null;
  account_uid: string;
  detail: string;
  link: Path;
  status: PaymentStatus;
  /** Without what was paid on top of the debt. */
  settled_minor: number;
  /** By which the bank's line knows it: of one that was kept, that of the voided one. */
  key: string;
  /** Voided, while its document stayed in force. */
  voided_alone: boolean;
}

export interface Transfer {
  uid: string;
  from_uid: string;
  to_uid: string;
  date: string;
  amount_minor: number;
  notes: string | null;
  /** The customer or supplier whose overpayment it gives back. */
  party_uid?: string | null;
  undoes_uid: string | null;
}

export const money = part(() => ({
  accounts: [] as Omit<MoneyAccount, "balance_minor" | "later_minor">[],
  payments: [] as Payment[],
  transfers: [] as Transfer[],
}));

/** Without what was undone, and without what undid it. */
export const validTransfers = () =>
  money.transfers.filter(one => !one.undoes_uid && !money.transfers.some(({ undoes_uid }) => undoes_uid === one.uid));

const KINDS: AccountKind[] = ["caja", "banco", "billetera"];

export const accountOf = (uid: string) => found(byUid(money.accounts, uid), "esa cuenta");
const activeAccounts = () => money.accounts.filter(account => !account.archived);

/** Where that stands which was paid on top of documents. */
const BEYOND = { pago: "Pagos de más a proveedores", cobro: "Pagos de más de clientes" } as const;
const accountBeyond = (kind: keyof typeof BEYOND) => accountOutside(money.accounts, BEYOND[kind]);

/** What moved in one account, money in above zero. By its `key` a bank's line knows it. */
export function cashMovements(account_uid: string): (LedgerEntry & { key: string; party_uid: string | null })[] {
  const payments = money.payments.flatMap(one => {
    const beyond_minor = one.amount_minor - one.settled_minor;
    const isBeyond = beyond_minor > 0 && accountBeyond(one.kind)?.uid === account_uid;
    return [
      ...(one.account_uid === account_uid ? [one] : []),
      ...(isBeyond ? [{ ...one, detail: `De más: ${one.detail}`, amount_minor: -beyond_minor }] : []),
    ];
  });
  const transfers = money.transfers.filter(one => one.from_uid === account_uid || one.to_uid === account_uid);
  const valid = new Set(validTransfers());
  return [
    ...payments.map(({ key, party_uid, number, date, kind, detail, amount_minor, link, status }) => ({
      key,
      party_uid,
      document: number,
      date,
      kind,
      detail,
      link,
      status,
      amount_minor: kind === "cobro" ? amount_minor : -amount_minor,
      transfer_uid: null,
    })),
    ...transfers.map(one => {
      const { uid, date, from_uid, to_uid, amount_minor, notes } = one;
      const arrives = to_uid === account_uid;
      return {
        key: uid,
        party_uid: one.party_uid ?? null,
        document: "Traspaso",
        date,
        link: null,
        status: valid.has(one) ? ("vigente" as const) : ("anulado" as const),
        transfer_uid: valid.has(one) ? uid : null,
        kind: arrives ? ("traspaso_entrada" as const) : ("traspaso_salida" as const),
        detail: joined(" · ", arrives ? `Desde ${accountOf(from_uid).name}` : `A ${accountOf(to_uid).name}`, notes),
        amount_minor: arrives ? amount_minor : -amount_minor,
      };
    }),
  ];
}

/** What is dated after today counts on its day. */
function balanceOf(uid: string) {
  const valid = cashMovements(uid).filter(one => one.status === "vigente");
  const sum = (later: boolean) => sumOf(valid, one => (one.date > clock.today === later ? one.amount_minor : 0));
  return { balance_minor: accountOf(uid).opening_minor + sum(false), later_minor: sum(true) };
}

export const accountRows = (): MoneyAccount[] =>
  sorted(money.accounts, one => `${Number(one.archived)}${KINDS.indexOf(one.kind)}`).map(one => ({
    ...one,
    ...balanceOf(one.uid),
  }));

function accountFields(input: AccountInput) {
  const name = required(input.name, "Ponle un nombre a la cuenta (hasta 80 caracteres).", "validacion", 80);
  const kind = KINDS.find(one => one === input.kind) ?? refuse("Elige el tipo de cuenta.");
  if ((input.account_label?.match(/\d/g)?.length ?? 0) > 8)
    refuse(
      "Para la referencia de la cuenta anota solo los últimos 4 dígitos: " +
        "ORVANE no guarda números de cuenta completos.",
    );
  if (!Number.isFinite(input.opening_minor)) refuse("Revisa el saldo inicial.");
  return {
    name,
    kind,
    bank_name: text(input.bank_name),
    account_label: text(input.account_label),
    opening_minor: input.opening_minor,
    opening_date: text(input.opening_date),
  };
}

function addAccount(input: AccountInput) {
  const account = { ...accountFields(input), uid: newUid("cta"), archived: false };
  if (activeAccounts().some(one => sameText(one.name, account.name))) refuse("Ya tienes una cuenta con ese nombre.");
  money.accounts.push(account);
  return account;
}

/** The chosen account, or the one that fits the method. */
function accountFor(uid: string | null | undefined, method: string) {
  if (uid) return byUid(activeAccounts(), accountToUse(uid)) ?? refuse("Elige una cuenta activa.", "cuenta");
  return automaticAccount(accountRows(), method) ?? addAccount({ kind: "caja", name: "Caja", opening_minor: 0 });
}

/** One outside the business may be given by its name: it is made when money first moves there. */
function accountToUse(uid: string) {
  const place = outsidePlace({ name: uid });
  if (place < 0) return uid;
  const there = money.accounts.filter(account => outsidePlace(account) === place);
  const account =
    there.find(one => !one.archived) ??
    there[0] ??
    addAccount({ kind: "banco", name: OUTSIDE_ACCOUNTS[place]![0]!, opening_minor: 0 });
  account.archived = false;
  return account.uid;
}

export type Kept = Partial<Pick<Payment, "settled_minor" | "key">>;
type NewPayment = Omit<Payment, "number" | "status" | "account_uid" | "voided_alone" | keyof Kept>;

/** What was paid beyond a document pays for others, but no more than is still there. */
function requireThere({ kind, amount_minor }: NewPayment, account_uid: string) {
  if (accountBeyond(kind)?.uid !== account_uid) return;
  const { balance_minor, later_minor } = balanceOf(account_uid);
  const there = (balance_minor + later_minor) * (kind === "pago" ? 1 : -1);
  if (amount_minor > there)
    refuse(`En «${BEYOND[kind]}» quedan ${formatMoney(Math.max(0, there))}: paga el resto desde otra cuenta.`, "monto");
}

export function recordPayment(given: NewPayment, account_uid?: string | null, kept?: Kept) {
  const account = accountFor(account_uid, given.method);
  if (!kept) requireThere(given, account.uid);
  const number = nextNumber(given.kind === "cobro" ? "PAG" : "EGR");
  const payment: Payment = {
    ...given,
    settled_minor: given.amount_minor,
    key: number,
    ...kept,
    number,
    status: "vigente",
    voided_alone: false,
    account_uid: account.uid,
  };
  money.payments.push(payment);
  if (payment.settled_minor < payment.amount_minor) accountToUse(BEYOND[given.kind]);
  return payment;
}

const paymentsFor = (source_uid: string, voidedToo = false) =>
  money.payments.filter(
    one => one.source_uid === source_uid && (one.status === "vigente" || (voidedToo && !one.voided_alone)),
  );

/** As a document lists them. */
export const paymentsOf = (source_uid: string, voidedToo = false): DocPayment[] =>
  paymentsFor(source_uid, voidedToo).map(({ number, date, amount_minor, method, account_uid }) => ({
    number,
    date,
    amount_minor,
    method,
    account: accountOf(account_uid).name,
    account_uid,
  }));

/** What it needed of its payments, of all days or of those that begin so. A voided document still tells it. */
export const paidOf = (source_uid: string, voidedToo = false, day = "") =>
  sumOf(paymentsFor(source_uid, voidedToo), one => (one.date.startsWith(day) ? one.settled_minor : 0));

/**
 * What was paid for a voided document was voided with it. This much of it was really paid, and is noted again for the
 * one in its place, of which it settles `settled_minor`. The rest is still with the other party, or came back.
 */
export function keepPayments(
  made: DocPayment[],
  kept_minor: number,
  settled_minor: number,
  pay: (payment: DocPayment, kept: Kept) => void,
) {
  let [left, owed] = [kept_minor, settled_minor];
  const payments = made.flatMap(payment => {
    const amount_minor = Math.min(payment.amount_minor, left);
    left -= amount_minor;
    const { key } = money.payments.find(({ number }) => number === payment.number)!;
    const same = amount_minor === payment.amount_minor && { key };
    return amount_minor > 0 ? { payment: { ...payment, amount_minor }, same } : [];
  });
  if (left > 0) refuse("Lo pagado por el documento anulado era menos.", "pagos");
  if (owed < payments.length) refuse("El total es muy pequeño para conservar lo pagado.", "pagos");
  payments.forEach(({ payment, same }, index) => {
    const settled_minor = Math.min(payment.amount_minor, owed - (payments.length - 1 - index));
    pay(payment, { settled_minor, ...same });
    owed -= settled_minor;
  });
}

/** What was paid on the voided document's own day was paid on that of the one in its place. */
export const followDay = (payments: DocPayment[], voidedDay: string, day: string) =>
  payments.map(payment => (payment.date === voidedDay ? { ...payment, date: day } : payment));

/**
 * What was paid beyond the documents of one customer or supplier. What came back or paid for others is no longer there:
 * below zero, so much did of a voided document's payments, which are given.
 */
export function paidBeyond(kind: keyof typeof BEYOND, party_uid: string | null, payments: DocPayment[]): PaidBeyond {
  const account = accountBeyond(kind);
  if (!account) return { left_minor: 0, given_back: [] };
  const moved = cashMovements(account.uid).filter(one => one.status === "vigente");
  const of = (party: string | null) => sumOf(moved, one => (one.party_uid === party ? one.amount_minor : 0));
  const own = of(party_uid);
  const left = Math.min(Math.max(own + of(null), Math.min(own, 0)), Math.max(own, 0));
  const given = validTransfers().filter(
    one => (kind === "pago" ? one.from_uid : one.to_uid) === account.uid && (one.party_uid ?? null) === party_uid,
  );
  const beyond = sumOf(
    money.payments.filter(({ number }) => payments.some(one => one.number === number)),
    one => one.amount_minor - one.settled_minor,
  );
  return {
    left_minor: Math.max(kind === "pago" ? left : 0 - left, 0 - beyond),
    given_back: sorted(given, one => one.date).map(({ date, amount_minor }) => ({ date, amount_minor })),
  };
}

/** So much of what is kept of these for another document settles that one: without what came back since. */
export const settledBy = (kept_minor: number, { left_minor }: PaidBeyond, total_minor: number) =>
  Math.min(Math.max(0, kept_minor + Math.min(left_minor, 0)), total_minor);

export const paymentState = (paid: number, total: number): PaymentState =>
  paid >= total ? "pagada" : paid > 0 ? "abonada" : "sin_pago";

export function checkPayment(amount_minor: number, pending_minor: number, kind: keyof typeof BEYOND = "pago") {
  if (amount_minor <= 0) refuse("El monto debe ser mayor que cero.", "monto");
  const beyond = kind === "pago" ? "pagaste de más como traspaso hacia" : "te pagaron de más como traspaso desde";
  if (amount_minor > pending_minor)
    refuse(`El pago supera el saldo pendiente: anota lo que ${beyond} «${BEYOND[kind]}».`, "monto");
}

function annul(payment: Payment) {
  payment.status = "anulado";
  accountOf(payment.account_uid).archived = false;
  const beyond = payment.settled_minor < payment.amount_minor && accountBeyond(payment.kind);
  if (beyond) beyond.archived = false;
}

/** False when there were none. */
export function voidPayments(source_uid: string) {
  const payments = paymentsFor(source_uid);
  payments.forEach(annul);
  return payments.length > 0;
}

/** Voids one payment of a document that stays in force. Answers what that one's history says. */
export function voidPayment(source_uid: string, number: string, given: string) {
  const reason = voidReason(given);
  const payment = found(
    paymentsFor(source_uid).find(one => one.number === number),
    "ese pago",
  );
  annul(payment);
  payment.voided_alone = true;
  let owed = payment.settled_minor;
  let left = paidBeyond(payment.kind, payment.party_uid, []).left_minor;
  for (const other of paymentsFor(source_uid)) {
    const settles = Math.min(other.amount_minor - other.settled_minor, owed, left);
    other.settled_minor += settles;
    owed -= settles;
    left -= settles;
  }
  return `Pago de ${formatMoney(payment.amount_minor)} anulado (${payment.method}) · ${number}: ${reason}`;
}

/** What names nobody, as from a bank's statement, gives back the latest overpayment of its amount. */
const overpaid = (from_uid: string, to_uid: string, amount_minor: number) =>
  money.payments
    .filter(
      one =>
        one.status === "vigente" &&
        one.amount_minor - one.settled_minor === amount_minor &&
        accountBeyond(one.kind)?.uid === (one.kind === "pago" ? from_uid : to_uid),
    )
    .at(-1)?.party_uid ?? null;

export const moneyOperations = {
  money_accounts: accountRows,
  create_money_account: change("cuenta.crear", ({ input }) => {
    addAccount(input);
    return accountRows();
  }),
  update_money_account: change("cuenta.editar", ({ uid, input }) => {
    Object.assign(accountOf(uid), accountFields(input));
    return accountRows();
  }),
  archive_money_account: change("cuenta.archivar", ({ uid }) => {
    const { balance_minor, later_minor } = balanceOf(uid);
    if (balance_minor !== 0)
      refuse("Solo se archivan cuentas con saldo cero: traspasa primero el dinero a otra cuenta.", "saldo");
    if (later_minor !== 0) refuse("La cuenta tiene movimientos con fecha posterior a hoy: archívala después.", "saldo");
    accountOf(uid).archived = true;
    if (activeAccounts().length === 0) refuse("Necesitas al menos una cuenta activa.", "ultima");
    return accountRows();
  }),
  account_ledger: ({ uid }) =>
    sorted(cashMovements(accountOf(uid).uid), one => one.date)
      .reverse()
      .slice(0, 500)
      .map(({ key: _, party_uid: __, ...entry }) => entry),
  transfer_money: change("dinero.traspaso", ({ input }) => {
    const [from_uid, to_uid] = [accountToUse(input.from_uid), accountToUse(input.to_uid)];
    if (from_uid === to_uid) refuse("Elige dos cuentas distintas.");
    if (![from_uid, to_uid].every(uid => byUid(activeAccounts(), uid))) refuse("Elige cuentas activas.", "cuenta");
    checkPayment(input.amount_minor, Infinity);
    money.transfers.push({
      ...input,
      from_uid,
      to_uid,
      uid: newUid("trs"),
      notes: text(input.notes),
      party_uid: input.party_uid ?? overpaid(from_uid, to_uid, input.amount_minor),
      undoes_uid: null,
    });
    return accountRows();
  }),
  undo_transfer: change("dinero.deshacer", ({ uid }) => {
    const made = byUid(validTransfers(), uid) ?? refuse("Ese traspaso ya se deshizo.", "estado");
    const [from_uid, to_uid] = [made.to_uid, made.from_uid];
    money.transfers.push({
      ...{ ...made, from_uid, to_uid },
      uid: newUid("trs"),
      notes: "Deshace el traspaso",
      undoes_uid: uid,
    });
    for (const one of [from_uid, to_uid]) accountOf(one).archived = false;
    return accountRows();
  }),
} satisfies Operations;
