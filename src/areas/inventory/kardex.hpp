// One product's stock: every movement with its balance, each warehouse, and what to buy; and what one warehouse holds.
#pragma once

#include "areas/inventory/records.hpp"
#include "base/stretch.hpp"
#include "store/company.hpp"

#include <unordered_map>

namespace orvane {

ProductInventory product_inventory(const View& view, const string& uid, const optional<string>& warehouse_uid);
ProductInventory update_reorder_settings(Change& change, const string& uid, const ReorderInput& input);

// What each product's stock was in one warehouse when that day ended; without a date, what it is now. The stock that a
// product began with was there on every day: it is dated when somebody typed it.
std::unordered_map<int64_t, int64_t> stock_at_end_of(const View& view, int64_t warehouse_id,
                                                     const optional<string>& date);
vector<WarehouseStock> warehouse_stock(View& view, const string& uid, const optional<string>& date,
                                       const optional<string>& query, const optional<Stretch>& stretch);

}  // namespace orvane
