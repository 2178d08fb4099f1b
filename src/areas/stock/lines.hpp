// The arithmetic of priced lines, the same for quotes, sales, purchases and orders. The page has the same function.
#pragma once

#include "base/record.hpp"

namespace orvane {

struct DocTotals {
    int64_t net_minor, exempt_minor, discount_minor, tax_minor, total_minor;
    RECORD(net_minor, exempt_minor, discount_minor, tax_minor, total_minor)
};

struct LineFigures {
    int64_t qty_milli, unit_minor, discount_ppm;
    bool taxable;
    RECORD(qty_milli, unit_minor, discount_ppm, taxable)
};

struct LineAmounts {
    int64_t net_minor, discount_minor;
    RECORD(net_minor, discount_minor)
};

struct LineTotals {
    vector<LineAmounts> lines;
    DocTotals totals;
    RECORD(lines, totals)
};

// VAT is counted once, on the whole taxable net. Without a rate every line is exempt.
LineTotals line_totals(const vector<LineFigures>& lines, optional<int64_t> vat_ppm);

int64_t line_cost_minor(int64_t qty_milli, int64_t unit_cost_e4);

}  // namespace orvane
