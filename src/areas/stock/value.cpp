#include "areas/stock/value.hpp"

#include "base/money.hpp"

namespace orvane {
namespace {

struct Balance {
    int64_t product_id, warehouse_id, on_hand_milli, avg_cost_e4;
    RECORD(product_id, warehouse_id, on_hand_milli, avg_cost_e4)

    Wide value_e7() const { return Wide(on_hand_milli) * avg_cost_e4; }
};

vector<Balance> balances(const View& view, const optional<int64_t>& product_id) {
    return view.rows<Balance>(
        "SELECT product_id, warehouse_id, on_hand_milli, avg_cost_e4 FROM stock_balances"
        " WHERE product_id BETWEEN ?1 AND ?2",
        product_id.value_or(0), product_id.value_or(INT64_MAX));
}

Wide pesos(Wide value_e7) { return divide(value_e7, 10'000'000, Rounding::even); }

std::unordered_map<int64_t, int64_t> by_product(const vector<Balance>& balances) {
    struct Holding {
        Wide on_hand_milli = 0, value_e7 = 0;
    };
    std::unordered_map<int64_t, Holding> holdings;
    for (auto& balance : balances) {
        holdings[balance.product_id].on_hand_milli += balance.on_hand_milli;
        holdings[balance.product_id].value_e7 += balance.value_e7();
    }
    std::unordered_map<int64_t, int64_t> values;
    for (auto& [id, holding] : holdings)
        if (holding.on_hand_milli > 0) values[id] = not_below_zero(capped(pesos(holding.value_e7)));
    return values;
}

}  // namespace

std::unordered_map<int64_t, int64_t> stock_values(const View& view, const optional<int64_t>& product_id) {
    return by_product(balances(view, product_id));
}

std::unordered_map<int64_t, int64_t> warehouse_values(const View& view) {
    auto all = balances(view, nullopt);
    auto products = by_product(all);
    // A product's parts are rounded so that they add up to its whole.
    std::unordered_map<int64_t, Wide> so_far_e7;
    std::unordered_map<int64_t, int64_t> values;
    for (auto& balance : all) {
        if (products[balance.product_id] == 0) continue;
        Wide before = so_far_e7[balance.product_id], after = so_far_e7[balance.product_id] += balance.value_e7();
        values[balance.warehouse_id] = capped(values[balance.warehouse_id] + pesos(after) - pesos(before));
    }
    return values;
}

}  // namespace orvane
