#pragma once

#include "store/company.hpp"

namespace orvane {

struct CurrencyRow {
    string code, name;
    int64_t decimals;
    string symbol;
    optional<int64_t> last_rate_e6;
    optional<string> last_rate_date;
    RECORD(code, name, decimals, symbol, last_rate_e6, last_rate_date)
};

struct ExchangeRateRow {
    string currency_code, rate_date;
    int64_t rate_e6;
    optional<string> note;
    string created_at;
    RECORD(currency_code, rate_date, rate_e6, note, created_at)
};

bool is_currency(const View& view, const string& code);

vector<CurrencyRow> currencies(View& view);
vector<ExchangeRateRow> rates(View& view, const string& currency);  // the newest
void set_rate(Change& change, const string& currency, const string& date, int64_t rate_e6, const optional<string>& note,
              const optional<bool>& confirmed);

// One of them is a slip: rates do not move that far while an import is on its way.
bool far_apart(int64_t one_e6, int64_t other_e6);

// A misplaced comma multiplies all that is bought at the rate, so the user is asked about one that lies far from the
// rate known for the nearest day. The import that is being changed does not count as known.
void require_likely_rate(const View& view, const string& currency, const string& date, int64_t rate_e6,
                         optional<int64_t> import_id = {});

}  // namespace orvane
