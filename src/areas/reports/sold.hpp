// What was sold between two days, both included: the sums that reports, insights, alerts and the dashboard share.
#pragma once

#include "store/company.hpp"

#include <unordered_map>

namespace orvane {

constexpr const char* for_ever = "9999-12-31";  // as the last day: also what is dated after today

vector<string> report_months(const string& from, const string& to);  // that the days touch, the oldest first
vector<string> last_twelve_months(const string& today);

struct SalesSum {
    string period;
    int64_t count, net_minor, tax_minor, total_minor, cost_minor;  // the net includes what is exempt
    RECORD(period, count, net_minor, tax_minor, total_minor, cost_minor)

    int64_t margin_minor() const { return net_minor - cost_minor; }
    void add(const SalesSum& other);
};

vector<SalesSum> daily_sales(const View& view, const string& from, const string& to);    // days with sales, in order
vector<SalesSum> monthly_sales(const View& view, const string& from, const string& to);  // every month, in order

struct SoldLine {
    int64_t sale_id, product_id;  // 0 for a line of free text,
    string_view description;      // which alone has this
    string_view date;
    int64_t qty_milli, net_minor, cost_minor;
};

// Sale by sale, the oldest first. Summing them here takes a fraction of the engine's sorting them into groups.
void each_sold_line(const View& view, const string& from, const string& to,
                    const function<void(const SoldLine&)>& visit);

// Goods were sold before they had a cost: their whole price counts as margin.
int64_t uncosted_sales(const View& view, const string& from, const string& to);
optional<string> uncosted_note(const View& view, const string& from, const string& to);

struct Sold {
    int64_t qty_milli = 0, net_minor = 0, cost_minor = 0, sales_count = 0;
    int64_t last_sale_id = 0;

    void add(const SoldLine& line);
};

using SoldByProduct = std::unordered_map<int64_t, Sold>;
SoldByProduct sold_by_product(const View& view, const string& from, const string& to);

optional<string> last_sale_of(const View& view, const string& product_uid);  // reads all the lines that it ever had

}  // namespace orvane
