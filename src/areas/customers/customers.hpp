#pragma once

#include "areas/customers/records.hpp"
#include "base/stretch.hpp"
#include "store/company.hpp"

namespace orvane {

CustomerSummary find_customer(const View& view, const string& uid);  // archived ones too

// Without a stretch, a search answers the 200 best at most.
vector<CustomerSummary> search_customers(View& view, const string& query, optional<int64_t> limit,
                                         const optional<Stretch>& stretch);
int64_t count_customers(View& view, const string& query);
CustomerCard customer_card(View& view, const string& uid);
CustomerSummary add_customer(Change& change, const NewCustomer& input);
CustomerSummary update_customer(Change& change, const string& uid, const NewCustomer& input);

}  // namespace orvane
