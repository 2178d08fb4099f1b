// What goes in and out of the commands of the monthly form. The yearly one has its records in f22.hpp.
#pragma once

#include "areas/tax/f22.hpp"
#include "areas/tax/f29.hpp"

namespace orvane {

struct TaxProfile {
    string regime = "14d3";
    optional<int64_t> ppm_rate_ppm;
    optional<uint32_t> utm_decimals, due_day;
    optional<int64_t> common_use_ppm;
    RECORD(regime, ppm_rate_ppm, utm_decimals, due_day, common_use_ppm)
};

// What the user types for a month.
struct F29Inputs {
    optional<int64_t> remnant_amount, utm_prev, utm_cur;
    bool ppm_loss = false;
    int64_t ppm_credit = 0;
    optional<int64_t> ppm_base_override, common_use_ppm;
    map<string, int64_t> manual;        // by code
    optional<TaxProfile> kept_profile;  // the one that the month was declared with, in place of today's
    RECORD(remnant_amount, utm_prev, utm_cur, (may_miss, ppm_loss), (may_miss, ppm_credit), ppm_base_override,
           common_use_ppm, (may_miss, manual), kept_profile)
};

struct TaxDocInput {
    string direction;
    uint32_t sii_type;
    optional<string> folio, issue_date, counterpart_rut, counterpart_name;
    optional<int64_t> doc_count;
    int64_t exempt_minor = 0, net_minor = 0, tax_minor = 0;
    optional<string> purchase_kind;
    bool not_of_business = false;
    optional<string> note;
    RECORD(direction, sii_type, folio, issue_date, counterpart_rut, counterpart_name, doc_count,
           (may_miss, exempt_minor), (may_miss, net_minor), (may_miss, tax_minor), purchase_kind,
           (may_miss, not_of_business), note)
};

ENUM(TaxOrigin, rcv, manual, orvane)  // the authority's register, typed in, or the business's own records

struct F29Source {
    TaxDirection direction;
    TaxOrigin source = TaxOrigin::orvane;
    optional<string> file_name, imported_at;
    int64_t rows = 0;
    RECORD(direction, source, file_name, imported_at, rows)
};

struct F29DocView {
    TaxOrigin origin = TaxOrigin::orvane;
    optional<int64_t> id;  // of a stored document
    optional<string> folio, issue_date, counterpart;
    F29Doc doc;
    optional<string> reference;  // the business's own number
    RECORD(origin, id, folio, issue_date, counterpart, (flat, doc), reference)
};

struct F29Declared {
    int64_t declared_77, declared_91;
    optional<string> folio, at;
    Codes codes;  // the draft of that day
    RECORD(declared_77, declared_91, folio, at, codes)
};

struct F29PeriodSummary {
    string period;
    TaxFormStatus status;
    optional<int64_t> declared_91;
    RECORD(period, status, declared_91)
};

struct PayrollTax {
    int64_t payslips, amount;
    bool applied;  // it went into code 48, where the user typed nothing
    RECORD(payslips, amount, applied)
};

struct F29View {
    string period;
    TaxFormStatus status;
    TaxProfile profile;
    F29Inputs inputs;
    optional<int64_t> remnant_suggested;
    optional<string> remnant_from;
    optional<string> remnant_waits_in;  // an earlier month that has one and is still a draft
    vector<F29Source> sources;
    vector<F29DocView> docs;
    F29Result result;
    vector<Note> checks;
    optional<F29Declared> declared;
    optional<string> due_date;
    vector<F29PeriodSummary> periods;
    optional<PayrollTax> payroll_tax;
    RECORD(period, status, profile, inputs, remnant_suggested, remnant_from, remnant_waits_in, sources, docs, result,
           checks, declared, due_date, periods, payroll_tax)
};

struct RcvImportResult {
    int64_t rows;
    vector<string> skipped;
    int64_t other_period;  // how many are dated outside the month
    F29View view;
    RECORD(rows, skipped, other_period, view)
};

}  // namespace orvane
