#include "areas/stock/value.hpp"

#include "base/money.hpp"

namespace orvane {
namespace {

struct Balance {
    int64_t product_id, on_hand_milli, avg_cost_e4;
    RECORD(product_id, on_hand_milli, avg_cost_e4)
};

struct Holding {
    Wide on_hand_milli = 0, value_e7 = 0;
};

}  // namespace

std::unordered_map<int64_t, int64_t> stock_values(const View& view, const optional<int64_t>& product_id) {
    auto balances = view.rows<Balance>(
        "SELECT product_id, on_hand_milli, avg_cost_e4 FROM stock_balances WHERE product_id BETWEEN ?1 AND ?2",
        product_id.value_or(0), product_id.value_or(INT64_MAX));
    std::unordered_map<int64_t, Holding> holdings;
    for (auto& [id, on_hand_milli, avg_cost_e4] : balances) {
        holdings[id].on_hand_milli += on_hand_milli;
        holdings[id].value_e7 += Wide(on_hand_milli) * avg_cost_e4;
    }
    std::unordered_map<int64_t, int64_t> values;
    for (auto& [id, holding] : holdings) {
        Wide pesos = divide(holding.value_e7, 10'000'000, Rounding::even);
        if (holding.on_hand_milli > 0) values[id] = 0 < pesos && pesos <= INT64_MAX ? int64_t(pesos) : 0;
    }
    return values;
}

}  // namespace orvane
