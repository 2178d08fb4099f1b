#include "areas/stock/movements.hpp"

#include "areas/stock/warehouses.hpp"
#include "base/money.hpp"

namespace orvane {
namespace {

// A product costs what all of it that is there cost on average. The schema leaves it the average of the warehouse that
// moved last, which stands when nothing is there.
void set_product_cost(Change& change, int64_t product_id) {
    Wide on_hand_milli = 0, value = 0;
    for (auto& balance : change.rows<StockBalance>(
             "SELECT on_hand_milli, avg_cost_e4 FROM stock_balances WHERE product_id = ?1 AND on_hand_milli > 0",
             product_id)) {
        on_hand_milli += balance.on_hand_milli;
        value += Wide(balance.on_hand_milli) * balance.avg_cost_e4;
    }
    if (on_hand_milli > 0)
        change.run("UPDATE products SET avg_cost_e4 = ?2 WHERE id = ?1 AND avg_cost_e4 <> ?2", product_id,
                   int64_t(divide(value, on_hand_milli, Rounding::even)));
}

void write_movement(Change& change, const StockMovement& movement, int64_t unit_cost_e4, int64_t avg_cost_after_e4) {
    reopen_warehouse(change, movement.warehouse_id);
    change.run(
        "INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4,"
        " avg_cost_after_e4, source_type, source_id, source_line_id, reason, created_by, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13)",
        movement.product_id, movement.warehouse_id, movement.date, movement.kind, movement.qty_milli, unit_cost_e4,
        avg_cost_after_e4, movement.source_type, movement.source_id, movement.source_line_id, movement.reason,
        change.user().id, change.now);
    set_product_cost(change, movement.product_id);
}

// What goods without a cost seem to be worth once others have left again, since the average was rounded while both lay
// together: by half its last digit a piece. Below zero, where nothing is worth anything, half a peso passes as well.
bool is_rounding(Wide value, int64_t on_hand_milli) {
    constexpr Wide half_peso = 5'000'000;
    Wide rounded = on_hand_milli / 2;
    return -std::max(rounded, half_peso) <= value && value <= rounded;
}

// A product has a last cost once somebody told one.
void set_told_cost(Change& change, int64_t product_id, optional<int64_t> unit_cost_e4) {
    change.run("UPDATE stock_balances SET avg_cost_e4 = ifnull(?2, 0) WHERE product_id = ?1", product_id, unit_cost_e4);
    change.run("UPDATE products SET avg_cost_e4 = ifnull(?2, 0), last_cost_e4 = ?2 WHERE id = ?1", product_id,
               unit_cost_e4);
}

struct GoodsOut {
    int64_t id, line_id, product_id, warehouse_id, qty_milli, unit_cost_e4;
    RECORD(id, line_id, product_id, warehouse_id, qty_milli, unit_cost_e4)
};

bool was_there(const View& view, const GoodsOut& goods) {
    return view.value<bool>(
        "SELECT sum(qty_milli) >= 0 FROM stock_movements WHERE product_id = ?1 AND warehouse_id = ?2 AND id <= ?3",
        goods.product_id, goods.warehouse_id, goods.id);
}

}  // namespace

StockBalance stock_balance(const View& view, int64_t product_id, int64_t warehouse_id) {
    auto balance = view.row<StockBalance>(
        "SELECT on_hand_milli, avg_cost_e4 FROM stock_balances WHERE product_id = ?1 AND warehouse_id = ?2", product_id,
        warehouse_id);
    if (balance) return *balance;
    return {0, view.value<int64_t>("SELECT avg_cost_e4 FROM products WHERE id = ?1", product_id)};
}

int64_t average_unit_cost(const StockBalance& balance, int64_t qty_milli, int64_t unit_cost_e4) {
    if (qty_milli > 0 && balance.on_hand_milli <= 0) return unit_cost_e4;
    Wide quantity = Wide(balance.on_hand_milli) + qty_milli;
    Wide value = Wide(balance.on_hand_milli) * balance.avg_cost_e4 + Wide(qty_milli) * unit_cost_e4;
    if (qty_milli < 0 && quantity > 0 && is_rounding(value, balance.on_hand_milli)) return 0;
    if (quantity <= 0 || value < 0) return balance.avg_cost_e4;
    Wide average = divide(value, quantity, Rounding::even);
    return average <= INT64_MAX ? int64_t(average) : balance.avg_cost_e4;
}

bool is_cost_unknown(const View& view, int64_t product_id) {
    return view.value<bool>("SELECT avg_cost_e4 = 0 AND last_cost_e4 IS NULL FROM products WHERE id = ?1", product_id);
}

void tell_cost(Change& change, int64_t product_id, int64_t unit_cost_e4, const string& date,
               optional<int64_t> receipt_id) {
    change.run(
        "INSERT INTO told_costs (product_id, told_on, qty_milli, unit_cost_e4, receipt_id)"
        " SELECT ?1, ?2, sum(on_hand_milli), ?3, ?4 FROM stock_balances WHERE product_id = ?1"
        " HAVING sum(on_hand_milli) > 0",
        product_id, date, unit_cost_e4, receipt_id);
    set_told_cost(change, product_id, unit_cost_e4);
}

void forget_told_costs(Change& change, int64_t receipt_id) {
    auto products = change.rows<int64_t>(
        "SELECT product_id FROM told_costs t WHERE receipt_id = ?1 AND NOT EXISTS"
        " (SELECT 1 FROM stock_movements m LEFT JOIN receipts r ON m.source_type = 'REC' AND r.id = m.source_id"
        "  WHERE m.product_id = t.product_id AND m.kind = 'entrada' AND m.unit_cost_e4 > 0"
        "  AND r.status IS NOT 'anulada')",
        receipt_id);
    for (int64_t product : products) {
        change.run(
            "INSERT INTO told_costs (product_id, told_on, qty_milli, unit_cost_e4)"
            " SELECT ?1, told_on, -sum(on_hand_milli), (SELECT avg_cost_e4 FROM products WHERE id = ?1)"
            " FROM stock_balances JOIN told_costs USING (product_id) WHERE product_id = ?1 AND receipt_id = ?2"
            " HAVING sum(on_hand_milli) > 0",
            product, receipt_id);
        set_told_cost(change, product, nullopt);
    }
}

int64_t move_stock(Change& change, const StockMovement& movement) {
    int64_t average = stock_balance(change, movement.product_id, movement.warehouse_id).avg_cost_e4;
    write_movement(change, movement, average, average);
    return average;
}

void move_stock_at(Change& change, int64_t unit_cost_e4, const StockMovement& movement) {
    auto balance = stock_balance(change, movement.product_id, movement.warehouse_id);
    if (movement.qty_milli > 0 && is_cost_unknown(change, movement.product_id)) {
        if (unit_cost_e4 > 0) {
            tell_cost(change, movement.product_id, unit_cost_e4, movement.date,
                      movement.source_type == "REC" ? optional(movement.source_id) : nullopt);
            balance.avg_cost_e4 = unit_cost_e4;
        } else if (movement.kind == "entrada" && balance.on_hand_milli <= 0) {
            set_told_cost(change, movement.product_id, 0);
        }
    }
    write_movement(change, movement, unit_cost_e4, average_unit_cost(balance, movement.qty_milli, unit_cost_e4));
}

void move_told_stock(Change& change, const StockMovement& movement) {
    if (int64_t cost_e4 = move_stock(change, movement))
        change.run("INSERT INTO told_costs (product_id, told_on, qty_milli, unit_cost_e4) VALUES (?1, ?2, ?3, ?4)",
                   movement.product_id, movement.date, movement.qty_milli, cost_e4);
}

bool return_stock(Change& change, const string& source_type, int64_t source_id, const string& reason) {
    auto left = change.rows<GoodsOut>(
        "SELECT id, source_line_id, product_id, warehouse_id, -qty_milli, unit_cost_e4 FROM stock_movements"
        " WHERE source_type = ?1 AND source_id = ?2 AND kind = 'salida' ORDER BY source_line_id, id",
        source_type, source_id);
    for (size_t i = 0; i < left.size();) {
        const GoodsOut& line = left[i];
        int64_t quantity = 0;
        Wide value = 0;
        for (; i < left.size() && left[i].line_id == line.line_id; ++i) {
            quantity += left[i].qty_milli;
            value += Wide(left[i].qty_milli) * left[i].unit_cost_e4;
        }
        int64_t cost = int64_t(divide(value, quantity, Rounding::even));
        StockMovement back{line.product_id, line.warehouse_id, quantity,     change.today, "ajuste",
                           source_type,     source_id,         line.line_id, reason};
        // Goods can be sold before they are bought, or before anybody told their cost.
        if (cost > 0) move_stock_at(change, cost, back);
        else if (was_there(change, line)) move_told_stock(change, back);
        else move_stock(change, back);
    }
    return !left.empty();
}

}  // namespace orvane
