// Products and services, as every area that prices, counts or lists them reads them.
#pragma once

#include "areas/catalog/records.hpp"
#include "base/stretch.hpp"
#include "store/company.hpp"

namespace orvane {

ProductSummary require_product(const View& view, const string& uid);  // archived ones too

// What is kept in stock, by name and without the archived ones: all of it, or what the typed words leave.
vector<ProductSummary> goods(const View& view, const string& query, const optional<Stretch>& stretch);
int64_t count_goods(View& view, const optional<string>& query);

// The product that a document's line names, counted from 1 so that the user finds it.
struct LineProduct {
    int64_t id;
    string name;
    int64_t price_minor;
    bool track_stock;
    RECORD(id, name, price_minor, track_stock)
};
LineProduct line_product(const View& view, const string& uid, size_t line_number);

void set_min_stock(Change& change, int64_t product_id, int64_t min_milli);

// What an answer shows to someone who may not see costs: no cost and no sheet.
ProductSummary hide_costs(const View& view, ProductSummary product);
vector<ProductSummary> hide_costs(const View& view, vector<ProductSummary> products);

// The commands. Without a stretch, a search answers the 300 best at most, and everything when nothing is typed.
vector<ProductSummary> search_products(View& view, const string& query, optional<int64_t> limit,
                                       const optional<ProductFilter>& filter, const optional<Stretch>& stretch);
int64_t count_products(View& view, const string& query, const optional<ProductFilter>& filter);
ProductSummary product(View& view, const string& uid);
ProductSummary add_product(Change& change, const NewProduct& input);
ProductSummary update_product(Change& change, const string& uid, const ProductPatch& patch);

}  // namespace orvane
