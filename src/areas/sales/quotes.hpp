// Quotes: they move neither stock nor money, and become a sale once.
#pragma once

#include "areas/sales/records.hpp"
#include "base/stretch.hpp"

namespace orvane {

vector<QuoteListRow> list_quotes(View& view, const optional<string>& query, const optional<Stretch>& stretch);
int64_t count_quotes(View& view, const string& query);
QuoteDetail quote_detail(View& view, const string& uid);
QuoteDetail save_quote(Change& change, const QuoteInput& input, const optional<string>& uid);
QuoteDetail set_quote_status(Change& change, const string& uid, const string& status);
SaleDetail convert_quote(Change& change, const string& uid);

}  // namespace orvane
