// What imported goods cost once they stand in the warehouse. The page has the same calculation.
#pragma once

#include "areas/imports/terms.hpp"
#include "base/money.hpp"

namespace orvane {

struct ImportGoods {
    int64_t qty_milli, unit_price_minor;
    optional<int64_t> weight_g, volume_cm3;  // of one unit
    optional<int64_t> duty_ppm;
    RECORD(qty_milli, unit_price_minor, weight_g, volume_cm3, duty_ppm)
};

struct ImportCharge {
    ImportCostKind kind;
    int64_t amount_clp;
    optional<AllocationBasis> basis;
    bool recoverable;  // a tax credit: paid, but no cost
    RECORD(kind, amount_clp, basis, recoverable)
};

struct LandedCostInput {
    vector<ImportGoods> items;
    vector<ImportCharge> costs;
    int currency_decimals;
    int64_t rate_e6;  // 0 while none is known
    AllocationBasis basis;
    optional<int64_t> vat_ppm;
    bool vat_recoverable;
    optional<int64_t> notional_insurance_ppm;
    // The freight of the transport document, which customs takes instead of the invoice's.
    optional<int64_t> customs_freight_clp;
    RECORD(items, costs, currency_decimals, rate_e6, basis, vat_ppm, vat_recoverable, notional_insurance_ppm,
           customs_freight_clp)
};

struct LandedCostLine {
    int64_t fob_clp, freight_clp, insurance_clp, notional_insurance_clp, customs_value_clp, duty_clp, vat_clp,
        vat_in_cost_clp, local_clp, landed_clp, unit_cost_e4;
    RECORD(fob_clp, freight_clp, insurance_clp, notional_insurance_clp, customs_value_clp, duty_clp, vat_clp,
           vat_in_cost_clp, local_clp, landed_clp, unit_cost_e4)
};

struct LandedCostSheet {
    int64_t fob_minor, fob_clp, freight_clp, insurance_clp, notional_insurance_clp, customs_fob_clp,
        customs_freight_clp, customs_value_clp, duty_clp;
    bool duty_entered;  // the declaration's amount stands in place of the rates
    int64_t vat_clp;
    bool vat_entered;
    int64_t vat_in_cost_clp, recoverable_clp, local_clp, landed_clp;
    vector<LandedCostLine> items;
    vector<string> notes;
    RECORD(fob_minor, fob_clp, freight_clp, insurance_clp, notional_insurance_clp, customs_fob_clp, customs_freight_clp,
           customs_value_clp, duty_clp, duty_entered, vat_clp, vat_entered, vat_in_cost_clp, recoverable_clp, local_clp,
           landed_clp, items, notes)
};

// What is missing becomes a zero and a note.
LandedCostSheet landed_cost_sheet(const LandedCostInput& input);

// Shares that add up to the amount exactly: the pesos left over go to the largest remainders, the earlier line first.
// A weight below zero counts as none, and without any weight the shares are equal.
vector<int64_t> allocate_amount(int64_t amount, vector<Wide> weights);

}  // namespace orvane
