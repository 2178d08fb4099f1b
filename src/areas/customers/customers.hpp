#pragma once

#include "areas/customers/records.hpp"
#include "store/company.hpp"

namespace orvane {

CustomerSummary find_customer(const View& view, const string& uid);  // archived ones too

vector<CustomerSummary> search_customers(View& view, const string& query, const optional<int64_t>& limit);
CustomerCard customer_card(View& view, const string& uid);
CustomerSummary add_customer(Change& change, const NewCustomer& input);
CustomerSummary update_customer(Change& change, const string& uid, const NewCustomer& input);

}  // namespace orvane
