#include "areas/commands.hpp"
#include "areas/customers/credit.hpp"
#include "areas/customers/customers.hpp"
#include "areas/customers/folder_export.hpp"
#include "areas/customers/global_search.hpp"

namespace orvane {

vector<Command> customers_commands() {
    return {
        command("search_customers", "clientes.ver", search_customers, "query", "limit", "stretch"),
        command("count_customers", "clientes.ver", count_customers, "query"),
        command("customer", "clientes.ver", customer_card, "uid"),
        command("add_customer", "clientes.editar", add_customer, "input"),
        command("update_customer", "clientes.editar", update_customer, "uid", "input"),
        command("customer_credit", "clientes.ver", customer_credit, "uid"),
        command("save_credit_doc", "clientes.editar", save_credit_doc, "uid", "kind", "input"),
        command("export_customer_folder", "documentos.ver", export_customer_folder, "uid", "path"),
        command("global_search", signed_in, global_search, "query"),
    };
}

}  // namespace orvane
