#include "base/month.hpp"

#include "base/date.hpp"
#include "base/error.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

std::chrono::year_month month_of(string_view period) {
    auto first = parse_date(string(period) + "-01");
    if (!first) refuse("el período debe tener el formato AAAA-MM");
    return first->year() / first->month();
}

}  // namespace

string parse_period(string_view text) {
    string period = trim(text);
    int year = period_year_month(period).year;
    if (year < 2000 || year > 2200) refuse("el período debe tener el formato AAAA-MM");
    return period;
}

YearMonth period_year_month(string_view period) {
    auto month = month_of(period);
    return {int(month.year()), int(unsigned(month.month()))};
}

PeriodBounds period_bounds(string_view period) { return {day_of_month(period, 1), day_of_month(period, 31)}; }

string month_name(string_view period) {
    constexpr string_view names[] = {"enero", "febrero", "marzo",      "abril",   "mayo",      "junio",
                                     "julio", "agosto",  "septiembre", "octubre", "noviembre", "diciembre"};
    auto [year, month] = period_year_month(period);
    return fmt::format("{} {}", names[month - 1], year);
}

string add_months(string_view period, int months) {
    return period_of(date_text((month_of(period) + std::chrono::months(months)) / 1));
}

string day_of_month(string_view period, int64_t day) {
    auto month = month_of(period);
    int64_t last = unsigned((month / std::chrono::last).day());
    return date_text(month / int(std::clamp<int64_t>(day, 1, last)));
}

optional<string> day_of_next_month(optional<int64_t> day, string_view period) {
    if (day.value_or(0) < 1) return nullopt;
    return day_of_month(add_months(period, 1), *day);
}

}  // namespace orvane
