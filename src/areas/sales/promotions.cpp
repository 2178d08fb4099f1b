#include "areas/sales/promotions.hpp"

#include "base/date.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

struct StoredPromotion {
    PromotionHead head;
    string rule_json;
    PromotionValidity validity;
    RECORD(head, rule_json, validity)
};

PromotionEntry complete(const View& view, const StoredPromotion& stored) {
    PromotionEntry entry{stored.head, stored_or_default<PromoRule>(stored.rule_json), stored.validity};
    string rule = to_json(entry.rule);
    entry.products = view.rows<PromoProduct>(
        "SELECT p.uid, ifnull(p.sku, ''), p.name, lower(p.unit_code), p.price_minor, iif(?2, p.avg_cost_e4, 0),"
        " item.value ->> 'qty_milli'"
        " FROM json_each(?1, '$.items') item JOIN products p ON p.uid = item.value ->> 'product_uid' ORDER BY item.key",
        rule, view.can("costos.ver"));
    entry.customers = view.rows<PromoCustomer>(
        "SELECT c.uid, c.name FROM json_each(?1, '$.customer_uids') chosen"
        " JOIN customers c ON c.uid = chosen.value ORDER BY chosen.key",
        rule);
    if (!entry.rule.category_uid) return entry;
    entry.category =
        view.row<string>("SELECT name FROM categories WHERE uid = ?1 AND archived_at IS NULL", entry.rule.category_uid);
    entry.category_product_uids = view.rows<string>(
        "SELECT p.uid FROM categories c JOIN products p ON p.id IN ("
        "  SELECT id FROM products WHERE category_id = c.id"
        "  UNION SELECT product_id FROM product_extra_categories WHERE category_id = c.id)"
        " WHERE c.uid = ?1 AND c.archived_at IS NULL AND p.archived_at IS NULL ORDER BY p.id",
        entry.rule.category_uid);
    return entry;
}

void check_percentage(optional<int64_t> pct_ppm, string_view label) {
    if (!pct_ppm || *pct_ppm < 1 || *pct_ppm > 999'999)
        refuse("{}: el porcentaje debe ser mayor que 0 y menor que 100", label);
}

void check_pack(const PromoRule& rule) {
    if (rule.items.empty() || (rule.items.size() == 1 && rule.items[0].qty_milli < 2000))
        refuse("un pack necesita al menos dos productos o dos unidades");
    if (std::ranges::any_of(rule.items, [](auto& item) { return item.qty_milli <= 0; }))
        refuse("cada producto del pack necesita una cantidad");
    if (rule.pack_price_minor.has_value() == rule.pct_ppm.has_value() || rule.pack_price_minor.value_or(1) <= 0)
        refuse("indica el precio del pack o el porcentaje de descuento (uno de los dos)");
    if (rule.pct_ppm) check_percentage(rule.pct_ppm, "el pack");
}

void check_tiers(const vector<Tier>& tiers) {
    if (tiers.empty() || tiers.size() > 10) refuse("agrega entre 1 y 10 tramos de cantidad");
    for (auto& tier : tiers) {
        if (tier.min_milli <= 0) refuse("cada tramo necesita una cantidad mínima");
        check_percentage(tier.pct_ppm, "el tramo");
    }
    if (std::ranges::adjacent_find(tiers, {}, &Tier::min_milli) != tiers.end())
        refuse("hay dos tramos con la misma cantidad");
}

// The rule as it is stored: what it names exists, and its kind can work with it.
PromoRule checked(const View& view, PromotionKind kind, PromoRule rule) {
    std::ranges::stable_sort(rule.tiers, {}, &Tier::min_milli);
    if (rule.category_uid && trim(*rule.category_uid).empty()) rule.category_uid = nullopt;

    bool chosen = !rule.items.empty() || rule.category_uid || rule.all_products;
    bool for_customers = kind == PromotionKind::cliente || kind == PromotionKind::preferencial;
    if (for_customers && !chosen) rule.all_products = true;
    if (!chosen && !for_customers && kind != PromotionKind::pack)
        refuse("elige los productos, una categoría o todos los productos");
    if (kind == PromotionKind::pack) check_pack(rule);
    if (kind == PromotionKind::cantidad) check_tiers(rule.tiers);
    if (kind == PromotionKind::lleva_paga && (rule.buy < 2 || rule.pay < 1 || rule.pay >= rule.buy))
        refuse("en «lleva X paga Y», Y debe ser menor que X (ej. lleva 3 paga 2)");
    if (for_customers) check_percentage(rule.pct_ppm, "el descuento");
    if (kind == PromotionKind::cliente && rule.customer_uids.empty()) refuse("elige al menos un cliente");

    string text = to_json(rule);
    if (view.value<bool>("SELECT EXISTS (SELECT 1 FROM json_each(?1, '$.items')"
                         " WHERE NOT EXISTS (SELECT 1 FROM products WHERE uid = value ->> 'product_uid'))",
                         text))
        not_found("un producto de la promoción");
    if (rule.category_uid &&
        !view.row<int64_t>("SELECT id FROM categories WHERE uid = ?1 AND archived_at IS NULL", rule.category_uid))
        not_found("la categoría");
    if (view.value<bool>("SELECT EXISTS (SELECT 1 FROM json_each(?1, '$.customer_uids')"
                         " WHERE NOT EXISTS (SELECT 1 FROM customers WHERE uid = value))",
                         text))
        not_found("un cliente de la promoción");
    return rule;
}

struct PromotionRef {
    int64_t id;
    string name;
    RECORD(id, name)
};

PromotionRef find_promotion(const View& view, const string& uid) {
    return found(view.row<PromotionRef>("SELECT id, name FROM promotions WHERE uid = ?1 AND archived_at IS NULL", uid),
                 "la promoción");
}

}  // namespace

