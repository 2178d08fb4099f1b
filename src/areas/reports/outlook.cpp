#include "areas/reports/outlook.hpp"

#include "areas/tax/duties.hpp"
#include "base/date.hpp"
#include "base/month.hpp"

namespace orvane {
namespace {

// Each for whoever may see it.
vector<CalendarItem> wages_and_taxes(View& view) {
    const string first = add_days(view.today, -most_days_overdue);
    vector<CalendarItem> items;
    for (auto& duty : duties_around(view, add_months(period_of(view.today), -1)))
        if (duty.pending_minor > 0 && duty.right && view.can(duty.right) && duty.date >= first)
            items.push_back({duty.date, CalendarKind::sueldos_e_impuestos, duty.label, duty.party, duty.pending_minor,
                             duty.link, duty.date < view.today});
    return items;
}

}  // namespace

MoneyOverview money_overview(View& view) { return cash_overview(view, wages_and_taxes(view)); }

vector<CalendarItem> money_calendar(View& view, int64_t days) {
    return calendar_ahead(view, days, wages_and_taxes(view));
}

}  // namespace orvane
