#include "areas/inventory/settings.hpp"

namespace orvane {

InventorySettings inventory_settings(const View& view) { return view.setting<InventorySettings>("inventario"); }

InventorySettings update_inventory_settings(Change& change, const InventorySettings& settings) {
    change.set_setting("inventario", settings);
    change.note("inventario.config", "negocio", "inventario",
                settings.allow_negative ? "Se permite vender sin stock" : "No se permite vender sin stock");
    return settings;
}

}  // namespace orvane
