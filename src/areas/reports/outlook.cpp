#include "areas/reports/outlook.hpp"

#include "areas/tax/duties.hpp"

namespace orvane {

MoneyOverview money_overview(View& view) { return cash_overview(view, wages_and_taxes(view)); }

vector<CalendarItem> money_calendar(View& view, int64_t days) {
    return calendar_ahead(view, days, wages_and_taxes(view));
}

}  // namespace orvane
