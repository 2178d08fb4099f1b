// Products or customers as the page lists them: narrowed to a situation, searched, ordered and counted.
#pragma once

#include "areas/reports/insights.hpp"
#include "base/text.hpp"
#include "store/search.hpp"

#include <algorithm>

namespace orvane {

template <class Row>
struct InsightList {
    map<string, bool (*)(const Row&)> situations;
    map<string, optional<int64_t> (*)(const Row&)> orders;  // the largest first, none last
    string (*searched)(const Row&);
};

// Of an answer with all its rows, leaves those that are asked for.
template <class Insights, class Row>
void narrow(Insights& insights, const InsightList<Row>& list, const optional<InsightFilter>& filter,
            const optional<Stretch>& stretch) {
    vector<Row>& rows = insights.rows;
    for (auto& [name, holds] : list.situations) insights.situations[name] = std::ranges::count_if(rows, holds);
    if (filter) {
        auto situation = list.situations.find(filter->situation.value_or(""));
        if (situation != list.situations.end()) std::erase_if(rows, std::not_fn(situation->second));
        if (given(filter->query)) {
            const Typed typed(*filter->query);
            std::erase_if(rows, [&](const Row& row) { return !typed.is_in(list.searched(row)); });
        }
        auto order = list.orders.find(filter->order.value_or(""));
        if (order != list.orders.end()) std::ranges::stable_sort(rows, std::greater(), order->second);
    }
    insights.count = int64_t(rows.size());
    keep_stretch(rows, stretch);
}

}  // namespace orvane
