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
void set_rate(Change& change, const string& currency, const string& date, int64_t rate_e6,
              const optional<string>& note);

}  // namespace orvane
