// What to buy, how much, and the arithmetic behind it in one sentence.
#pragma once

#include "areas/inventory/records.hpp"

namespace orvane {

constexpr int64_t least_days_with_stock = 14;  // fewer say nothing about how fast a product sells
constexpr int64_t usual_lead_days = 7;

// Units sold a day, kept as the fraction that it is: 20 u in 30 days are never 0,667.
struct SalesSpeed {
    int64_t sold_milli, days_with_stock;

    bool known() const { return days_with_stock >= least_days_with_stock; }
    bool sells() const { return known() && sold_milli > 0; }
    int64_t milli_per_day() const;
    int64_t days_for(int64_t qty_milli) const;  // how long that lasts, in whole days
};

// `position_milli` is what there will be once everything promised has left and everything ordered is here.
StockAdvice buying_advice(int64_t position_milli, const SalesSpeed& speed, const ReorderView& settings);

}  // namespace orvane
