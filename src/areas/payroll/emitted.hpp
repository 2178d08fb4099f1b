// Emitted payslips as they were frozen, for whoever adds them up. It asks for no right: the caller has its own.
//
// Who needs only tax_minor, to_pay_minor or employer_cost_minor reads those columns with `status = 'emitida'` and a
// span of pay_date or of period: indexes hold them, and no snapshot is touched.
#pragma once

#include "areas/payroll/records.hpp"
#include "store/company.hpp"

namespace orvane {

struct EmittedPayslip {
    string period, pay_date;
    Snapshot snapshot;
};

struct EmittedPayslips {
    vector<EmittedPayslip> readable;  // in the order in which they were prepared
    int64_t unreadable = 0;
};

EmittedPayslips payslips_of_month(const View& view, const string& period);

// Of one payslip, if it can be read.
struct PayslipCost {
    string period, pay_date;
    optional<int64_t> net_paid_minor;       // to the person, and to others in his name
    optional<int64_t> contributions_minor;  // to the institutions and the treasury, in the month after its own
    RECORD(period, pay_date, net_paid_minor, contributions_minor)
};

vector<PayslipCost> costs_of_or_paid_in(const View& view, const string& first_period, const string& last_period);

// The one warning for those that are left out, if any. `of` comes with its preposition: "del libro", "del F22".
optional<string> unreadable_left_out(int64_t payslips, string_view of);

}  // namespace orvane
