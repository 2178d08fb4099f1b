#include "areas/reports/outlook.hpp"

#include "areas/payroll/payroll.hpp"
#include "areas/reports/wording.hpp"
#include "areas/tax/tax.hpp"
#include "base/date.hpp"
#include "base/month.hpp"
#include "store/words.hpp"

#include <algorithm>

namespace orvane {
namespace {

constexpr const char* sees_payroll = "remuneraciones.ver";

// A transfer of a duty's very amount may be so many days away from it, and any other one less.
constexpr int most_days_away = 20, most_days_away_inexact = 10;

constexpr int most_days_overdue = 15;

struct Duty {
    const char* right;  // to see it; none for what is due no more
    string date, label, party, link;
    int64_t pending_minor;
    bool in_parts = false;  // person by person; the institutions and the treasury are paid at once
};

struct Wages {
    string pay_date, period;
    int64_t payslips, to_pay_minor, advance_minor;
    RECORD(pay_date, period, payslips, to_pay_minor, advance_minor)
};

struct DeclaredMonth {
    string period;
    int64_t amount_minor;
    RECORD(period, amount_minor)
};

struct Transfer {
    string date, notes;
    int64_t amount_minor;
    RECORD(date, notes, amount_minor)
};

struct NamedTransfer {
    string from, to;
    Transfer transfer;
    RECORD(from, to, transfer)
};

void add_payroll(View& view, const vector<string>& periods, vector<Duty>& duties) {
    auto link = [](string_view tab, const string& period) {
        return fmt::format("/remuneraciones?tab={}&periodo={}", tab, period);
    };
    for (auto& wages : view.rows<Wages>(
             "SELECT pay_date, period, count(*), sum(to_pay_minor), sum(ifnull(inputs_json ->> '$.advance', 0))"
             " FROM payslips WHERE status = 'emitida' AND pay_date >= ?1 || '-01' GROUP BY pay_date, period",
             periods.front())) {
        duties.push_back({sees_payroll, wages.pay_date, "Sueldos " + month_name(wages.period),
                          counted(wages.payslips, "liquidación", "liquidaciones"), link("liquidaciones", wages.period),
                          wages.to_pay_minor, true});
        // Given in the middle of the month, it had a transfer of its own.
        duties.push_back({nullptr, add_days(wages.pay_date, -15), "", "", "", wages.advance_minor, true});
    }
    for (auto& period : periods) {
        auto owed = previred_sums(view, period);
        duties.push_back({sees_payroll, owed.due_date.value_or(*day_of_next_month(13, period)),
                          "Previred " + month_name(period), counted(owed.payslips, "liquidación", "liquidaciones"),
                          link("previred", period), owed.total});
    }
}

// A draft that nobody declared in time may have been filed elsewhere.
void add_taxes(const View& view, const vector<string>& periods, vector<Duty>& duties) {
    map<string, int64_t> declared;
    for (auto& [period, amount_minor] : view.rows<DeclaredMonth>(
             "SELECT period, declared_91 FROM f29_periods WHERE status = 'declarado' AND period >= ?1",
             periods.front()))
        declared[period] = amount_minor;
    const auto due_day = tax_profile(view).due_day.value_or(20);
    for (auto& period : periods) {
        const string due = *day_of_next_month(due_day, period);
        const bool filed = declared.contains(period);
        if (period > period_of(view.today) || (!filed && due < view.today)) continue;
        duties.push_back({"contabilidad.ver", due, "F29 " + month_name(period),
                          filed ? "declarado" : "según su borrador de hoy", "/contabilidad?tab=f29&periodo=" + period,
                          filed ? declared[period] : draft_of(view, period).result.codes[91]});
    }
}

// What went to «Sueldos e impuestos». A transfer back undoes the latest one of its amount.
vector<Transfer> transfers_since(const View& view, const string& day) {
    static const auto is_theirs = [](const string& name) {
        return outside_account(name) == outside_account("Sueldos e impuestos");
    };
    vector<Transfer> transfers;
    for (auto& [from, to, transfer] : view.rows<NamedTransfer>(
             "SELECT a.name, b.name, t.transfer_date, ifnull(t.notes, ''), t.amount_minor FROM money_transfers t"
             " JOIN money_accounts a ON a.id = t.from_account_id JOIN money_accounts b ON b.id = t.to_account_id"
             " WHERE t.transfer_date >= ?1 AND is_outside(a.name) + is_outside(b.name) > 0"
             " ORDER BY t.transfer_date, t.id",
             day)) {
        if (is_theirs(to)) transfers.push_back(transfer);
        if (!is_theirs(from)) continue;
        auto undone =
            std::ranges::find(transfers.rbegin(), transfers.rend(), transfer.amount_minor, &Transfer::amount_minor);
        if (undone != transfers.rend()) undone->amount_minor = 0;
    }
    return transfers;
}

// A transfer pays the duty that its note names, as the page proposes it, or that of its very amount, or the nearest
// one.
void settle(vector<Duty>& duties, vector<Transfer> transfers) {
    auto nearest = [&](const Transfer& transfer, int most_days, const auto& fits) {
        Duty* found = nullptr;
        for (auto& duty : duties) {
            const int days = std::abs(days_between(duty.date, transfer.date));
            if (duty.pending_minor <= 0 || days > most_days || !fits(duty)) continue;
            found = &duty;
            most_days = days - 1;
        }
        return found;
    };
    const auto pay = [](Duty& duty, Transfer& transfer) {
        const int64_t part = std::min(duty.pending_minor, transfer.amount_minor);
        duty.pending_minor -= part;
        transfer.amount_minor -= part;
    };
    for (auto& transfer : transfers) {
        bool named = false;
        for (auto& duty : duties)
            if (duty.right && duty.label == transfer.notes) pay(duty, transfer), named = true;
        if (named) transfer.amount_minor = 0;
    }
    for (auto& transfer : transfers)
        if (auto* duty = nearest(transfer, most_days_away,
                                 [&](auto& duty) { return duty.pending_minor == transfer.amount_minor; }))
            duty->pending_minor = transfer.amount_minor = 0;
    for (auto& transfer : transfers) {
        // What was declared may differ from what is known here.
        auto is_about = [&](auto& duty) {
            return transfer.amount_minor <= 2 * duty.pending_minor && duty.pending_minor <= 2 * transfer.amount_minor;
        };
        while (transfer.amount_minor > 0) {
            auto* duty =
                nearest(transfer, most_days_away_inexact, [&](auto& duty) { return duty.in_parts || is_about(duty); });
            if (!duty) break;
            if (duty->in_parts) pay(*duty, transfer);
            else duty->pending_minor = transfer.amount_minor = 0;
        }
    }
}

// Emitted payslips, their contributions and the F29, each for whoever may see it, less what was paid of them.
vector<CalendarItem> wages_and_taxes(View& view) {
    const string month = period_of(view.today);
    const vector<string> periods = {add_months(month, -2), add_months(month, -1), month, add_months(month, 1)};
    vector<Duty> duties;
    add_payroll(view, periods, duties);
    add_taxes(view, periods, duties);
    settle(duties, transfers_since(view, periods[1] + "-01"));

    // What nobody has noted by then was paid outside the records.
    const string first = add_days(view.today, -most_days_overdue);
    vector<CalendarItem> items;
    for (auto& duty : duties)
        if (duty.pending_minor > 0 && duty.right && view.can(duty.right) && duty.date >= first)
            items.push_back({duty.date, CalendarKind::sueldos_e_impuestos, duty.label, duty.party, duty.pending_minor,
                             duty.link, duty.date < view.today});
    return items;
}

}  // namespace

MoneyOverview money_overview(View& view) { return cash_overview(view, wages_and_taxes(view)); }

vector<CalendarItem> money_calendar(View& view, int64_t days) {
    return calendar_ahead(view, days, wages_and_taxes(view));
}

}  // namespace orvane
