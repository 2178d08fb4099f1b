// How much of the VAT of purchases and expenses is a credit. The rest of it is a cost.
import { isBoleta, isGuide, siiTypeOf } from "../areas/documents/kinds";
import { mulDiv, sumOf } from "../base";
import { liveExpenses } from "./expenses";
import { commonUseShare } from "./f29-draft";
import { chosenKindOf } from "./own-documents";
import { livePurchases } from "./purchases";
import { goodOf } from "./stock";

type Purchase = ReturnType<typeof livePurchases>[number];
type Expense = ReturnType<typeof liveExpenses>[number];
type Bought = { uid: string; number: string; day: string; tax_minor: number };

const isInvoice = ({ doc_kind }: Purchase) => siiTypeOf(doc_kind, { tax_minor: 1, exempt_minor: 0 }) === 33;
const bought = ({ issue_date: day, totals, ...one }: Purchase): Bought => ({
  ...one,
  day,
  tax_minor: totals.tax_minor,
});
const spent = ({ date: day, ...one }: Expense): Bought => ({ ...one, day });

/** The form rounds the credit of a month's common use, so a document has what that grows by with it. */
function creditOf({ uid, number, day, tax_minor }: Bought) {
  const [kind, month] = [chosenKindOf(uid), day.slice(0, 7)];
  const share = commonUseShare(month);
  if (kind === "sin_derecho") return 0;
  if (kind !== "uso_comun" || share === null) return tax_minor;
  const earlier = [...livePurchases().filter(isInvoice).map(bought), ...liveExpenses().map(spent)].filter(
    one => chosenKindOf(one.uid) === kind && one.day.startsWith(month) && one.day + one.number < day + number,
  );
  const before = sumOf(earlier, one => one.tax_minor);
  return mulDiv(before + tax_minor, share, 1_000_000) - mulDiv(before, share, 1_000_000);
}

export const expenseCredit = (expense: Expense) => creditOf(spent(expense));
/** What an expense costs. */
export const expenseNet = (expense: Expense) => expense.total_minor - expenseCredit(expense);

export function purchaseCredit(purchase: Purchase) {
  if (isBoleta(purchase.doc_kind) || isGuide(purchase.doc_kind)) return 0;
  return isInvoice(purchase) ? creditOf(bought(purchase)) : purchase.totals.tax_minor;
}

/** What it cost without entering the stock. The VAT of a guide is no cost yet: it waits for the invoice. */
export const materialsOf = (purchase: Purchase) =>
  purchase.totals.total_minor -
  (isGuide(purchase.doc_kind) ? purchase.totals.tax_minor : purchaseCredit(purchase)) -
  sumOf(purchase.lines, line => (goodOf(line.product_uid) ? line.net_minor : 0));
