// A supplier beside what was bought from him.
import { sumOf } from "../base";
import { supplierOf } from "./customers";
import { payables } from "./dues";
import { newestFirst, type Operations } from "./operation";
import { buying, livePurchases, orderRow, purchaseRow } from "./purchases";
import { can } from "./users";

export const supplierCardOperations = {
  supplier({ uid }) {
    const own = (one: { supplier_uid?: string | null }) => can("compras.ver") && one.supplier_uid === uid;
    const purchases = newestFirst(livePurchases().filter(own)).map(purchaseRow);
    return {
      ...supplierOf(uid),
      purchases_count: purchases.length,
      purchased_minor: sumOf(purchases, one => one.total_minor),
      payable_minor: sumOf(payables().filter(own), one => one.pending_minor),
      last_purchase_date: purchases[0]?.issue_date ?? null,
      orders: newestFirst(buying.orders.filter(own)).slice(0, 8).map(orderRow),
      purchases: purchases.slice(0, 8),
    };
  },
} satisfies Operations;
