#include "areas/business/settled_months.hpp"

namespace orvane {

SettledMonths settled_months(View& view, const vector<string>& booked, const vector<string>& taxed,
                             const optional<string>& noted_at, const optional<string>& direction) {
    auto among = [&](const vector<string>& days, const string& settled, auto&&... args) {
        auto months = view.rows<string>(settled + " ORDER BY 1", args...);
        std::erase_if(months, [&](auto& month) {
            return std::ranges::none_of(days, [&](auto& day) { return day.starts_with(month); });
        });
        return months;
    };
    const string declared =
        "SELECT period FROM f29_periods WHERE status = 'declarado' AND ifnull(declared_at < ?1, false) = ?2";
    return {among(booked, "SELECT printf('%04d-%02d', year, month) FROM fiscal_periods WHERE status = 'cerrado'"),
            among(taxed, declared, noted_at, false), among(taxed, declared, noted_at, true),
            among(taxed,
                  "SELECT period FROM f29_periods WHERE status = 'declarado'"
                  " AND period IN (SELECT period FROM tax_import_batches WHERE direction = ?1)",
                  direction.value_or("compra"))};
}

}  // namespace orvane
