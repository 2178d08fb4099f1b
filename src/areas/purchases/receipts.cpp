#include "areas/purchases/purchases.hpp"
#include "areas/stock/movements.hpp"
#include "areas/stock/warehouses.hpp"

namespace orvane {
namespace {

struct ReceivedProduct {
    int64_t product_id, first_movement;
    RECORD(product_id, first_movement)
};

}  // namespace

Receipt receive_goods(Change& change, const ReceiptOrigin& origin, const string& date,
                      const vector<ReceivedLine>& lines) {
    int64_t warehouse = default_warehouse(change);
    string number = change.number("REC");
    int64_t id = change.insert(
        "INSERT INTO receipts (uid, number, supplier_id, purchase_order_id, import_id, warehouse_id, receipt_date,"
        " status, created_by, created_at, confirmed_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, 'confirmada', ?8, ?9, ?9)",
        change.new_uid(), number, origin.supplier_id, origin.order_id, origin.import_id, warehouse, date,
        change.user().id, change.now);
    Sales recosted;
    for (auto& line : lines) {
        change.run(
            "INSERT INTO receipt_items (receipt_id, purchase_order_item_id, product_id, qty_milli, unit_cost_e4)"
            " VALUES (?1, ?2, ?3, ?4, ?5)",
            id, origin.order_id ? line.line_id : nullopt, line.product_id, line.qty_milli, line.unit_cost_e4);
        recosted.merge(move_stock_at(change, line.unit_cost_e4,
                                     {line.product_id,
                                      warehouse,
                                      line.qty_milli,
                                      line.date.value_or(date),
                                      "entrada",
                                      "REC",
                                      id,
                                      line.line_id,
                                      {},
                                      origin.in_place_of,
                                      line.corrects}));
    }
    if (origin.order_id) recosted.merge(follow_charged_costs(change, *origin.order_id));
    return {id, number, recosted};
}

Sales follow_charged_costs(Change& change, int64_t order_id) {
    auto goods = change.rows<ReceivedProduct>(
        "SELECT m.product_id, min(ifnull(in_place_of, m.id)) FROM receipts r"
        " JOIN costed_movements m ON m.source_type = 'REC' AND m.source_id = r.id"
        " WHERE r.purchase_order_id = ?1 AND (m.cost_e4 <> m.unit_cost_e4 OR EXISTS"
        "  (SELECT 1 FROM counted_purchases c JOIN purchase_items i ON i.purchase_id = c.id"
        "   WHERE c.purchase_order_id = ?1 AND i.product_id = m.product_id"
        "   AND i.unit_price_minor * 10000 <> m.unit_cost_e4))"
        " GROUP BY 1",
        order_id);
    Sales changed;
    for (auto& [product, movement] : goods) changed.merge(follow_costs(change, product, movement));
    return changed;
}

}  // namespace orvane