vector<PromotionEntry> promotions(View& view) {
    vector<PromotionEntry> entries;
    for (auto& stored :
         view.rows<StoredPromotion>("SELECT uid, name, kind, rule_json, starts_on, ends_on, active,"
                                    " CASE WHEN NOT active THEN 'pausada' WHEN starts_on > ?1 THEN 'programada'"
                                    "  WHEN ends_on < ?1 THEN 'vencida' ELSE 'activa' END, notes, created_at"
                                    " FROM promotions WHERE archived_at IS NULL ORDER BY id DESC",
                                    view.today))
        entries.push_back(complete(view, stored));
    return entries;
}

vector<PromotionEntry> save_promotion(Change& change, const optional<string>& uid, const PromotionInput& input) {
    string name = require_text(input.name, 120, "el nombre de la promoción es obligatorio (hasta 120 caracteres)");
    auto kind = require_choice<PromotionKind>(input.kind, "tipo de promoción no válido");
    string rule = to_json(checked(change, kind, input.rule));
    auto starts_on = optional_date("la fecha de inicio", input.starts_on),
         ends_on = optional_date("la fecha de término", input.ends_on);
    if (starts_on && ends_on && *ends_on < *starts_on) refuse("la promoción termina antes de empezar");
    auto notes = optional_text(input.notes, 500, "las notas");

    if (given(uid)) {
        change.run(
            "UPDATE promotions SET name = ?2, kind = ?3, rule_json = ?4, starts_on = ?5, ends_on = ?6, active = ?7,"
            " notes = ?8, updated_at = ?9 WHERE id = ?1",
            find_promotion(change, *uid).id, name, kind, rule, starts_on, ends_on, input.active, notes, change.now);
        change.note("promocion.editar", "promocion", *uid, fmt::format("Promoción «{}» modificada", name));
    } else {
        string created = change.new_uid();
        change.run(
            "INSERT INTO promotions (uid, name, kind, rule_json, starts_on, ends_on, active, notes, created_at)"
            " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9)",
            created, name, kind, rule, starts_on, ends_on, input.active, notes, change.now);
        change.note("promocion.crear", "promocion", created, fmt::format("Promoción «{}» creada", name));
    }
    return promotions(change);
}

vector<PromotionEntry> set_promotion_active(Change& change, const string& uid, bool active) {
    auto [id, name] = find_promotion(change, uid);
    change.run("UPDATE promotions SET active = ?2, updated_at = ?3 WHERE id = ?1", id, active, change.now);
    change.note("promocion.estado", "promocion", uid,
                fmt::format("Promoción «{}» {}", name, active ? "activada" : "pausada"));
    return promotions(change);
}

vector<PromotionEntry> delete_promotion(Change& change, const string& uid) {
    auto [id, name] = find_promotion(change, uid);
    change.run("UPDATE promotions SET archived_at = ?2, active = 0 WHERE id = ?1", id, change.now);
    change.note("promocion.eliminar", "promocion", uid, fmt::format("Promoción «{}» eliminada", name));
    return promotions(change);
}

}  // namespace orvane
