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
    optional<int64_t> gross_minor;  // the price with VAT, if it was given so; a taxed line then counts from it
    RECORD(qty_milli, unit_minor, discount_ppm, taxable, gross_minor)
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

// VAT is counted once: added to the net of the lines priced without it, and taken out of what the others come to, so
// that the customer pays those prices to the peso. Without a rate every line is exempt.
LineTotals line_totals(const vector<LineFigures>& lines, optional<int64_t> vat_ppm);

int64_t line_cost_minor(int64_t qty_milli, int64_t unit_cost_e4);

}  // namespace orvane
