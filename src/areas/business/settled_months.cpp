#include "areas/business/settled_months.hpp"

namespace orvane {

SettledMonths settled_months(View& view, const vector<string>& booked, const vector<string>& taxed) {
    auto among = [&](const vector<string>& days, const string& settled) {
        auto months = view.rows<string>(settled + " ORDER BY 1");
        std::erase_if(months, [&](auto& month) {
            return std::ranges::none_of(days, [&](auto& day) { return day.starts_with(month); });
        });
        return months;
    };
    return {among(booked, "SELECT printf('%04d-%02d', year, month) FROM fiscal_periods WHERE status = 'cerrado'"),
            among(taxed, "SELECT period FROM f29_periods WHERE status = 'declarado'")};
}

}  // namespace orvane
