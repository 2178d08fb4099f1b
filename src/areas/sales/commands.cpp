#include "areas/commands.hpp"
#include "areas/sales/promotions.hpp"
#include "areas/sales/quotes.hpp"
#include "areas/sales/sales.hpp"
#include "areas/sales/shipments.hpp"

namespace orvane {

vector<Command> sales_commands() {
    return {
        command("list_quotes", "ventas.ver", list_quotes, "query", "stretch"),
        command("count_quotes", "ventas.ver", count_quotes, "query"),
        command("quote", "ventas.ver", quote_detail, "uid"),
        command("save_quote", "ventas.crear", save_quote, "input", "uid"),
        command("set_quote_status", "ventas.crear", set_quote_status, "uid", "status"),
        command("convert_quote", "ventas.crear", convert_quote, "uid"),

        command("list_sales", "ventas.ver", list_sales, "filter", "stretch"),
        command("count_sales", "ventas.ver", count_sales, "filter"),
        command("sale", "ventas.ver", sale_detail, "uid"),
        command("save_sale", "ventas.crear", save_sale, "input", "uid"),
        command("effect_sale", "ventas.efectuar", effect_sale, "uid", "input"),
        command("register_payment", "cobros.registrar", register_payment, "uid", "amountMinor", "method", "date",
                "accountUid"),
        command("mark_documented", "ventas.documentar", mark_documented, "uid", "reference"),
        command("set_documentation_not_applicable", "ventas.documentar", set_documentation_not_applicable, "uid"),
        command("void_sale", "ventas.anular", void_sale, "uid", "reason"),

        command("pending_dispatches", "inventario.ver", pending_dispatches),
        command("dispatch_items", "ventas.efectuar", dispatch_items, "id", "qtyMilli", "date"),

        command("shipments", "ventas.ver", shipments, "saleUid", "filter", "stretch"),
        command("count_shipments", "ventas.ver", count_shipments, "filter"),
        command("shipment", "ventas.ver", shipment, "uid"),
        command("save_shipment", "ventas.crear", save_shipment, "uid", "input"),

        command("promotions", signed_in, promotions),
        command("save_promotion", "productos.editar", save_promotion, "uid", "input"),
        command("set_promotion_active", "productos.editar", set_promotion_active, "uid", "active"),
        command("delete_promotion", "productos.editar", delete_promotion, "uid"),
    };
}

}  // namespace orvane
