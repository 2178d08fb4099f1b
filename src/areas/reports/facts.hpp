// What several alerts and the dashboard ask about the business: each is read once, when the first one asks.
#pragma once

#include "areas/money/overview.hpp"
#include "areas/reports/alerts.hpp"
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

    const MoneyOverview& money() { return money_ ? *money_ : money_.emplace(cash_overview(view)); }
    const vector<ProductToday>& products() { return products_ ? *products_ : products_.emplace(products_today(view)); }
    const SoldByProduct& sold_in_last(int64_t days) {  // today is one of them
        auto [sold, is_new] = sold_.try_emplace(days);
        if (is_new) sold->second = sold_by_product(view, day(1 - days), for_ever);
        return sold->second;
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
