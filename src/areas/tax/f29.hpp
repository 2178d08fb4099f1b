// The monthly return of VAT and PPM, box by box. It knows no database; the page has the same calculation in f29.ts.
#pragma once

#include "areas/tax/codes.hpp"

namespace orvane {

ENUM(TaxDirection, venta, compra)

ENUM(PurchaseKind, giro, supermercado, activo_fijo, uso_comun, sin_derecho, bien_raiz)

// One document, or a line that sums up several, in pesos.
struct F29Doc {
    TaxDirection direction;
    uint32_t sii_type;
    int64_t count = 1, exempt_minor = 0, net_minor = 0, tax_minor = 0, tax_non_rec_minor = 0, common_use_tax_minor = 0;
    optional<PurchaseKind> kind;  // none counts as giro
    bool not_of_business = false;
    RECORD(direction, sii_type, (may_miss, count), (may_miss, exempt_minor), (may_miss, net_minor),
           (may_miss, tax_minor), (may_miss, tax_non_rec_minor), (may_miss, common_use_tax_minor), kind,
           (may_miss, not_of_business))
};

struct F29Ppm {
    optional<int64_t> ppm_rate_ppm;
    optional<int64_t> ppm_base_override;
    int64_t ppm_credit = 0;
    bool ppm_loss = false;
    RECORD(ppm_rate_ppm, ppm_base_override, (may_miss, ppm_credit), (may_miss, ppm_loss))
};

// What the last month left became UTM in this one, when it was declared, and becomes pesos again in the next.
struct F29Remnant {
    string period;                              // this month
    int64_t remnant_amount, utm_prev, utm_cur;  // the UTM of this month and of the next; one that was not given is 0
    optional<uint32_t> utm_decimals;
    RECORD(period, remnant_amount, utm_prev, utm_cur, utm_decimals)
};

struct F29CalcInput {
    vector<F29Doc> docs;
    Codes manual;
    optional<int64_t> common_use_ppm;
    F29Ppm ppm;
    optional<F29Remnant> remnant;
    RECORD((may_miss, docs), (may_miss, manual), common_use_ppm, (may_miss, ppm), remnant)
};

struct F29Result {
    Codes codes;
    Notes said;
    RECORD(codes, (flat, said))
};

F29Result f29_calculate(const F29CalcInput& input);

// The form as tables, which the build also prints for the page.

ENUM(F29BoxKind, amount, subtracted, total, count, rate, flag)  // a total is there even when it is 0

struct F29Box {
    uint32_t code;
    string label;
    F29BoxKind kind = F29BoxKind::amount;
    RECORD(code, label, kind)
};

struct F29Section {
    optional<string> title;  // none for the boxes that only repeat another
    vector<F29Box> boxes;
    RECORD(title, boxes)
};

ENUM(F29Takes, tax, base, less_base, nothing)  // the base is net and exempt together

// Where a document goes. The first route that fits is its own, and without one it is left out.
struct F29Route {
    TaxDirection direction;
    vector<uint32_t> types;
    string only;  // a purchase's kind, or "no_giro" for a sale outside the line of business; empty for any
    uint32_t count_code, amount_code;
    F29Takes takes;
    int ppm_sign = 0;
    uint32_t exempt_code = 0;  // what the exempt part of a taxed document adds to
    RECORD(direction, types, only, count_code, amount_code, takes, ppm_sign, exempt_code)
};

struct F29Form {
    vector<F29Section> sections;
    vector<F29Route> routes;
    vector<uint32_t> manual_codes;
    map<uint32_t, string> document_types;
    vector<uint32_t> credit_notes;  // of these types; their amounts are positive and the form subtracts them
    RECORD(sections, routes, manual_codes, document_types, credit_notes)
};

const F29Form& f29_form();

}  // namespace orvane
