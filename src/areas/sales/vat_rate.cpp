#include "areas/sales/vat_rate.hpp"

#include "areas/sales/sales.hpp"

#include <algorithm>

namespace orvane {
namespace {

struct Document {
    const char *table, *entity, *open, *told;
};
constexpr Document quotes{"quote", "cotizacion", "status NOT IN ('convertida', 'anulada')", "status <> 'borrador'"};
constexpr Document sales{"sale", "venta", "id IN (SELECT id FROM draft_sales)", "false"};

struct OpenDocument {
    int64_t id;
    string uid;
    bool without_vat;  // it was written while there was no rate
    bool told;         // its customer knows what it comes to
    RECORD(id, uid, without_vat, told)
};

// Whose lines bear VAT.
vector<OpenDocument> open_documents(const View& view, const Document& document) {
    return view.rows<OpenDocument>(
        fmt::format("SELECT id, uid, net_minor = 0, {2} FROM {0}s d WHERE {1}"
                    " AND EXISTS (SELECT 1 FROM {0}_items WHERE {0}_id = d.id AND taxable = 1 AND net_minor > 0)",
                    document.table, document.open, document.told));
}

void price_anew(Change& change, const Document& document, const OpenDocument& open, bool noted_with_vat) {
    auto lines = lines_as_typed(change, document.table, open.id);
    if (noted_with_vat)
        for (auto& line : lines) line.gross_price_minor = line.unit_price_minor;
    PricedLines priced = price_lines(change, lines);
    auto& totals = priced.totals;
    change.run(fmt::format("UPDATE {}s SET net_minor = ?2, exempt_minor = ?3, discount_minor = ?4, tax_minor = ?5,"
                           " total_minor = ?6, updated_at = ?7 WHERE id = ?1",
                           document.table),
               open.id, totals.net_minor, totals.exempt_minor, totals.discount_minor, totals.tax_minor,
               totals.total_minor, change.now);
    for (int64_t line_no = 0; auto& [line, product, amounts] : priced.lines)
        change.run(fmt::format("UPDATE {0}_items SET unit_price_minor = ?3, gross_price_minor = ?4, net_minor = ?5,"
                               " discount_minor = ?6 WHERE {0}_id = ?1 AND line_no = ?2",
                               document.table),
                   open.id, ++line_no, line.unit_price_minor, line.gross_price_minor, amounts.net_minor,
                   amounts.discount_minor);
    change.note(fmt::format("{}.editar", document.entity), document.entity, open.uid,
                "Calculada con la nueva tasa de IVA");
}

struct Pack {
    int64_t id, gross_minor;
    RECORD(id, gross_minor)
};

// Of a pack that was noted with VAT, every part bears it.
void price_packs(Change& change, int64_t vat_ppm, bool noted_with_vat) {
    if (noted_with_vat)
        change.run(
            "UPDATE promotions"
            " SET rule_json = json_set(rule_json, '$.pack_gross_minor', rule_json ->> '$.pack_price_minor')"
            " WHERE rule_json ->> '$.pack_price_minor' > 0 AND rule_json ->> '$.pack_gross_minor' IS NULL"
            " AND NOT EXISTS (SELECT 1 FROM json_each(rule_json, '$.items') i"
            "  JOIN products p ON p.uid = i.value ->> 'product_uid' WHERE p.taxable = 0)");
    for (auto& [id, gross_minor] : change.rows<Pack>("SELECT id, rule_json ->> '$.pack_gross_minor' FROM promotions"
                                                     " WHERE rule_json ->> '$.pack_gross_minor' IS NOT NULL"))
        change.run("UPDATE promotions SET rule_json = json_set(rule_json, '$.pack_price_minor', ?2) WHERE id = ?1", id,
                   without_vat(gross_minor, vat_ppm));
}

}  // namespace

PricesWithoutVat prices_without_vat(View& view) {
    auto count = [&](const Document& document) {
        return std::ranges::count(open_documents(view, document), true, &OpenDocument::without_vat);
    };
    return {count_products(view, "", ProductFilter{.view = "sin_iva"}), count(quotes), count(sales)};
}

BusinessProfile update_business(Program& program, const BusinessPatch& patch) {
    return program.change([&](Change& change) {
        const auto before_ppm = vat_rate_ppm(change);
        BusinessProfile profile = update_profile(program, change, patch);
        const auto vat_ppm = vat_rate_ppm(change);
        if (!vat_ppm || vat_ppm == before_ppm) return profile;

        const bool noted_with_vat = !before_ppm && patch.prices_with_vat.value_or(false);
        follow_vat_rate(change, *vat_ppm, noted_with_vat);
        price_packs(change, *vat_ppm, noted_with_vat);
        for (auto& document : {sales, quotes})
            for (auto& open : open_documents(change, document)) {
                const bool total_stays = noted_with_vat && open.without_vat;
                // What a customer was told changes only when the user says so, on the quote itself.
                if (total_stays || !open.told) price_anew(change, document, open, total_stays);
            }
        return profile;
    });
}

}  // namespace orvane
