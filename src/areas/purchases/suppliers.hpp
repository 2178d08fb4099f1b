#pragma once

#include "areas/purchases/records.hpp"
#include "base/stretch.hpp"

namespace orvane {

SupplierSummary find_supplier(const View& view, const string& uid);  // archived ones too

vector<SupplierSummary> search_suppliers(View& view, const string& query, const optional<Stretch>& stretch);
int64_t count_suppliers(View& view, const string& query);
SupplierDetail supplier_detail(View& view, const string& uid);
SupplierSummary add_supplier(Change& change, const NewSupplier& input);
SupplierSummary update_supplier(Change& change, const string& uid, const NewSupplier& input);

}  // namespace orvane
