#include "areas/commands.hpp"
#include "areas/inventory/settings.hpp"

namespace orvane {

vector<Command> inventory_commands() {
    return {
        command("inventory_settings", signed_in, inventory_settings),
        command("update_inventory_settings", "config.editar", update_inventory_settings, "settings"),
    };
}

}  // namespace orvane
