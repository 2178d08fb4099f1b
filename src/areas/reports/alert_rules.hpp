// A rule answers one alert, or none when it has nothing to report.
#pragma once

#include "areas/reports/facts.hpp"
#include "areas/reports/wording.hpp"
#include "base/money.hpp"

#include <algorithm>

namespace orvane {

AlertRule negative_cash, overdue_collections, overdue_payments, coming_payments, over_budget;  // money_alerts.cpp
AlertRule out_of_stock, under_minimum, low_margins, idle_stock;                                // product_alerts.cpp
AlertRule price_rises, customers_at_risk, imports_on_the_way, sales_to_document;               // trade_alerts.cpp

// An alert's lines: the first of its things.
template <class Thing, class Line>
vector<AlertLine> examples(const vector<Thing>& things, const Line& line_of) {
    vector<AlertLine> lines;
    for (auto& thing : span(things).first(std::min<size_t>(things.size(), 5))) lines.push_back(line_of(thing));
    return lines;
}

}  // namespace orvane
