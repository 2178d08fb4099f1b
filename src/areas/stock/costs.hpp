// What goods cost in the end. A movement says what was known on its day, and the ledger only grows. But goods are sold
// before they come or before anybody tells their cost, and a purchase can have been a mistake. What moved since then
// costs something else: that stands beside the ledger, and the sales follow it.
#pragma once

#include "base/money.hpp"
#include "store/company.hpp"

namespace orvane {

struct StockBalance {
    int64_t on_hand_milli, avg_cost_e4;
    RECORD(on_hand_milli, avg_cost_e4)
};

using Sales = std::set<int64_t>;
string recosted_text(const Sales& sales);  // what a history says of them: " · cambió el costo de 3 ventas", or nothing

// Works out the costs of a product again, from this movement on, and with them those of its stock and of its sales.
// Answers the sales that changed.
Sales follow_costs(Change& change, int64_t product_id, int64_t from_movement);

// A sold line costs what its goods cost, once all of them have left. Answers its sale if that changed it.
optional<int64_t> set_sold_cost(Change& change, int64_t line_id, int64_t left_milli, Wide value_e7, bool unknown);

// A product costs what all of it that is there cost on average, or when nothing is, what it cost last.
void set_product_cost(Change& change, int64_t product_id, int64_t last_average_e4);

struct BoughtLine {
    int64_t qty_milli, unit_price_minor;
    optional<int64_t> gross_price_minor;
    int64_t net_minor;
    RECORD(qty_milli, unit_price_minor, gross_price_minor, net_minor)
};

// What one unit costs the stock. Given with VAT, a price without it is seldom whole pesos.
int64_t bought_cost_e4(const BoughtLine& line);

// The average after goods came at a cost of their own, halves to the even neighbour. An empty shelf has no old cost.
int64_t average_unit_cost(const StockBalance& balance, int64_t qty_milli, int64_t unit_cost_e4);

}  // namespace orvane
