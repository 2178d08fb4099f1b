// A rule answers one alert, or none when it has nothing to report.
#pragma once

#include "areas/reports/facts.hpp"
#include "areas/reports/wording.hpp"
#include "base/money.hpp"

#include <algorithm>

namespace orvane {

AlertRule negative_cash, overdue_collections, overdue_payments, coming_payments;  // money_alerts.cpp
AlertRule undeclared_taxes, changed_taxes, over_budget;
AlertRule out_of_stock, under_minimum, low_margins, without_price, idle_stock;  // product_alerts.cpp
AlertRule price_rises, customers_at_risk, imports_on_the_way;                   // trade_alerts.cpp
AlertRule forgotten_drafts, sales_to_document;

// An alert's lines: the first of its things.
template <class Thing, class Line>
vector<AlertLine> examples(const vector<Thing>& things, const Line& line_of) {
    vector<AlertLine> lines;
    for (auto& thing : span(things).first(std::min<size_t>(things.size(), 5))) lines.push_back(line_of(thing));
    return lines;
}

}  // namespace orvane
