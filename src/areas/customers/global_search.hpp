#pragma once

#include "areas/customers/records.hpp"
#include "store/company.hpp"

namespace orvane {

// One text in everything that the user may see: people and products by their words, documents by number, files by name.
vector<SearchHit> global_search(View& view, const string& query);

}  // namespace orvane
