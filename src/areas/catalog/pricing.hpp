// The lines of quotes, sales, orders and purchases: checked, with their product and their amounts.
#pragma once

#include "areas/catalog/products.hpp"
#include "areas/stock/lines.hpp"

namespace orvane {

struct LineInput {
    optional<string> product_uid;  // none for a line of free text, which moves no stock
    string description;
    int64_t qty_milli, unit_price_minor, discount_ppm;
    bool taxable;
    RECORD(product_uid, description, qty_milli, unit_price_minor, discount_ppm, taxable)
};

struct PricedLine {
    LineInput line;
    optional<LineProduct> product;
    LineAmounts amounts;
};

inline optional<int64_t> id_of(const optional<LineProduct>& product) {
    return product ? optional(product->id) : nullopt;
}

struct PricedLines {
    vector<PricedLine> lines;
    DocTotals totals;
};

// `price` is what the document calls it in a refusal.
PricedLines price_lines(View& view, const vector<LineInput>& lines, string_view price = "el precio");

// Refuses more than 10^15, so that sums over many documents still fit.
void check_document_amount(int64_t amount_minor);

}  // namespace orvane
