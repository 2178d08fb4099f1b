#include "areas/purchases/purchases.hpp"
#include "areas/stock/movements.hpp"
#include "areas/stock/warehouses.hpp"

namespace orvane {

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
    for (auto& line : lines) {
        change.run(
            "INSERT INTO receipt_items (receipt_id, purchase_order_item_id, product_id, qty_milli, unit_cost_e4)"
            " VALUES (?1, ?2, ?3, ?4, ?5)",
            id, origin.order_id ? line.line_id : nullopt, line.product_id, line.qty_milli, line.unit_cost_e4);
        move_stock_at(change, line.unit_cost_e4,
                      {line.product_id, warehouse, line.qty_milli, date, "entrada", "REC", id, line.line_id});
    }
    return {id, number};
}

}  // namespace orvane
