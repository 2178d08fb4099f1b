// Where the stock of each product stands: what is there, promised and on its way, how fast it sells, how long it lasts.
#pragma once

#include "areas/inventory/records.hpp"
#include "base/stretch.hpp"
#include "store/company.hpp"

namespace orvane {

InventoryOverview inventory_overview(const View& view, const optional<StockFilter>& filter,
                                     const optional<Stretch>& stretch);
optional<StockRow> analyse_stock(const View& view, int64_t product_id);  // none for a service or an archived product

}  // namespace orvane
