// What was sold between two days, both included: the sums that reports, insights, alerts and the dashboard share.
#pragma once

#include "areas/sales/sums.hpp"

#include <unordered_map>

namespace orvane {

vector<string> last_twelve_months(const string& today);

struct CountedLine {
    int64_t sale_id, product_id;  // 0 for a line of free text,
    string_view description;      // which alone has this
    string_view date;
    int64_t qty_milli, net_minor, cost_minor;
    bool uncosted;  // nobody had told its cost
};

// Sale by sale, the oldest first. Summing them here takes a fraction of the engine's sorting them into groups.
void each_counted_line(const View& view, const string& from, const string& to,
                       const function<void(const CountedLine&)>& visit);

struct Sold {
    int64_t qty_milli = 0, net_minor = 0, cost_minor = 0, sales_count = 0;
    int64_t costed_minor = 0;  // the part of the net whose cost is known
    int64_t last_sale_id = 0;

    void add(const CountedLine& line);
};

Sold sold_uncosted(const View& view, const string& from, const string& to);  // before anybody had told its cost
// What the period's figures lack for want of a cost, in the same words in every report.
optional<string> uncosted_note(const View& view, const string& from, const string& to);

// What counts found missing, at its cost. The income statement has it, the profit of the month does not.
int64_t stock_losses(const View& view, const string& from, const string& to);

// A result in percent of the sales. What has no known cost counts as if it had cost as much as the rest.
optional<int64_t> result_ppm(int64_t result, int64_t sales, int64_t costed, int64_t cost);

using SoldByProduct = std::unordered_map<int64_t, Sold>;
SoldByProduct sold_by_product(const View& view, const string& from, const string& to);

optional<string> last_sale_of(const View& view, int64_t product_id);  // reads all the lines that it ever had

}  // namespace orvane
