// What the sales of some days come to: every margin over several sales is counted from these.
#pragma once

#include "base/money.hpp"
#include "store/company.hpp"

namespace orvane {

vector<string> report_months(const string& from, const string& to);  // that the days touch, the oldest first

// Nobody may have told what some of the goods cost. Their price is in the net and nothing of them in the cost, so that
// the margin is at most this one. A margin in percent counts only what has a known cost.
struct SalesSum {
    string period;
    int64_t count, net_minor, tax_minor, total_minor, cost_minor;  // the net includes what is exempt
    int64_t uncosted_count = 0, uncosted_minor = 0;                // the sales with such goods, and their net
    RECORD(period, count, net_minor, tax_minor, total_minor, cost_minor)

    int64_t margin_minor() const { return net_minor - cost_minor; }
    int64_t costed_minor() const { return net_minor - uncosted_minor; }
    void add(const SalesSum& other);
};

inline optional<int64_t> margin_ppm(int64_t costed_minor, int64_t cost_minor, Rounding rounding = Rounding::nearest) {
    if (costed_minor == 0) return nullopt;
    return capped(divide(Wide(costed_minor - cost_minor) * 1'000'000, costed_minor, rounding));
}

vector<SalesSum> daily_sales(const View& view, const string& from, const string& to);    // days with sales, in order
vector<SalesSum> monthly_sales(const View& view, const string& from, const string& to);  // every month, in order

struct UncostedLine {
    int64_t id, sale_id, customer_id;  // 0 without one
    string_view date;
    int64_t net_minor;
};

// The lines of goods whose cost nobody had told when they were sold, sale by sale.
void each_uncosted_line(const View& view, const string& from, const string& to,
                        const function<void(const UncostedLine&)>& visit);

}  // namespace orvane
