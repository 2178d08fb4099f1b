// The cash ahead, with the wages, contributions and taxes that money's own documents know nothing of.
#pragma once

#include "areas/money/overview.hpp"

namespace orvane {

MoneyOverview money_overview(View& view);
vector<CalendarItem> money_calendar(View& view, int64_t days);

}  // namespace orvane
