// What the stock is worth. Every screen and report that names a value takes it from here.
#pragma once

#include "store/company.hpp"

#include <unordered_map>

namespace orvane {

// Pesos by product id: the signed sum over its warehouses, each at its own average, and never below 0. A product with
// nothing on hand is left out.
std::unordered_map<int64_t, int64_t> stock_values(const View& view, const optional<int64_t>& product_id = {});

// The same pesos by warehouse id. One that has sold what lies in another counts below 0.
std::unordered_map<int64_t, int64_t> warehouse_values(const View& view);

}  // namespace orvane
