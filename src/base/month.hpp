// A month, or period, travels and is stored as text: 2026-03. All but parse_period take one that is valid.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

struct YearMonth {
    int year, month;
};

struct PeriodBounds {
    string first, last;  // dates
};

string parse_period(string_view text);  // trimmed; the years 2000 to 2200
inline string period_of(string_view date) { return string(date.substr(0, 7)); }
YearMonth period_year_month(string_view period);
PeriodBounds period_bounds(string_view period);
string month_name(string_view period);  // noviembre 2024
string add_months(string_view period, int months);
string day_of_month(string_view period, int64_t day);  // a day that the month lacks is its last
optional<string> day_of_next_month(optional<int64_t> day, string_view period);  // 0 is none

}  // namespace orvane
