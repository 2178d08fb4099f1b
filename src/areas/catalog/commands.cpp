#include "areas/commands.hpp"
#include "areas/catalog/categories.hpp"
#include "areas/catalog/products.hpp"
#include "areas/catalog/reference_kinds.hpp"

namespace orvane {

vector<Command> catalog_commands() {
    return {
        command("search_products", "productos.ver", search_products, "query", "limit", "filter", "stretch"),
        command("count_products", "productos.ver", count_products, "query", "filter"),
        command("product", "productos.ver", product, "uid"),
        command("add_product", "productos.editar", add_product, "input"),
        command("update_product", "productos.editar", update_product, "uid", "patch"),

        command("product_categories", "productos.ver", product_categories),
        command("save_category", "productos.editar", save_category, "uid", "name"),
        command("delete_category", "productos.editar", delete_category, "uid"),
        command("assign_category", "productos.editar", assign_category, "productUids", "categoryUid"),
        command("remove_product_category", "productos.editar", remove_product_category, "productUid", "categoryUid"),

        command("reference_kinds", "ventas.ver", reference_kind_list),
        command("add_reference_kind", "ventas.crear", add_reference_kind, "label"),
        command("archive_reference_kind", "ventas.crear", archive_reference_kind, "id"),
    };
}

}  // namespace orvane
