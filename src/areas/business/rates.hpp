#pragma once

#include "store/company.hpp"

namespace orvane {

struct ExchangeRateRow {
    string currency_code, rate_date;
    int64_t rate_e6;
    optional<string> note;
    string created_at;
    RECORD(currency_code, rate_date, rate_e6, note, created_at)
};

void set_rate(Change& change, const string& currency, const string& date, int64_t rate_e6, const optional<string>& note);

}  // namespace orvane
