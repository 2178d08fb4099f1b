#pragma once

#include "base/record.hpp"

namespace orvane {

ENUM(ProductKind, producto, servicio)

ENUM(StockPolicy, general, bloquear, vender, reservar)  // what a sale does when there is not enough

// How a unit cost came about: a batch bought in some currency, and the pesos that were added to it.
struct CostSheet {
    int64_t purchase_minor = 0;
    string currency;  // empty is CLP
    uint32_t currency_digits = 0;
    int64_t fx_rate_e6 = 0;
    int64_t freight_minor = 0, shipping_minor = 0, labor_minor = 0, other_minor = 0;
    int64_t units_milli = 0;
    bool pesos_include_tax = false;
    RECORD((may_miss, purchase_minor), (may_miss, currency), (may_miss, currency_digits), (may_miss, fx_rate_e6),
           (may_miss, freight_minor), (may_miss, shipping_minor), (may_miss, labor_minor), (may_miss, other_minor),
           (may_miss, units_milli), (may_miss, pesos_include_tax))
};

struct ProductSummary {
    int64_t id;
    bool track_stock;
    string uid, sku, name, unit;
    ProductKind kind;
    int64_t price_minor, cost_e4, on_hand_milli;
    int64_t sellable_milli;  // in the main warehouse, where sales leave from, and not set aside
    int64_t min_milli;
    bool taxable;
    optional<string> category_uid, category;  // the main one, by which reports group
    optional<CostSheet> cost_sheet;
    bool has_movements;
    StockPolicy stock_policy;
    vector<string> extra_category_uids, extra_categories;
    RECORD((row_only, id), (row_only, track_stock), uid, sku, name, unit, kind, price_minor, cost_e4, on_hand_milli,
           sellable_milli, min_milli, taxable, category_uid, category, cost_sheet, has_movements, stock_policy,
           extra_category_uids, extra_categories)
};

struct ProductFilter {
    optional<string> view;      // "bajo": with no more than the least stock; "servicios"
    optional<string> category;  // main or further one; "sin": without a main one
    RECORD(view, category)
};

struct NewProduct {
    optional<string> sku;
    string name;
    optional<string> unit;
    string kind;
    int64_t price_minor;
    optional<int64_t> cost_minor;
    optional<bool> taxable;
    optional<int64_t> initial_stock_milli;
    optional<string> category_uid;
    optional<vector<string>> extra_category_uids;
    optional<CostSheet> cost_sheet;
    optional<string> stock_policy;
    RECORD(sku, name, unit, kind, price_minor, cost_minor, taxable, initial_stock_milli, category_uid,
           extra_category_uids, cost_sheet, stock_policy)
};

// What is null stays as it is.
struct ProductPatch {
    string name, sku, unit;
    int64_t price_minor;
    bool taxable;
    int64_t min_milli;
    optional<string> category_uid;  // null takes the main category off
    optional<vector<string>> extra_category_uids;
    optional<int64_t> cost_minor;
    optional<CostSheet> cost_sheet;
    optional<string> stock_policy;
    RECORD(name, sku, unit, price_minor, taxable, min_milli, category_uid, extra_category_uids, cost_minor, cost_sheet,
           stock_policy)
};

struct CategoryRow {
    string uid, name;
    int64_t product_count;
    RECORD(uid, name, product_count)
};

struct ReferenceKindRow {
    string code, label;
    optional<int64_t> custom_id;  // none for the kinds that every business has
    RECORD(code, label, custom_id)
};

}  // namespace orvane
