#include "areas/stock/movements.hpp"

#include "base/money.hpp"

namespace orvane {

StockBalance stock_balance(const View& view, int64_t product_id, int64_t warehouse_id) {
    auto balance = view.row<StockBalance>(
        "SELECT on_hand_milli, avg_cost_e4 FROM stock_balances WHERE product_id = ?1 AND warehouse_id = ?2", product_id, warehouse_id);
    if (balance) return *balance;
    return {0, view.value<int64_t>("SELECT avg_cost_e4 FROM products WHERE id = ?1", product_id)};
}

int64_t average_unit_cost(const StockBalance& balance, int64_t qty_milli, int64_t unit_cost_e4) {
    if (qty_milli <= 0) return balance.avg_cost_e4;
    if (balance.on_hand_milli <= 0) return unit_cost_e4;
    __int128 value = __int128(balance.on_hand_milli) * balance.avg_cost_e4 + __int128(qty_milli) * unit_cost_e4;
    __int128 quantity = __int128(balance.on_hand_milli) + qty_milli;
    __int128 average = value / quantity, twice_rest = value % quantity * 2;
    if (twice_rest > quantity || (twice_rest == quantity && average % 2 != 0)) ++average;
    return int64_t(average);  // an average lies between its two costs, so it fits
}

void move_stock(Change& change, const StockMovement& movement) {
    change.run("INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4, avg_cost_after_e4,"
               " source_type, source_id, source_line_id, reason, created_by, created_at)"
               " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13)",
               movement.product_id, movement.warehouse_id, movement.date, movement.kind, movement.qty_milli, movement.unit_cost_e4,
               movement.avg_cost_after_e4, movement.source_type, movement.source_id, movement.source_line_id, movement.reason,
               change.user().id, change.now);
}

void receive_stock(Change& change, StockMovement movement) {
    movement.avg_cost_after_e4 =
        average_unit_cost(stock_balance(change, movement.product_id, movement.warehouse_id), movement.qty_milli, movement.unit_cost_e4);
    move_stock(change, movement);
}

int64_t default_warehouse(const View& view) {
    return found(view.row<int64_t>("SELECT id FROM warehouses WHERE archived_at IS NULL ORDER BY is_default DESC, id LIMIT 1"), "la bodega");
}

}  // namespace orvane
