#include "areas/inventory/settings.hpp"

#include <boost/json.hpp>

namespace orvane {

InventorySettings inventory_settings(const View& view) {
    auto stored = view.setting("inventario");
    auto* allowed = stored && stored->is_object() ? stored->as_object().if_contains("allow_negative") : nullptr;
    return {allowed && allowed->is_bool() ? allowed->as_bool() : true};
}

InventorySettings update_inventory_settings(Change& change, const InventorySettings& settings) {
    change.set_setting("inventario", settings);
    change.note("inventario.config", "negocio", "inventario",
                settings.allow_negative ? "Se permite vender sin stock" : "No se permite vender sin stock");
    return settings;
}

}  // namespace orvane
