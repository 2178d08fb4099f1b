// The products as they stand today, for the stock report, the insights, the alerts and the dashboard.
#pragma once

#include "base/alphabet.hpp"
#include "store/company.hpp"

namespace orvane {

struct ProductToday {
    int64_t id;
    string uid;
    optional<string> sku;
    string name;
    optional<string> category;
    string unit;
    bool is_service, track_stock, archived;
    int64_t on_hand_milli, min_milli, avg_cost_e4;
    string created_on;
    RECORD(id, uid, sku, name, category, unit, is_service, track_stock, archived, on_hand_milli, min_milli, avg_cost_e4,
           created_on)

    bool stocked() const { return track_stock && !archived; }
    bool at_minimum() const { return stocked() && min_milli > 0 && on_hand_milli <= min_milli; }
    // It is idle if it has not been sold after that day either.
    bool on_the_shelf_since(const string& day) const { return track_stock && on_hand_milli > 0 && created_on <= day; }
    bool before(const ProductToday& other) const {  // in the alphabet
        const int order = compare_in_spanish(name, other.name);
        return order ? order < 0 : id < other.id;
    }
    string link() const { return "/inventario/producto/" + uid; }
};

// The archived ones too. Sorting thousands of names takes as long as reading them: who shows a few sorts those.
inline vector<ProductToday> products_today(const View& view, const string& order = "") {
    return view.rows<ProductToday>(
        "SELECT p.id, p.uid, p.sku, p.name, k.name, lower(p.unit_code), p.kind = 'servicio', p.track_stock,"
        " p.archived_at IS NOT NULL,"
        " ifnull((SELECT sum(on_hand_milli) FROM stock_balances WHERE product_id = p.id), 0),"
        " ifnull(p.min_stock_milli, 0), p.avg_cost_e4, substr(p.created_at, 1, 10)"
        " FROM products p LEFT JOIN categories k ON k.id = p.category_id" +
        order);
}

inline vector<ProductToday> products_by_name(const View& view) {
    return products_today(view, " ORDER BY p.name COLLATE spanish, p.id");
}

}  // namespace orvane
