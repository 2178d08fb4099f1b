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

// What nobody has noted by then was paid outside the records, unless others of its kind are noted there.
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

struct Payment : Transfer {
    Purpose purpose;
    int64_t returned_minor = 0;  // of it, to the business
    Duty* paid = nullptr;        // the last one that it paid
    int64_t most_fine = 0;

    bool is_before(const Duty& duty) const {
        return duty.correction && (id <= duty.correction->last_transfer_id || date < duty.correction->day);
    }
    bool may_be_for(const Duty& duty) const {
        if (purpose.may_be(duty.kind, duty.period)) return true;
        // An advance may have been noted as another thing, before its payslip existed.
        return duty.kind == advances && purpose.kind() == other_thing && duty.difference(amount_minor) == 0 &&
               date <= add_days(duty.date, 15);
    }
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

string payroll_link(string_view tab, const string& period) {
    return fmt::format("/remuneraciones?tab={}&periodo={}", tab, period);
}

void add_wages(const View& view, const string& first, vector<Duty>& duties) {
    map<std::pair<string, string>, vector<PaidPayslip>> paid_together;
    for (auto& payslip : view.rows<PaidPayslip>(
             "SELECT pay_date, period, to_pay_minor, ifnull(inputs_json ->> '$.advance', 0) FROM payslips"
             " WHERE status = 'emitida' AND pay_date >= ?1 || '-01'",
             first))
        paid_together[{payslip.pay_date, payslip.period}].push_back(payslip);
    for (auto& [when, payslips] : paid_together) {
        auto owe = [&](string_view kind, const string& date, int64_t PaidPayslip::*amount) {
            Duty duty{kind,
                      when.second,
                      date,
                      counted(payslips.size(), "liquidación", "liquidaciones"),
                      payroll_link("liquidaciones", when.second),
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
}

Duty contributions_of(const View& view, const string& period) {
    auto owed = previred_sums(view, period);
    return {contributions,
            period,
            owed.due_date.value_or(*day_of_next_month(13, period)),
            counted(owed.payslips, "liquidación", "liquidaciones"),
            payroll_link("previred", period),
            sees_payroll,
            owed.total};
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

Duty form_duty(const string& period, const string& due, string_view party, int64_t amount) {
    return {taxes, period, due, string(party), "/contabilidad?tab=f29&periodo=" + period, sees_taxes, amount};
}

void add_declared(const View& view, const vector<string>& periods, vector<Duty>& duties) {
    for (auto& [period, parts] : declarations_of(view, periods)) {
        const string due = f29_due_date(view, period);
        duties.push_back(form_duty(period, due, "declarado", parts.front().amount_minor));
        for (auto& part : parts | std::views::drop(1)) {
            duties.push_back(form_duty(period, std::max(due, part.day), "rectificado", part.amount_minor));
            duties.back().correction = part;
        }
    }
}

Duty drafted(const View& view, const string& period, const string& due) {
    F29View draft = draft_of(view, period);
    const bool lacks_sales = draft.sources.front().source == TaxOrigin::orvane &&
                             std::ranges::count(draft.checks, optional(538u), &Note::code) > 0;
    Duty duty = form_duty(period, due,
                          lacks_sales ? "según su borrador, sin las ventas por documentar" : "según su borrador de hoy",
                          draft.expected_minor);
    duty.is_draft = true;
    return duty;
}

// What came back is part of the nearest transfer before it that its note leaves open. Within a week the one with that
// amount, or with a person who is paid it, goes first.
void take_back(vector<Payment>& payments, const Payment& back, const vector<Duty>& duties) {
    Payment* origin = nullptr;
    std::pair<bool, int> least;
    for (auto& payment : payments | std::views::reverse) {
        const int64_t left = payment.amount_minor - payment.returned_minor;
        if (left < back.amount_minor) continue;
        const bool is_likely =
            left == back.amount_minor || std::ranges::any_of(duties, [&](auto& duty) {
                return payment.may_be_for(duty) && std::ranges::count(duty.by_person, back.amount_minor) > 0;
            });
        const std::pair away{!payment.purpose.agrees_with(back.purpose),
                             days_between(payment.date, back.date) + (is_likely ? 0 : 7)};
        if (origin && away >= least) continue;
        origin = &payment;
        least = away;
    }
    if (origin) origin->returned_minor += back.amount_minor;
}

bool is_wages_and_taxes(const string& account) {
    return outside_account(account) == outside_account("Sueldos e impuestos");
}

// What went to «Sueldos e impuestos» and did not come back.
vector<Payment> payments_since(const View& view, const string& day, const vector<Duty>& duties) {
    vector<Payment> payments;
    for (auto& [from, to, transfer] : view.rows<NamedTransfer>(
             "SELECT a.name, b.name, t.id, t.transfer_date, ifnull(t.notes, ''), t.amount_minor FROM valid_transfers t"
             " JOIN money_accounts a ON a.id = t.from_account_id JOIN money_accounts b ON b.id = t.to_account_id"
             " WHERE t.transfer_date >= ?1 AND is_outside(a.name) + is_outside(b.name) > 0"
             " ORDER BY t.transfer_date, t.id",
             day)) {
        Payment payment{transfer, Purpose(transfer.notes)};
        if (is_wages_and_taxes(from)) take_back(payments, payment, duties);
        else if (is_wages_and_taxes(to)) payments.push_back(std::move(payment));
    }
    std::erase_if(payments, [](auto& payment) { return payment.returned_minor == payment.amount_minor; });
    return payments;
}

// Whoever noted a payment of this kind by then would have noted this one too.
bool are_noted(const vector<Payment>& payments, string_view kind, const string& due) {
    return std::ranges::any_of(payments, [last = add_days(due, most_days_overdue), kind](auto& payment) {
        return payment.purpose.kind() == kind && payment.date <= last;
    });
}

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

    void settle(vector<Payment>& payments) {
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
            if (!payment.may_be_for(duty) || !fits(duty) || !may_pay(payment, duty)) continue;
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
        payment.amount_minor -= std::exchange(payment.returned_minor, 0);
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

struct Settled {
    vector<Duty> duties;
    vector<Payment> payments;
};

// A month's payslips and its F29's draft take time to read. Of those due before `since`, only what seems to be owed is
// read: no payment names it, though others of its kind are noted.
Settled settled(const View& view, const string& first, int months, const string& since = "") {
    vector<string> periods;
    for (int month = 0; month < months; ++month) periods.push_back(add_months(first, month));
    vector<Duty> duties;
    add_wages(view, first, duties);
    add_declared(view, periods, duties);
    string day = first;
    std::set<string> declared;
    for (auto& duty : duties) {
        day = std::min(day, duty.period);
        if (duty.kind == taxes) declared.insert(duty.period);
    }
    auto payments = payments_since(view, day + "-01", duties);
    const auto seems_owed = [&](string_view kind, const string& period, const string& due) {
        return due >= since || (are_noted(payments, kind, due) && std::ranges::none_of(payments, [&](auto& payment) {
                                    return payment.purpose.names_a_duty() && payment.purpose.may_be(kind, period);
                                }));
    };
    for (auto& period : periods)
        if (seems_owed(contributions, period, *day_of_next_month(13, period)))
            duties.push_back(contributions_of(view, period));
    for (auto& period : periods) {
        const string due = f29_due_date(view, period);
        if (declared.contains(period) || period > period_of(view.today)) continue;
        if (due >= view.today || (seems_owed(taxes, period, due) && is_f29_late(view, period)))
            duties.push_back(drafted(view, period, due));
    }
    Settlement(duties).settle(payments);
    return {std::move(duties), std::move(payments)};
}

// Two months before and after it too: which transfer paid what is decided among them all.
vector<Duty> duties_around(const View& view, const string& period) {
    return settled(view, add_months(period, -2), 5).duties;
}

struct NotedFine {
    string account, description;
    int64_t amount_minor;
    RECORD(account, description, amount_minor)
};

// A fine and its interest are also an expense, which is paid from where the form's money went.
int64_t noted_fines(const View& view, const string& period) {
    int64_t noted = 0;
    for (auto& fine :
         view.rows<NotedFine>("SELECT a.name, e.description, p.amount_minor FROM expenses e"
                              " JOIN expense_categories c ON c.id = e.category_id AND finds('impuesto', c.name)"
                              " CROSS JOIN payables b ON b.source_type = 'GAS' AND b.source_id = e.id"
                              " CROSS JOIN payment_allocations l ON l.payable_id = b.id"
                              " CROSS JOIN valid_payments p ON p.id = l.payment_id"
                              " JOIN money_accounts a ON a.id = p.money_account_id AND is_outside(a.name)"
                              " WHERE e.expense_date >= ?1 AND e.status = 'registrado'",
                              f29_due_date(view, period)))
        if (is_wages_and_taxes(fine.account) && Purpose(fine.description).may_be(taxes, period))
            noted += fine.amount_minor;
    return noted;
}

// Those of a year, and what is to be paid ahead.
Settled duties_of_year(const View& view, const string& since = "") {
    return settled(view, add_months(period_of(view.today), -11), 13, since);
}

}  // namespace

vector<CalendarItem> wages_and_taxes(const View& view) {
    const string first = add_days(view.today, -most_days_overdue);
    const auto [duties, payments] = duties_of_year(view, first);
    vector<CalendarItem> items;
    for (auto& duty : duties) {
        if (duty.pending_minor <= 0 || duty.kind == advances || !view.can(duty.right)) continue;
        if (duty.date < first && !are_noted(payments, duty.kind, duty.date)) continue;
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
    auto duties = duties_of_year(view).duties;
    std::ranges::stable_sort(duties, std::greater(), &Duty::date);
    for (auto& duty : duties) {
        if (duty.pending_minor <= 0 || !view.can(duty.right)) continue;
        auto known = std::ranges::find(pending, duty.label(), &PendingDuty::label);
        if (known == pending.end()) pending.push_back({duty.label(), duty.pending_minor});
        else known->amount_minor += duty.pending_minor;
    }
    const string month = period_of(view.today), advance = fmt::format("{} {}", advances, month_name(month));
    if (view.can(sees_payroll) && !std::ranges::count(pending, advance, &PendingDuty::label) &&
        !still_to_emit(view, month).empty())
        pending.push_back({advance, 0});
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
    declared.noted_fines_minor = noted_fines(view, period);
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
