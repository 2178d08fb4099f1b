#include "areas/stock/movements.hpp"

#include "areas/stock/warehouses.hpp"
#include "base/money.hpp"

namespace orvane {
namespace {

int64_t write_movement(Change& change, const StockMovement& movement, int64_t unit_cost_e4, int64_t avg_cost_after_e4,
                       bool at_average = false) {
    reopen_warehouse(change, movement.warehouse_id);
    int64_t id = change.insert(
        "INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4,"
        " avg_cost_after_e4, source_type, source_id, source_line_id, reason, created_by, created_at, at_average,"
        " in_place_of) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15)",
        movement.product_id, movement.warehouse_id, movement.date, movement.kind, movement.qty_milli, unit_cost_e4,
        avg_cost_after_e4, movement.source_type, movement.source_id, movement.source_line_id, movement.reason,
        change.user().id, change.now, at_average, movement.in_place_of);
    set_product_cost(change, movement.product_id, avg_cost_after_e4);
    return id;
}

struct Goods {
    int64_t id, line_id, product_id, warehouse_id, qty_milli, unit_cost_e4;
    RECORD(id, line_id, product_id, warehouse_id, qty_milli, unit_cost_e4)
};

}  // namespace

StockBalance stock_balance(const View& view, int64_t product_id, int64_t warehouse_id) {
    auto balance = view.row<StockBalance>(
        "SELECT on_hand_milli, avg_cost_e4 FROM stock_balances WHERE product_id = ?1 AND warehouse_id = ?2", product_id,
        warehouse_id);
    if (balance) return *balance;
    return {0, view.value<int64_t>("SELECT avg_cost_e4 FROM products WHERE id = ?1", product_id)};
}

bool is_cost_unknown(const View& view, int64_t product_id) {
    return view.value<bool>("SELECT avg_cost_e4 = 0 AND last_cost_e4 IS NULL FROM products WHERE id = ?1", product_id);
}

void type_cost(Change& change, int64_t product_id, int64_t unit_cost_e4) {
    change.run(
        "INSERT INTO typed_costs (product_id, movement_id, unit_cost_e4) SELECT id,"
        " iif(avg_cost_e4 > 0, 0, ifnull((SELECT max(id) FROM stock_movements WHERE product_id = ?1), 0)), ?2"
        " FROM products WHERE id = ?1 ON CONFLICT DO UPDATE SET unit_cost_e4 = ?2,"
        " movement_id = max(movement_id, excluded.movement_id)",
        product_id, unit_cost_e4);
    follow_costs(change, product_id, 0);
}

int64_t move_stock(Change& change, const StockMovement& movement) {
    auto balance = stock_balance(change, movement.product_id, movement.warehouse_id);
    int64_t id = write_movement(change, movement, balance.avg_cost_e4, balance.avg_cost_e4, true);
    if (movement.qty_milli > 0 && balance.on_hand_milli < 0) follow_costs(change, movement.product_id, id);
    return balance.avg_cost_e4;
}

Sales move_stock_at(Change& change, int64_t unit_cost_e4, const StockMovement& movement) {
    auto balance = stock_balance(change, movement.product_id, movement.warehouse_id);
    bool told = is_cost_unknown(change, movement.product_id);
    int64_t id =
        write_movement(change, movement, unit_cost_e4, average_unit_cost(balance, movement.qty_milli, unit_cost_e4));
    if (!told && !movement.in_place_of && balance.on_hand_milli >= 0) return {};
    return follow_costs(change, movement.product_id, movement.in_place_of.value_or(id));
}

Sales take_back_receipt(Change& change, int64_t receipt_id, const string& reason) {
    map<int64_t, int64_t> first_of;  // its first movement of each product
    for (auto& goods : change.rows<Goods>(
             "SELECT ifnull(in_place_of, id), ifnull(source_line_id, 0), product_id, warehouse_id, qty_milli,"
             " unit_cost_e4"
             " FROM stock_movements WHERE source_type = 'REC' AND source_id = ?1 AND kind = 'entrada' ORDER BY id",
             receipt_id)) {
        write_movement(change,
                       {goods.product_id,
                        goods.warehouse_id,
                        -goods.qty_milli,
                        change.today,
                        "ajuste",
                        "REC",
                        receipt_id,
                        {},
                        reason},
                       goods.unit_cost_e4, stock_balance(change, goods.product_id, goods.warehouse_id).avg_cost_e4);
        first_of.try_emplace(goods.product_id, goods.id);
    }
    Sales changed;
    for (auto& [product, movement] : first_of) changed.merge(follow_costs(change, product, movement));
    return changed;
}

bool return_stock(Change& change, const string& source_type, int64_t source_id, const string& reason) {
    auto left = change.rows<Goods>(
        "SELECT id, source_line_id, product_id, warehouse_id, -qty_milli, cost_e4 FROM costed_movements"
        " WHERE source_type = ?1 AND source_id = ?2 AND kind = 'salida' ORDER BY source_line_id, id",
        source_type, source_id);
    for (size_t i = 0; i < left.size();) {
        const Goods& line = left[i];
        int64_t quantity = 0;
        Wide value = 0;
        for (; i < left.size() && left[i].line_id == line.line_id; ++i) {
            quantity += left[i].qty_milli;
            value += Wide(left[i].qty_milli) * left[i].unit_cost_e4;
        }
        move_stock_at(change, int64_t(divide(value, quantity, Rounding::even)),
                      {line.product_id, line.warehouse_id, quantity, change.today, "ajuste", source_type, source_id,
                       line.line_id, reason});
    }
    return !left.empty();
}

}  // namespace orvane
