#include "areas/commands.hpp"
#include "areas/purchases/suppliers.hpp"

namespace orvane {

vector<Command> purchases_commands() {
    return {
        command("search_suppliers", "proveedores.ver", search_suppliers, "query"),
        command("supplier", "proveedores.ver", supplier_detail, "uid"),
        command("add_supplier", "proveedores.editar", add_supplier, "input"),
        command("update_supplier", "proveedores.editar", update_supplier, "uid", "input"),
    };
}

}  // namespace orvane
