#pragma once

#include "areas/catalog/records.hpp"
#include "store/company.hpp"

namespace orvane {

// None for none; refuses an unknown one.
optional<int64_t> find_category_opt(const View& view, const optional<string>& uid);

// The commands. Each answers the whole list.
vector<CategoryRow> product_categories(View& view);
vector<CategoryRow> save_category(Change& change, const optional<string>& uid, const string& name);
vector<CategoryRow> delete_category(Change& change, const string& uid);
vector<CategoryRow> assign_category(Change& change, const vector<string>& product_uids,
                                    const optional<string>& category_uid);
vector<CategoryRow> remove_product_category(Change& change, const string& product_uid, const string& category_uid);

}  // namespace orvane
