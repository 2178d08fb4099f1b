#include "areas/catalog/products.hpp"

#include "areas/business/profile.hpp"
#include "areas/catalog/categories.hpp"
#include "areas/catalog/cost_sheet.hpp"
#include "areas/stock/movements.hpp"
#include "areas/stock/warehouses.hpp"
#include "base/limits.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

constexpr int64_t e4 = 10'000;

struct SheetCost {
    int64_t unit_cost_e4;
    string sheet_json;
};

// None when the sheet carries no amount.
optional<SheetCost> validate_cost_sheet(View& view, const optional<CostSheet>& given) {
    if (!given) return nullopt;
    CostSheet sheet = *given;
    auto amounts = {sheet.purchase_minor, sheet.freight_minor, sheet.shipping_minor, sheet.labor_minor,
                    sheet.other_minor};
    if (!std::ranges::all_of(amounts, [](int64_t amount) { return within(amount, 0, most_money); }) ||
        !within(sheet.fx_rate_e6, 0, most_money) || !within(sheet.units_milli, 0, most_milli))
        refuse("revisa los montos del costo avanzado");
    if (std::ranges::all_of(amounts, [](int64_t amount) { return amount == 0; })) return nullopt;

    sheet.currency = upper(trim(sheet.currency));
    if (sheet.currency.empty()) sheet.currency = "CLP";
    auto digits = view.row<uint32_t>("SELECT decimals FROM currencies WHERE code = ?1", sheet.currency);
    if (!digits && sheet.currency != "CLP")
        refuse("la moneda {} no está configurada (Configuración → Monedas)", sheet.currency);
    sheet.currency_digits = digits.value_or(0);

    CostSheetTotals totals = cost_sheet_totals(sheet, vat_rate_ppm(view));
    if (totals.total_clp == 0) refuse("{}", totals.notes.empty() ? "el costo avanzado quedó en cero" : totals.notes[0]);
    return SheetCost{totals.unit_cost_e4, to_json(sheet)};
}

optional<StockPolicy> parse_stock_policy(const optional<string>& text) {
    auto word = trimmed(text);
    return word ? optional(require_choice<StockPolicy>(*word, "regla de stock no válida")) : nullopt;
}

optional<vector<int64_t>> resolve_extra_categories(const View& view, const optional<vector<string>>& uids) {
    if (!uids) return nullopt;
    if (uids->size() > 20) refuse("un producto puede tener hasta 20 categorías");
    vector<int64_t> categories;
    for (auto& uid : *uids)
        if (auto category = find_category_opt(view, uid)) categories.push_back(*category);
    return categories;
}

// What a new product and an edited one have in common, checked.
struct Fields {
    string name, sku, unit;
    optional<int64_t> category;
    optional<vector<int64_t>> extra_categories;
    optional<StockPolicy> stock_policy;
    optional<SheetCost> sheet;
};

void check_amount(int64_t value, int64_t most, string_view refusal) {
    if (!within(value, 0, most)) refuse("{}", refusal);
}

template <class Input>
Fields check_fields(View& view, const Input& input) {
    constexpr bool edits = std::is_same_v<Input, ProductPatch>;
    Fields fields{trim(input.name), trim(optional(input.sku).value_or("")),
                  upper(trim(optional(input.unit).value_or("")))};
    if (fields.name.empty()) refuse("el nombre del producto es obligatorio");
    if (count_chars(fields.name) > 200) refuse("el nombre del producto admite hasta 200 caracteres");
    if (edits && fields.sku.empty()) refuse("el código es obligatorio");
    if (count_chars(fields.sku) > 60) refuse("el código admite hasta 60 caracteres");
    if (!edits && fields.unit.empty()) fields.unit = "UN";
    check_amount(input.price_minor, most_money, "el precio no es válido");
    check_amount(input.cost_minor.value_or(0), most_money, "el costo no es válido");
    if constexpr (edits) check_amount(input.min_milli, most_milli, "el stock mínimo no es válido");
    fields.category = find_category_opt(view, input.category_uid);
    fields.extra_categories = resolve_extra_categories(view, input.extra_category_uids);
    fields.stock_policy = parse_stock_policy(input.stock_policy);
    fields.sheet = validate_cost_sheet(view, input.cost_sheet);
    if constexpr (!edits)
        check_amount(input.initial_stock_milli.value_or(0), input.kind == "producto" ? most_milli : 0,
                     "el stock inicial no es válido (los servicios no llevan stock)");
    if (!view.value<bool>("SELECT EXISTS (SELECT 1 FROM units WHERE code = ?1)", fields.unit))
        refuse("la unidad «{}» no existe", fields.unit);
    return fields;
}

// P-00007 for the seventh product, or the next one that is free.
void give_sku(Change& change, int64_t product) {
    string sku;
    int64_t number = product;
    do sku = fmt::format("P-{:05}", number++);
    while (change.value<bool>("SELECT EXISTS (SELECT 1 FROM products WHERE sku = ?1)", sku));
    change.run("UPDATE products SET sku = ?2 WHERE id = ?1", product, sku);
}

