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

    int64_t net_paid() const;       // what it pays the person, and others in his name
    int64_t contributions() const;  // what the institutions and the treasury get for it in the month after its own
};

struct EmittedPayslips {
    vector<EmittedPayslip> readable;  // in the order in which they were prepared
    int64_t unreadable = 0;

    // The one warning for those that are left out, if any. `of` comes with its preposition: "del libro", "del F22".
    optional<string> left_out(string_view of) const;
};

EmittedPayslips payslips_of_month(const View& view, const string& period);
EmittedPayslips payslips_of_or_paid_in(const View& view, const string& first_period, const string& last_period);

}  // namespace orvane
