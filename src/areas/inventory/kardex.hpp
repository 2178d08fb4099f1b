// One product's stock: every movement with its balance, each warehouse, and what to buy; and what one warehouse holds.
#pragma once

#include "areas/inventory/records.hpp"
#include "base/stretch.hpp"
#include "store/company.hpp"

namespace orvane {

ProductInventory product_inventory(const View& view, const string& uid, const optional<string>& warehouse_uid);
ProductInventory update_reorder_settings(Change& change, const string& uid, const ReorderInput& input);
vector<WarehouseStock> warehouse_stock(View& view, const string& uid, const optional<string>& query,
                                       const optional<Stretch>& stretch);

}  // namespace orvane
