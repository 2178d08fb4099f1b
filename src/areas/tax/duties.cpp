#include "areas/tax/duties.hpp"

#include "areas/business/profile.hpp"
#include "areas/payroll/payroll.hpp"
#include "areas/tax/tax.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/month.hpp"
#include "store/words.hpp"

#include <algorithm>

namespace orvane {
namespace {

constexpr const char *sees_payroll = "remuneraciones.ver", *sees_taxes = "contabilidad.ver";

// A duty's name is one of these and its month.
constexpr const char *wages = "Sueldos ", *advances = "Anticipo ", *contributions = "Previred ", *taxes = "F29 ";

// A transfer of a duty's very amount may be so many days away from it, and any other one less.
constexpr int most_days_away = 20, most_days_away_inexact = 10;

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

    // As the page proposes it for its payment, also when that is long overdue.
    bool names_a_duty() const {
        constexpr int most_months_ago = 24;
        for (int ago = -1; ago <= most_months_ago; ++ago) {
            const string month = month_name(add_months(period_of(date), -ago));
            for (auto kind : {wages, advances, contributions, taxes})
                if (notes == kind + month) return true;
        }
        return false;
    }
};

struct NamedTransfer {
    string from, to;
    Transfer transfer;
    RECORD(from, to, transfer)
};

void add_payroll(const View& view, const vector<string>& periods, vector<Duty>& duties) {
    auto link = [](string_view tab, const string& period) {
        return fmt::format("/remuneraciones?tab={}&periodo={}", tab, period);
    };
    for (auto& paid : view.rows<Wages>(
             "SELECT pay_date, period, count(*), sum(to_pay_minor), sum(ifnull(inputs_json ->> '$.advance', 0))"
             " FROM payslips WHERE status = 'emitida' AND pay_date >= ?1 || '-01' GROUP BY pay_date, period",
             periods.front())) {
        const string month = month_name(paid.period);
        duties.push_back({sees_payroll, paid.pay_date, wages + month,
                          counted(paid.payslips, "liquidación", "liquidaciones"), link("liquidaciones", paid.period),
                          paid.to_pay_minor, true});
        // Given in the middle of the month, it had a transfer of its own.
        duties.push_back({nullptr, add_days(paid.pay_date, -15), advances + month, "", "", paid.advance_minor, true});
    }
    for (auto& period : periods) {
        auto owed = previred_sums(view, period);
        duties.push_back({sees_payroll, owed.due_date.value_or(*day_of_next_month(13, period)),
                          contributions + month_name(period), counted(owed.payslips, "liquidación", "liquidaciones"),
                          link("previred", period), owed.total});
    }
}

// As long as it may be only late; later it was filed elsewhere.
bool waits_for_declaration(const View& view, const string& period, const string& due) {
    return due >= view.today || (due >= add_days(view.today, -most_days_overdue) && is_f29_late(view, period));
}

void add_taxes(const View& view, const vector<string>& periods, vector<Duty>& duties) {
    map<string, int64_t> declared;
    for (auto& [period, amount_minor] : view.rows<DeclaredMonth>(
             "SELECT period, declared_91 FROM f29_periods WHERE status = 'declarado' AND period BETWEEN ?1 AND ?2",
             periods.front(), periods.back()))
        declared[period] = amount_minor;
    for (auto& period : periods) {
        const string due = f29_due_date(view, period);
        const bool filed = declared.contains(period);
        if (period > period_of(view.today) || (!filed && !waits_for_declaration(view, period, due))) continue;
        duties.push_back({sees_taxes, due, taxes + month_name(period), filed ? "declarado" : "según su borrador de hoy",
                          "/contabilidad?tab=f29&periodo=" + period,
                          filed ? declared[period] : draft_of(view, period).result.codes[91], false, filed});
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
        const int64_t part =
            duty.in_parts ? std::min(duty.pending_minor, transfer.amount_minor) : transfer.amount_minor;
        if (part == 0) return;
        duty.pending_minor = std::max<int64_t>(duty.pending_minor - part, 0);
        duty.payment = {transfer.date, part + (duty.payment ? duty.payment->amount_minor : 0)};
        transfer.amount_minor -= part;
    };
    for (auto& transfer : transfers) {
        for (auto& duty : duties)
            if (duty.label == transfer.notes) pay(duty, transfer);
        if (transfer.names_a_duty()) transfer.amount_minor = 0;
    }
    for (auto& transfer : transfers)
        if (auto* duty = nearest(transfer, most_days_away,
                                 [&](auto& duty) { return duty.pending_minor == transfer.amount_minor; }))
            pay(*duty, transfer);
    for (auto& transfer : transfers) {
        // What is declared later may differ from what is known here, and what is paid late has its interest.
        auto is_about = [&](auto& duty) {
            return duty.pending_minor <= transfer.amount_minor * (duty.declared ? 1 : 2) &&
                   transfer.amount_minor <= 2 * duty.pending_minor;
        };
        while (transfer.amount_minor > 0) {
            auto* duty =
                nearest(transfer, most_days_away_inexact, [&](auto& duty) { return duty.in_parts || is_about(duty); });
            if (!duty) break;
            pay(*duty, transfer);
            if (!duty->in_parts) duty->pending_minor = 0;
        }
    }
}

}  // namespace

vector<Duty> duties_around(const View& view, const string& period) {
    const vector<string> periods = {add_months(period, -1), period, add_months(period, 1), add_months(period, 2)};
    vector<Duty> duties;
    add_payroll(view, periods, duties);
    add_taxes(view, periods, duties);
    settle(duties, transfers_since(view, period + "-01"));
    return duties;
}

PendingWages pending_wages(const View& view, const string& month) {
    const string period = parse_period(month), name = month_name(period);
    PendingWages pending{};
    for (auto& duty : duties_around(view, period)) {
        if (duty.label == wages + name) pending.wages_minor += duty.pending_minor;
        if (duty.label == advances + name) pending.advances_minor += duty.pending_minor;
    }
    return pending;
}

optional<F29Payment> f29_payment(const View& view, const string& period) {
    const auto duties = duties_around(view, period);
    auto duty = std::ranges::find(duties, taxes + month_name(period), &Duty::label);
    return duty == duties.end() ? nullopt : duty->payment;
}

string f29_due_date(const View& view, const string& period) {
    return *day_of_next_month(tax_profile(view).due_day.value_or(20), period);
}

bool is_f29_late(const View& view, const string& period) {
    auto [first, last] = period_bounds(period);
    return f29_due_date(view, period) < view.today &&
           view.value<bool>(
               "SELECT NOT EXISTS (SELECT 1 FROM f29_periods WHERE period = ?1 AND declared_91 IS NOT NULL) AND ("
               " EXISTS (SELECT 1 FROM counted_sales WHERE issue_date BETWEEN ?2 AND ?3)"
               " OR EXISTS (SELECT 1 FROM counted_purchases WHERE issue_date BETWEEN ?2 AND ?3)"
               " OR EXISTS (SELECT 1 FROM payslips WHERE status = 'emitida' AND pay_date BETWEEN ?2 AND ?3)"
               " OR EXISTS (SELECT 1 FROM tax_documents WHERE period = ?1))",
               period, first, last);
}

vector<string> late_f29_months(const View& view) {
    constexpr int most_months = 12;
    vector<string> late;
    for (int ago = 1; ago <= most_months && calculates_vat(view); ++ago) {
        string period = add_months(period_of(view.today), -ago);
        if (is_f29_late(view, period)) late.push_back(period);
        else if (ago > 1) break;  // the day of the month before may be still to come
    }
    return late;
}

}  // namespace orvane
