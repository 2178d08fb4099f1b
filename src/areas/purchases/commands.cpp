#include "areas/commands.hpp"
#include "areas/purchases/purchases.hpp"
#include "areas/purchases/suppliers.hpp"

namespace orvane {

vector<Command> purchases_commands() {
    return {
        command("search_suppliers", "proveedores.ver", search_suppliers, "query", "stretch"),
        command("count_suppliers", "proveedores.ver", count_suppliers, "query"),
        command("supplier", "proveedores.ver", supplier_detail, "uid"),
        command("add_supplier", "proveedores.editar", add_supplier, "input"),
        command("update_supplier", "proveedores.editar", update_supplier, "uid", "input"),

        command("list_purchase_orders", "compras.ver", list_purchase_orders, "query", "stretch"),
        command("count_purchase_orders", "compras.ver", count_purchase_orders, "query"),
        command("purchase_order", "compras.ver", purchase_order_detail, "uid"),
        command("save_purchase_order", "compras.crear", save_purchase_order, "input", "uid"),
        command("issue_purchase_order", "compras.crear", issue_purchase_order, "uid"),
        command("void_purchase_order", "compras.crear", void_purchase_order, "uid", "reason"),
        command("receive_purchase_order", "compras.recibir", receive_purchase_order, "uid", "lines", "date"),

        command("list_purchases", "compras.ver", list_purchases, "filter", "stretch"),
        command("purchase_sums", "compras.ver", purchase_sums, "filter"),
        command("purchase", "compras.ver", purchase_detail, "uid"),
        command("register_purchase", "compras.crear", register_purchase, "input"),
        command("pay_purchase", "dinero.registrar", pay_purchase, "uid", "amountMinor", "method", "date", "accountUid"),
        command("void_purchase", "compras.crear", void_purchase, "uid", "reason"),
        command("price_history", "compras.ver", price_history, "productUid"),
    };
}

}  // namespace orvane
