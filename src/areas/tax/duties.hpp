// What is owed to the staff, to their institutions and to the treasury, and what was paid of it.
#pragma once

#include "areas/tax/records.hpp"
#include "store/company.hpp"

namespace orvane {

constexpr int most_days_overdue = 15;  // what nobody has noted by then was paid outside the records

struct Duty {
    const char* right;  // to see it; none for what is due no more
    string date, label, party, link;
    int64_t pending_minor;
    bool in_parts = false;  // person by person; the institutions and the treasury are paid at once
    bool declared = false;  // so its amount is certain
    optional<F29Payment> payment = {};
};

// Of a month, the one before it and the two that follow: which transfer paid what is decided among them all.
vector<Duty> duties_around(const View& view, const string& period);

struct PendingWages {
    int64_t wages_minor, advances_minor;
    RECORD(wages_minor, advances_minor)
};

PendingWages pending_wages(const View& view, const string& month);  // of its payslips, not noted as paid yet

// That of a declared month, if one was found.
optional<F29Payment> f29_payment(const View& view, const string& period);

string f29_due_date(const View& view, const string& period);  // on the 20th, unless the profile says otherwise

// Its day has passed without a declaration, though the business was at work in that month.
bool is_f29_late(const View& view, const string& period);
vector<string> late_f29_months(const View& view);  // the latest ones in a row, the last one first

}  // namespace orvane