void set_extra_categories(Change& change, int64_t product, const vector<int64_t>& categories) {
    change.run("DELETE FROM product_extra_categories WHERE product_id = ?1", product);
    for (int64_t category : categories)
        change.run(
            "INSERT OR IGNORE INTO product_extra_categories (product_id, category_id)"
            " SELECT id, ?2 FROM products WHERE id = ?1 AND category_id IS NOT ?2",
            product, category);
}

void set_stock_policy(Change& change, int64_t product, StockPolicy policy) {
    change.run("UPDATE products SET stock_policy = ?2 WHERE id = ?1 AND track_stock = 1", product, policy);
}

// Once goods have moved, their average cost follows purchases and adjustments, and a sheet is only a reference.
void set_cost(Change& change, const ProductSummary& product, const ProductPatch& patch,
              const optional<SheetCost>& sheet) {
    if (patch.cost_sheet)
        change.run("UPDATE products SET cost_sheet_json = ?2 WHERE id = ?1", product.id,
                   sheet ? optional(sheet->sheet_json) : nullopt);
    if (!sheet && !patch.cost_minor) return;
    if (product.has_movements) {
        if (!sheet)
            refuse("el producto ya tiene movimientos de stock: su costo promedio lo mueven las compras y los ajustes");
        return;
    }
    change.run("UPDATE products SET avg_cost_e4 = ?2 WHERE id = ?1", product.id,
               sheet ? sheet->unit_cost_e4 : *patch.cost_minor * e4);
}

}  // namespace

ProductSummary hide_costs(const View& view, ProductSummary product) {
    if (!view.can("costos.ver")) product.cost_e4 = 0, product.cost_sheet.reset();
    return product;
}

vector<ProductSummary> hide_costs(const View& view, vector<ProductSummary> products) {
    if (!view.can("costos.ver"))
        for (auto& product : products) product = hide_costs(view, std::move(product));
    return products;
}

ProductSummary add_product(Change& change, const NewProduct& input) {
    bool goods = require_choice<ProductKind>(input.kind, "tipo de producto no válido") == ProductKind::producto;
    Fields fields = check_fields(change, input);
    int64_t cost_e4 = fields.sheet ? fields.sheet->unit_cost_e4 : input.cost_minor.value_or(0) * e4;

    string uid = change.new_uid();
    int64_t id = change.insert(
        "INSERT INTO products (uid, kind, sku, name, unit_code, taxable, track_stock, price_minor, avg_cost_e4,"
        " created_at, category_id, cost_sheet_json) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12)",
        uid, goods ? "bien" : "servicio", fields.sku.empty() ? nullopt : optional(fields.sku), fields.name, fields.unit,
        input.taxable.value_or(true), goods, input.price_minor, cost_e4, change.now, fields.category,
        fields.sheet ? optional(fields.sheet->sheet_json) : nullopt);
    if (fields.sku.empty()) give_sku(change, id);
    if (fields.stock_policy) set_stock_policy(change, id, *fields.stock_policy);
    if (fields.extra_categories) set_extra_categories(change, id, *fields.extra_categories);
    if (int64_t stock_milli = input.initial_stock_milli.value_or(0); stock_milli > 0)
        move_stock(
            change,
            {id, default_warehouse(change), stock_milli, change.today, "inicial", "AJU", id, {}, "Stock inicial"});

    ProductSummary product = require_product(change, uid);
    change.audit("producto.crear", "producto", uid, {}, to_json(product));
    return hide_costs(change, std::move(product));
}

void set_min_stock(Change& change, int64_t product_id, int64_t min_milli) {
    change.run("UPDATE products SET min_stock_milli = nullif(?2, 0) WHERE id = ?1", product_id, min_milli);
}

ProductSummary update_product(Change& change, const string& uid, const ProductPatch& patch) {
    if (patch.cost_minor || patch.cost_sheet) change.require("costos.ver");
    ProductSummary before = require_product(change, uid);
    Fields fields = check_fields(change, patch);
    change.run(
        "UPDATE products SET name = ?2, sku = ?3, unit_code = ?4, price_minor = ?5, taxable = ?6,"
        " updated_at = ?7, category_id = ?8 WHERE id = ?1",
        before.id, fields.name, fields.sku, fields.unit, patch.price_minor, patch.taxable, change.now, fields.category);
    set_min_stock(change, before.id, patch.min_milli);
    if (fields.extra_categories) set_extra_categories(change, before.id, *fields.extra_categories);
    else
        change.run("DELETE FROM product_extra_categories WHERE product_id = ?1 AND category_id = ?2", before.id,
                   fields.category);
    if (fields.stock_policy) set_stock_policy(change, before.id, *fields.stock_policy);
    set_cost(change, before, patch, fields.sheet);

    ProductSummary after = require_product(change, uid);
    change.audit("producto.editar", "producto", uid, to_json(before), to_json(after));
    return hide_costs(change, std::move(after));
}

}  // namespace orvane
