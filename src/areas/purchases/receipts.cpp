#include "areas/purchases/purchases.hpp"
#include "areas/stock/movements.hpp"
#include "base/money.hpp"

namespace orvane {

Receipt receive_goods(Change& change, int64_t supplier_id, optional<int64_t> order_id, const string& date,
                      const vector<ReceivedLine>& lines) {
    int64_t warehouse = default_warehouse(change);
    string number = change.number("REC");
    int64_t id = change.insert(
        "INSERT INTO receipts (uid, number, supplier_id, purchase_order_id, warehouse_id, receipt_date, status,"
        " created_by, created_at, confirmed_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, 'confirmada', ?7, ?8, ?8)",
        change.new_uid(), number, supplier_id, order_id, warehouse, date, change.user().id, change.now);
    for (auto& line : lines) {
        int64_t unit_cost_e4 = multiply(line.unit_cost_minor, 10'000);
        change.run(
            "INSERT INTO receipt_items (receipt_id, purchase_order_item_id, product_id, qty_milli, unit_cost_e4)"
            " VALUES (?1, ?2, ?3, ?4, ?5)",
            id, line.order_line_id, line.product_id, line.qty_milli, unit_cost_e4);
        move_stock_at(change, unit_cost_e4,
                      {line.product_id, warehouse, line.qty_milli, date, "entrada", "REC", id, line.order_line_id});
    }
    return {id, number};
}

}  // namespace orvane
