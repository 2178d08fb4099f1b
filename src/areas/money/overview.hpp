// Where the cash stands and where it is going, by what is known today: open documents and recurring movements.
#pragma once

#include "areas/money/accounts.hpp"
#include "areas/money/dues.hpp"

namespace orvane {

ENUM(CalendarKind, cobro, pago, ingreso_recurrente, egreso_recurrente)

struct CalendarItem {
    string date;
    CalendarKind kind;
    string label, party;
    int64_t amount_minor;  // above zero: the kind tells the direction
    optional<string> link;
    bool overdue;
    RECORD(date, kind, label, party, amount_minor, link, overdue)
};

struct AgingBuckets {  // by days past due
    int64_t current_minor, d1_30_minor, d31_60_minor, d61_90_minor, d90_plus_minor;
    RECORD(current_minor, d1_30_minor, d31_60_minor, d61_90_minor, d90_plus_minor)

    int64_t overdue_minor() const { return d1_30_minor + d31_60_minor + d61_90_minor + d90_plus_minor; }
    int64_t total_minor() const { return current_minor + overdue_minor(); }
};

struct ProjectionWeek {
    string start, end;
    int64_t opening_minor, inflow_minor, outflow_minor, closing_minor;
    RECORD(start, end, opening_minor, inflow_minor, outflow_minor, closing_minor)
};

struct MoneyOverview {
    string today;
    vector<MoneyAccount> accounts;
    int64_t cash_minor, receivable_minor, receivable_overdue_minor;
    AgingBuckets receivable_aging;
    int64_t payable_minor, payable_overdue_minor;
    AgingBuckets payable_aging;
    int64_t next30_in_minor, next30_out_minor, in30_minor;
    vector<ProjectionWeek> projection;
    optional<string> shortfall_week;  // where the balance is lowest, if that is below zero
    int64_t lowest_minor;
    vector<DueRow> receivables, payables;
    RECORD(today, accounts, cash_minor, receivable_minor, receivable_overdue_minor, receivable_aging, payable_minor,
           payable_overdue_minor, payable_aging, next30_in_minor, next30_out_minor, in30_minor, projection,
           shortfall_week, lowest_minor, receivables, payables)
};

int64_t cash_in(const vector<MoneyAccount>& accounts);  // not archived, and in the business

MoneyOverview cash_overview(View& view);
vector<CalendarItem> money_calendar(View& view, int64_t days);  // from today on, after all that is overdue

}  // namespace orvane
