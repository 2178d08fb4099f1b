#pragma once

#include "store/company.hpp"

namespace orvane {

struct InventorySettings {
    bool allow_negative = true;  // sales may take more than there is
    RECORD(allow_negative)
};

InventorySettings inventory_settings(const View& view);
InventorySettings update_inventory_settings(Change& change, const InventorySettings& settings);

}  // namespace orvane
