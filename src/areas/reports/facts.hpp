// What several alerts and the dashboard ask about the business: each is read once, when the first one asks.
#pragma once

#include "areas/reports/alerts.hpp"
#include "areas/reports/outlook.hpp"
#include "areas/reports/products.hpp"
#include "areas/reports/sold.hpp"
#include "base/date.hpp"

namespace orvane {

class Facts {
public:
    explicit Facts(View& view) : view(view), settings(load_alert_settings(view)) {}

    View& view;
    const AlertSettings settings;

    string day(int64_t from_today) const { return add_days(view.today, int(from_today)); }

    const MoneyOverview& money() { return money_ ? *money_ : money_.emplace(money_overview(view)); }
    const vector<ProductToday>& products() { return products_ ? *products_ : products_.emplace(products_today(view)); }
    // Of 30 days, 90, or those without a sale that make a product idle; today is one of them. The longest period is
    // read and gives the others too.
    const SoldByProduct& sold_in_last(int64_t days) {
        if (sold_.empty()) {
            for (int64_t period : {int64_t(30), int64_t(90), settings.idle_days}) sold_[period];
            vector<std::pair<string, SoldByProduct*>> periods;
            for (auto& [period, sold] : sold_) periods.emplace_back(day(1 - period), &sold);
            each_counted_line(view, periods.back().first, view.today, [&](const CountedLine& line) {
                for (auto& [from, sold] : periods)
                    if (line.date >= from) (*sold)[line.product_id].add(line);
            });
        }
        return sold_.at(days);
    }
    int64_t pending_documentation() const {
        return view.value<int64_t>(
            "SELECT count(*) FROM sales"
            " WHERE documentation_state = 'pendiente' AND commercial_state <> 'anulada'");
    }

private:
    optional<MoneyOverview> money_;
    optional<vector<ProductToday>> products_;
    map<int64_t, SoldByProduct> sold_;
};

}  // namespace orvane
