// The yearly income return of the Pro Pyme general regime. It knows no database; the page has the same in f22.ts.
#pragma once

#include "areas/tax/codes.hpp"

namespace orvane {

ENUM(TaxFormStatus, borrador, declarado)

struct F22Params {
    int64_t idpc_rate_ppm = 0, incentive_rate_ppm = 0, incentive_cap_uf_e4 = 0, uf_e2 = 0;
    RECORD((may_miss, idpc_rate_ppm), (may_miss, incentive_rate_ppm), (may_miss, incentive_cap_uf_e4),
           (may_miss, uf_e2))
};

// Last year's balances and this year's movements. All of them 0 means that they were not given.
struct Registers {
    int64_t cpts_initial = 0, dividends_received = 0, withdrawals = 0, foreign_tax_credit_final = 0,
            capital_historic = 0, rex_final = 0, rai_initial = 0, rex_initial = 0, rex_increase = 0;
    RECORD((may_miss, cpts_initial), (may_miss, dividends_received), (may_miss, withdrawals),
           (may_miss, foreign_tax_credit_final), (may_miss, capital_historic), (may_miss, rex_final),
           (may_miss, rai_initial), (may_miss, rex_initial), (may_miss, rex_increase))
    bool operator==(const Registers&) const = default;
};

struct F22Line {
    uint32_t code;
    int64_t amount;
    optional<string> label;
    RECORD(code, amount, label)
};

struct PpmPayment {
    optional<string> period;
    int64_t amount, factor_e6;  // a factor that was not given is 0
    RECORD(period, amount, factor_e6)
};

struct F22CalcInput {
    F22Params params;
    vector<F22Line> lines;
    int64_t art21 = 0;
    bool incentive = false;
    int64_t rebates = 0;
    vector<PpmPayment> ppm;
    optional<Registers> registers;
    RECORD(params, lines, art21, incentive, rebates, ppm, registers)
};

struct F22Result {
    Codes codes;
    int64_t idpc_gross = 0;
    Notes said;
    RECORD(codes, idpc_gross, (flat, said))
};

F22Result f22_calculate(const F22CalcInput& input);

// What the user types for a year.
struct F22Inputs {
    F22Params params;
    bool incentive = false;
    int64_t art21 = 0, rebates = 0;
    Registers registers;
    map<string, int64_t> overrides;  // by code
    vector<F22Line> extra;
    map<string, int64_t> ppm_factors, ppm_overrides;  // by month, "01" to "12"
    RECORD((may_miss, params), (may_miss, incentive), (may_miss, art21), (may_miss, rebates), (may_miss, registers),
           (may_miss, overrides), (may_miss, extra), (may_miss, ppm_factors), (may_miss, ppm_overrides))
};

// What the business's own records give for one code.
struct RecordedLine {
    int64_t amount = 0, count = 0;
    vector<string> sources;
    RECORD(amount, count, sources)
};

// All that is known of a year before anything is calculated.
struct F22Facts {
    int year;
    string today, regime = "14d3";
    TaxFormStatus status = TaxFormStatus::borrador;
    F22Inputs inputs;
    map<uint32_t, RecordedLine> recorded;
    map<string, int64_t> declared_ppm;  // by period
    string first_month;                 // of the business's records: before it there was nothing to declare
    vector<Note> checks;
    RECORD(year, today, (may_miss, regime), (may_miss, status), (may_miss, inputs), (may_miss, recorded),
           (may_miss, declared_ppm), (may_miss, first_month), (may_miss, checks))
};

struct DerivedLine {
    uint32_t code;
    string label;
    int64_t amount, count;
    string source;
    int64_t used;
    bool overridden;
    RECORD(code, label, amount, count, source, used, overridden)
};

ENUM(PpmSource, manual, declarado, sin_dato)

struct PpmMonth {
    string period;
    optional<int64_t> amount;
    PpmSource source;
    optional<int64_t> factor_e6;
    optional<int64_t> declared;  // what the amount returns to when the user clears his own
    RECORD(period, amount, source, factor_e6, declared)
};

struct F22View {
    int year, tax_year;
    string regime;
    bool in_progress;
    F22Inputs inputs;
    vector<DerivedLine> derived;
    vector<PpmMonth> ppm;
    F22CalcInput input;
    F22Result result;
    optional<F22Result> without_incentive;
    vector<Note> checks;
    TaxFormStatus status;
    RECORD(year, tax_year, regime, in_progress, inputs, derived, ppm, input, result, without_incentive, checks, status)
};

F22View f22_draft(const F22Facts& facts);

struct F22Code {
    uint32_t code;
    string label;
    int box17_sign = 0;  // +1 for an income of box 17, -1 for an expense, 0 for any other code
    RECORD(code, label, box17_sign)
};

const vector<F22Code>& f22_codes();      // in the order of the form; the build also prints them for the page
const F22Code& f22_code(uint32_t code);  // an unknown one has no label

}  // namespace orvane
