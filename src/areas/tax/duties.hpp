// What is owed to the staff, to their institutions and to the treasury, and what was paid of it.
#pragma once

#include "areas/money/overview.hpp"
#include "areas/tax/records.hpp"
#include "store/company.hpp"

namespace orvane {

// What is due, each for whoever may see it; what is overdue for a while, or for a year where payments are noted.
vector<CalendarItem> wages_and_taxes(const View& view);

struct PendingDuty {
    string label;          // by which the note of a transfer names it
    int64_t amount_minor;  // 0 of this month's advances, which are given before their payslips exist
    RECORD(label, amount_minor)
};

vector<PendingDuty> pending_duties(const View& view);  // those of a year, the last one first

struct PendingPayroll {
    int64_t wages_minor, advances_minor, contributions_minor;
    RECORD(wages_minor, advances_minor, contributions_minor)
};

PendingPayroll pending_payroll(const View& view, const string& month);  // of its payslips, not noted as paid yet

// Tells of a declared month what was paid and what is left.
void find_payment(const View& view, const string& period, F29Declared& declared);

string f29_due_date(const View& view, const string& period);  // on the 20th, unless the profile says otherwise

// Its day has passed without a declaration, though the business was at work in that month.
bool is_f29_late(const View& view, const string& period);
vector<string> late_f29_months(const View& view);  // the latest ones in a row, the last one first

}  // namespace orvane
