#pragma once

#include "areas/catalog/records.hpp"

namespace orvane {

struct CostSheetTotals {
    vector<string> notes;
    int64_t purchase_clp, freight_clp, shipping_clp, labor_clp, other_clp, total_clp, units_milli, unit_cost_e4,
        unit_cost_clp;
    RECORD(notes, purchase_clp, freight_clp, shipping_clp, labor_clp, other_clp, total_clp, units_milli, unit_cost_e4,
           unit_cost_clp)
};

// The page has the same function. Refuses what goes beyond most_money.
CostSheetTotals cost_sheet_totals(const CostSheet& sheet, optional<int64_t> vat_ppm);

}  // namespace orvane
