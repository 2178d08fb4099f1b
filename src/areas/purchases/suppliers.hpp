#pragma once

#include "areas/purchases/records.hpp"

namespace orvane {

SupplierSummary find_supplier(const View& view, const string& uid);  // archived ones too

vector<SupplierSummary> search_suppliers(View& view, const string& query);
SupplierDetail supplier_detail(View& view, const string& uid);
SupplierSummary add_supplier(Change& change, const NewSupplier& input);
SupplierSummary update_supplier(Change& change, const string& uid, const NewSupplier& input);

}  // namespace orvane
