// A product has at most one main category, by which reports group it, and any number of extra ones: never the main one
// among them.
#include "areas/catalog/categories.hpp"

#include "areas/catalog/products.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

struct Named {
    string name;
    RECORD(name)
};

string read_name(const View& view, int64_t category) {
    return to_json(view.value<Named>("SELECT name FROM categories WHERE id = ?1", category));
}

int64_t require_category(const View& view, const string& uid) {
    return found(find_category_opt(view, uid), "la categoría");
}

// The main one is none of the extra ones, on this product or on all.
void drop_repeated(Change& change, optional<int64_t> product) {
    change.run(
        "DELETE FROM product_extra_categories WHERE (?1 IS NULL OR product_id = ?1)"
        " AND category_id = (SELECT p.category_id FROM products p WHERE p.id = product_id)",
        product);
}

// Off one product, or off all of them. Where it was the main one, the first extra one by name takes its place.
void take_off(Change& change, int64_t category, optional<int64_t> product) {
    change.run("DELETE FROM product_extra_categories WHERE category_id = ?1 AND (?2 IS NULL OR product_id = ?2)",
               category, product);
    change.run(
        "UPDATE products SET updated_at = ?3, category_id ="
        " (SELECT x.category_id FROM product_extra_categories x JOIN categories k ON k.id = x.category_id"
        "  WHERE x.product_id = products.id AND k.archived_at IS NULL ORDER BY k.name COLLATE spanish LIMIT 1)"
        " WHERE category_id = ?1 AND (?2 IS NULL OR id = ?2)",
        category, product, change.now);
    drop_repeated(change, product);
}

}  // namespace

optional<int64_t> find_category_opt(const View& view, const optional<string>& uid) {
    auto wanted = trimmed(uid);
    if (!wanted) return nullopt;
    return found(view.row<int64_t>("SELECT id FROM categories WHERE uid = ?1 AND archived_at IS NULL", wanted),
                 "la categoría");
}

vector<CategoryRow> product_categories(View& view) {
    return view.rows<CategoryRow>(
        "SELECT c.uid, c.name, (SELECT count(*) FROM products p WHERE p.category_id = c.id AND p.archived_at IS NULL)"
        " + (SELECT count(*) FROM product_extra_categories x JOIN products p ON p.id = x.product_id"
        "    WHERE x.category_id = c.id AND p.archived_at IS NULL AND p.category_id IS NOT c.id)"
        " FROM categories c WHERE c.archived_at IS NULL ORDER BY c.name COLLATE spanish");
}

vector<CategoryRow> save_category(Change& change, const optional<string>& uid, const string& name) {
    Named given{require_text(name, 80, "el nombre de la categoría es obligatorio (hasta 80 caracteres)")};
    if (auto category = find_category_opt(change, uid)) {
        string before = read_name(change, *category);
        change.run("UPDATE categories SET name = ?2 WHERE id = ?1", *category, given.name);
        change.audit("categoria.renombrar", "categoria", trim(*uid), before, to_json(given));
    } else {
        string created = change.new_uid();
        change.run("INSERT INTO categories (uid, name, created_at) VALUES (?1, ?2, ?3)", created, given.name,
                   change.now);
        change.audit("categoria.crear", "categoria", created, {}, to_json(given));
    }
    return product_categories(change);
}

vector<CategoryRow> delete_category(Change& change, const string& uid) {
    int64_t category = require_category(change, uid);
    string before = read_name(change, category);
    take_off(change, category, nullopt);
    change.run("UPDATE categories SET archived_at = ?2 WHERE id = ?1", category, change.now);
    change.audit("categoria.eliminar", "categoria", trim(uid), before);
    return product_categories(change);
}

vector<CategoryRow> assign_category(Change& change, const vector<string>& product_uids,
                                    const optional<string>& category_uid) {
    if (product_uids.empty() || product_uids.size() > 10'000) refuse("elige hasta 10.000 productos a la vez");
    auto category = find_category_opt(change, category_uid);
    string given = to_json(product_uids);
    if (change.value<bool>("SELECT EXISTS (SELECT 1 FROM json_each(?1) WHERE value NOT IN (SELECT uid FROM products))",
                           given))
        not_found("el producto");
    if (category) {  // the main one of whoever has none, an extra one of the others
        change.run(
            "UPDATE products SET category_id = ?2, updated_at = ?3"
            " WHERE uid IN (SELECT value FROM json_each(?1)) AND category_id IS NULL",
            given, *category, change.now);
        change.run(
            "INSERT OR IGNORE INTO product_extra_categories (product_id, category_id)"
            " SELECT id, ?2 FROM products WHERE uid IN (SELECT value FROM json_each(?1)) AND category_id <> ?2",
            given, *category);
        drop_repeated(change, nullopt);  // whoever had it as an extra one only
    } else {
        change.run(
            "UPDATE products SET category_id = NULL, updated_at = ?2"
            " WHERE uid IN (SELECT value FROM json_each(?1)) AND category_id IS NOT NULL",
            given, change.now);
    }
    change.audit("categoria.asignar", "categoria", category ? optional(trim(*category_uid)) : nullopt, {}, given);
    return product_categories(change);
}

vector<CategoryRow> remove_product_category(Change& change, const string& product_uid, const string& category_uid) {
    int64_t product = require_product(change, product_uid).id, category = require_category(change, category_uid);
    take_off(change, category, product);
    change.audit("categoria.quitar", "categoria", trim(category_uid), {}, to_json(vector{product_uid}));
    return product_categories(change);
}

}  // namespace orvane
