#include "areas/tax/duties.hpp"

#include "areas/business/profile.hpp"
#include "areas/money/purpose.hpp"
#include "areas/payroll/payroll.hpp"
#include "areas/tax/tax.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/month.hpp"
#include "base/text.hpp"
#include "store/words.hpp"

#include <algorithm>
#include <ranges>
#include <utility>

namespace orvane {
namespace {

constexpr const char *sees_payroll = "remuneraciones.ver", *sees_taxes = "contabilidad.ver";

using namespace duty_kinds;

// What nobody has noted by then was paid outside the records.
constexpr int most_days_overdue = 60;

// One of a month's F29, with what it added to the one before it.
struct Declaration {
    string period, day;
    int64_t last_transfer_id;  // noted before it
    int64_t amount_minor;
    RECORD(period, day, last_transfer_id, amount_minor)
};

struct Duty {
    string_view kind;
    string period, date, party, link;
    const char* right;  // to see it
    int64_t pending_minor;
    bool is_draft = false;           // of a form, whose amount may still change
    vector<int64_t> by_person = {};  // of the staff, who may be paid one by one
    optional<Declaration> correction = {};
    optional<F29Payment> payment = {};

    string label() const { return fmt::format("{} {}", kind, month_name(period)); }
    bool is_of_form(const Duty& other) const { return kind == taxes && other.kind == taxes && period == other.period; }

