// What was bought from a supplier, and what he is owed: for purchases, expenses and the costs of imports.
import { sumOf } from "../base";
import { supplierOf } from "./customers";
import { payables } from "./dues";
import { newestFirst, type Operations } from "./operation";
import { buying, livePurchases, orderRow, purchaseRow } from "./purchases";

export const supplierCardOperations = {
  supplier({ uid }) {
    const purchases = newestFirst(livePurchases().filter(one => one.supplier_uid === uid)).map(purchaseRow);
    return {
      ...supplierOf(uid),
      purchases_count: purchases.length,
      purchased_minor: sumOf(purchases, one => one.total_minor),
      payable_minor: sumOf(
        payables().filter(due => due.supplier_uid === uid),
        due => due.pending_minor,
      ),
      last_purchase_date: purchases[0]?.issue_date ?? null,
      orders: newestFirst(buying.orders.filter(one => one.supplier_uid === uid))
        .slice(0, 8)
        .map(orderRow),
      purchases: purchases.slice(0, 8),
    };
  },
} satisfies Operations;
