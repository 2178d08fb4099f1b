// Where the stock of each product stands: what is there, promised and on its way, how fast it sells, how long it lasts.
#pragma once

#include "areas/inventory/records.hpp"
#include "base/stretch.hpp"
#include "store/company.hpp"

namespace orvane {

// What was ordered of a product, here or abroad, and has not come yet.
#define GOODS_AWAITED(product)                                                                                         \
    " FROM (SELECT 'OC' AS kind, o.uid, o.number, i.qty_milli - i.received_milli AS qty_milli, o.expected_date AS day" \
    " FROM purchase_order_items i JOIN purchase_orders o ON o.id = i.purchase_order_id"                                \
    " WHERE i.product_id = " product                                                                                   \
    " AND i.received_milli < i.qty_milli AND o.status IN ('emitida', 'parcial')"                                       \
    " UNION ALL SELECT 'IMP', m.uid, m.number, i.qty_milli - i.received_milli, m.eta"                                  \
    " FROM import_items i JOIN imports_on_the_way m ON m.id = i.import_id"                                             \
    " WHERE i.product_id = " product " AND i.received_milli < i.qty_milli)"

InventoryOverview inventory_overview(const View& view, const optional<StockFilter>& filter,
                                     const optional<Stretch>& stretch);
optional<StockRow> analyse_stock(const View& view, int64_t product_id);  // none for a service or an archived product

}  // namespace orvane