    // Between an amount and what it may pay.
    int64_t difference(int64_t amount) const {
        int64_t least = std::abs(pending_minor - amount);
        for (int64_t part : by_person)
            if (part <= pending_minor) least = std::min(least, std::abs(part - amount));
        return least;
    }
};

struct Transfer {
    int64_t id;
    string date, notes;
    int64_t amount_minor;
    RECORD(id, date, notes, amount_minor)
};

struct NamedTransfer {
    string from, to;
    Transfer transfer;
    RECORD(from, to, transfer)
};

struct PaidPayslip {
    string pay_date, period;
    int64_t to_pay_minor, advance_minor;
    RECORD(pay_date, period, to_pay_minor, advance_minor)
};

void add_payroll(const View& view, const vector<string>& periods, vector<Duty>& duties) {
    auto link = [](string_view tab, const string& period) {
        return fmt::format("/remuneraciones?tab={}&periodo={}", tab, period);
    };
    map<std::pair<string, string>, vector<PaidPayslip>> paid_together;
    for (auto& payslip : view.rows<PaidPayslip>(
             "SELECT pay_date, period, to_pay_minor, ifnull(inputs_json ->> '$.advance', 0) FROM payslips"
             " WHERE status = 'emitida' AND pay_date >= ?1 || '-01'",
             periods.front()))
        paid_together[{payslip.pay_date, payslip.period}].push_back(payslip);
    for (auto& [when, payslips] : paid_together) {
        auto owe = [&](string_view kind, const string& date, int64_t PaidPayslip::*amount) {
            Duty duty{kind,
                      when.second,
                      date,
                      counted(payslips.size(), "liquidación", "liquidaciones"),
                      link("liquidaciones", when.second),
                      sees_payroll};
            for (auto& payslip : payslips) {
                duty.pending_minor += payslip.*amount;
                duty.by_person.push_back(payslip.*amount);
            }
            duties.push_back(std::move(duty));
        };
        owe(wages, when.first, &PaidPayslip::to_pay_minor);
        // Given in the middle of the month, it had a transfer of its own.
        owe(advances, add_days(when.first, -15), &PaidPayslip::advance_minor);
    }
    for (auto& period : periods) {
        auto owed = previred_sums(view, period);
        duties.push_back({contributions, period, owed.due_date.value_or(*day_of_next_month(13, period)),
                          counted(owed.payslips, "liquidación", "liquidaciones"), link("previred", period),
                          sees_payroll, owed.total});
    }
}

// What was declared first, and what each correction added, by month. Lately corrected months are among them.
map<string, vector<Declaration>> declarations_of(const View& view, const vector<string>& periods) {
    map<string, vector<Declaration>> declared;
    for (auto& one : view.rows<Declaration>(
             "SELECT period, date(d.declared_at, 'localtime'), last_transfer_id, d.declared_91"
             " FROM f29_periods f JOIN f29_declarations d USING (period)"
             " WHERE status = 'declarado' AND (period BETWEEN ?1 AND ?2 OR f.declared_at >= ?3) ORDER BY d.id",
             periods.front(), periods.back(), add_days(view.today, -most_days_overdue))) {
        auto& parts = declared[one.period];
        for (auto& part : parts) one.amount_minor -= part.amount_minor;
        for (auto part = parts.rbegin(); part != parts.rend() && one.amount_minor < 0; ++part) {
            const int64_t less = std::min(part->amount_minor, -one.amount_minor);
            part->amount_minor -= less;
            one.amount_minor += less;
        }
        if (parts.empty() || one.amount_minor > 0) parts.push_back(one);
    }
    return declared;
}

// Drafts count from this day on: those that were to be declared earlier are left out.
void add_taxes(const View& view, const vector<string>& periods, const string& first_draft, vector<Duty>& duties) {
    const auto declared = declarations_of(view, periods);
    const auto owe = [&](const string& period, const string& due, string_view party, int64_t amount) -> Duty& {
        return duties.emplace_back(
            Duty{taxes, period, due, string(party), "/contabilidad?tab=f29&periodo=" + period, sees_taxes, amount});
    };
    for (auto& [period, parts] : declared) {
        const string due = f29_due_date(view, period);
        owe(period, due, "declarado", parts.front().amount_minor);
        for (auto& part : parts | std::views::drop(1))
            owe(period, std::max(due, part.day), "rectificado", part.amount_minor).correction = part;
    }
    for (auto& period : periods) {
        const string due = f29_due_date(view, period);
        if (declared.contains(period) || period > period_of(view.today)) continue;
        if (due < view.today && (due < first_draft || !is_f29_late(view, period))) continue;
        F29View draft = draft_of(view, period);
        const bool lacks_sales = draft.sources.front().source == TaxOrigin::orvane &&
                                 std::ranges::count(draft.checks, optional(538u), &Note::code) > 0;
        owe(period, due, lacks_sales ? "según su borrador, sin las ventas por documentar" : "según su borrador de hoy",
            draft.result.codes[91])
            .is_draft = true;
    }
}

// What went to «Sueldos e impuestos». A transfer back undoes the latest one of its amount.
vector<Transfer> transfers_since(const View& view, const string& day) {
    static const auto is_theirs = [](const string& name) {
        return outside_account(name) == outside_account("Sueldos e impuestos");
    };
    vector<Transfer> transfers;
    for (auto& [from, to, transfer] : view.rows<NamedTransfer>(
             "SELECT a.name, b.name, t.id, t.transfer_date, ifnull(t.notes, ''), t.amount_minor FROM valid_transfers t"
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

struct Payment : Transfer {
    Purpose purpose;
    Duty* paid = nullptr;  // the last one that it paid
    int64_t most_fine = 0;

    bool is_before(const Duty& duty) const {
        return duty.correction && (id <= duty.correction->last_transfer_id || date < duty.correction->day);
    }
};

// What is paid late bears a fine and interest: so much in the first two months.
constexpr int fine_percent = 15, most_fine_percent = 50;

// A form may be declared with another amount than its draft has.
bool is_about(const Duty& duty, int64_t pending, const Payment& payment) {
    const int64_t margin = pending * fine_percent / 100;
    const bool may_differ = duty.kind == taxes || (duty.kind == contributions && duty.date < payment.date);
    return may_differ && payment.amount_minor <= pending + margin &&
           payment.amount_minor >= pending - (duty.is_draft ? margin : 0);
}

// A transfer pays the duty that its note names, else that of its very amount, else what is late and a little less.
// One that leaves a doubt pays nothing: what was paid can be noted again, but nobody asks for what seems to be paid.
class Settlement {
public:
    explicit Settlement(vector<Duty>& duties) : duties_(duties) {}

    void settle(const vector<Transfer>& transfers) {
        vector<Payment> payments;
        for (auto& transfer : transfers)
            if (transfer.amount_minor > 0) payments.push_back({transfer, Purpose(transfer.notes)});
        for (auto& payment : payments)
            if (payment.purpose.names_a_duty()) spend(payment);
        for (bool exact : {true, false})
            for (auto& payment : payments) {
                if (payment.amount_minor == 0 || payment.paid) continue;
                auto* duty = best(payment, most_days_overdue, 15, [&](auto& duty) {
                    return exact ? duty.difference(payment.amount_minor) == 0 || form(duty) == payment.amount_minor
                                 : is_about(duty, duty.pending_minor, payment) || is_about(duty, form(duty), payment);
                });
                if (!duty) continue;
                payment.purpose = Purpose(duty->label());
                spend(payment);
                if (duty->is_draft && !exact) duty->pending_minor = 0;
            }
        for (auto& payment : payments)
            if (payment.paid) payment.paid->payment->amount_minor += payment.amount_minor;
    }

private:
    // Until so many days after the duty's own, and before it.
    Duty* best(const Payment& payment, int most_late, int most_early, const auto& fits) {
        Duty* found = nullptr;
        std::pair<int64_t, int> least;
        for (auto& duty : duties_) {
            const int days = days_between(duty.date, payment.date);
            if (duty.pending_minor <= 0 || days > most_late || -days > most_early) continue;
            if (!payment.purpose.may_be(duty.kind, duty.period) || !fits(duty) || !may_pay(payment, duty)) continue;
            const std::pair away{duty.difference(payment.amount_minor), std::abs(days)};
            if (found && away >= least) continue;
            found = &duty;
            least = away;
        }
        return found;
    }

    // What is left over from a payment may be its fine, and a correction is seldom paid before it is marked.
    bool may_pay(const Payment& payment, const Duty& duty) const {
        const int64_t rest = payment.amount_minor, pending = duty.pending_minor;
        const bool is_before = payment.is_before(duty);
        if (payment.paid && payment.paid->is_of_form(duty))
            return rest > payment.most_fine || (rest >= pending && !is_before) ||
                   (rest == pending && payment.date <= payment.paid->date);
        const auto is_for_earlier = [&](const Duty& other) {
            return other.is_of_form(duty) && !payment.is_before(other) && is_about(other, other.pending_minor, payment);
        };
        return !is_before || rest == pending ||
               (is_about(duty, pending, payment) && std::ranges::none_of(duties_, is_for_earlier));
    }

    // What is left to pay of the whole form.
    int64_t form(const Duty& duty) const {
        int64_t pending = duty.pending_minor;
        for (auto& other : duties_)
            if (&other != &duty && other.is_of_form(duty)) pending += other.pending_minor;
        return pending;
    }

    void spend(Payment& payment) {
        while (payment.amount_minor > 0) {
            auto* duty = best(payment, 300, 60, [](auto&) { return true; });
            if (!duty) return;
            const int64_t part = std::min(duty->pending_minor, payment.amount_minor);
            if (auto person = std::ranges::find(duty->by_person, part); person != duty->by_person.end())
                duty->by_person.erase(person);
            duty->pending_minor -= part;
            duty->payment = {payment.date, part + (duty->payment ? duty->payment->amount_minor : 0)};
            payment.amount_minor -= part;
            payment.paid = duty;
            payment.most_fine +=
                (duty->pending_minor + duty->payment->amount_minor) *
                (days_between(duty->date, payment.date) > most_days_overdue ? most_fine_percent : fine_percent) / 100;
        }
    }

    vector<Duty>& duties_;
};

vector<Duty> duties_of(const View& view, const string& first, int months, const string& first_draft) {
    vector<string> periods;
    for (int month = 0; month < months; ++month) periods.push_back(add_months(first, month));
    vector<Duty> duties;
    add_payroll(view, periods, duties);
    add_taxes(view, periods, first_draft, duties);
    const string& since = std::ranges::min(duties, {}, &Duty::period).period;
    Settlement(duties).settle(transfers_since(view, std::min(since, first) + "-01"));
    return duties;
}

// Two months before and after it too: which transfer paid what is decided among them all.
vector<Duty> duties_around(const View& view, const string& period) {
    return duties_of(view, add_months(period, -2), 5, add_days(view.today, -most_days_overdue));
}

}  // namespace

vector<CalendarItem> wages_and_taxes(const View& view) {
    const string first = add_days(view.today, -most_days_overdue);
    vector<CalendarItem> items;
    for (auto& duty : duties_around(view, add_months(period_of(view.today), -1))) {
        if (duty.pending_minor <= 0 || duty.kind == advances || !view.can(duty.right) || duty.date < first) continue;
        if (duty.correction && !items.empty() && items.back().label == duty.label())
            items.back().amount_minor += duty.pending_minor;
        else
            items.push_back({duty.date, CalendarKind::sueldos_e_impuestos, duty.label(), duty.party, duty.pending_minor,
                             duty.link, duty.date < view.today});
    }
    return items;
}

vector<PendingDuty> pending_duties(const View& view) {
    vector<PendingDuty> pending;
    auto duties = duties_of(view, add_months(period_of(view.today), -11), 12, "");
    std::ranges::stable_sort(duties, std::greater(), &Duty::date);
    for (auto& duty : duties) {
        if (duty.pending_minor <= 0 || !view.can(duty.right)) continue;
        auto known = std::ranges::find(pending, duty.label(), &PendingDuty::label);
        if (known == pending.end()) pending.push_back({duty.label(), duty.pending_minor});
        else known->amount_minor += duty.pending_minor;
    }
    return pending;
}

PendingPayroll pending_payroll(const View& view, const string& month) {
    const string period = parse_period(month);
    PendingPayroll pending{};
    for (auto& duty : duties_around(view, period)) {
        if (duty.period != period) continue;
        if (duty.kind == wages) pending.wages_minor += duty.pending_minor;
        if (duty.kind == advances) pending.advances_minor += duty.pending_minor;
        if (duty.kind == contributions) pending.contributions_minor += duty.pending_minor;
    }
    return pending;
}

void find_payment(const View& view, const string& period, F29Declared& declared) {
    declared.unpaid_minor = 0;
    for (auto& duty : duties_around(view, period)) {
        if (duty.kind != taxes || duty.period != period) continue;
        declared.unpaid_minor += duty.pending_minor;
        if (!duty.payment) continue;
        auto& payment = declared.payment ? *declared.payment : declared.payment.emplace();
        payment.date = std::max(payment.date, duty.payment->date);
        payment.amount_minor += duty.payment->amount_minor;
    }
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
