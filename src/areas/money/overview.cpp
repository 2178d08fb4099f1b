#include "areas/money/overview.hpp"

#include "areas/money/recurring.hpp"
#include "base/date.hpp"
#include "store/words.hpp"

#include <array>

namespace orvane {
namespace {

constexpr int projected_weeks = 13;

// What is settled already with a later date, as by a post-dated cheque: its document is due no more.
vector<CalendarItem> dated_later(const View& view, const string& last) {
    return view.rows<CalendarItem>(
        "WITH outside AS (SELECT id FROM money_accounts WHERE is_outside(name))"
        "SELECT p.payment_date, iif(p.direction = 'entrada', 'cobro', 'pago'), coalesce(s.number, d.title, p.number),"
        " iif(s.id, ifnull(c.name, 'Cliente ocasional'), ifnull(d.party, '')) || ' · ya registrado', p.amount_minor,"
        " ifnull('/ventas/' || s.uid, d.link), 0"
        " FROM valid_payments p LEFT JOIN sales s ON s.id = p.sale_id LEFT JOIN customers c ON c.id = s.customer_id"
        " LEFT JOIN debts d ON d.id = p.debt_id"
        " WHERE p.payment_date > ?1 AND p.payment_date <= ?2 AND p.money_account_id NOT IN outside"
        " UNION ALL SELECT t.transfer_date, iif(a.id IN outside, 'cobro', 'pago'), ifnull(t.notes, 'Traspaso'),"
        " iif(a.id IN outside, a.name, b.name) || ' · ya registrado', t.amount_minor, NULL, 0 FROM valid_transfers t"
        " JOIN money_accounts a ON a.id = t.from_account_id JOIN money_accounts b ON b.id = t.to_account_id"
        " WHERE t.transfer_date > ?1 AND t.transfer_date <= ?2 AND (a.id IN outside) <> (b.id IN outside)",
        view.today, last);
}

vector<CalendarItem> calendar_of(View& view, const vector<DueRow>& receivables, const vector<DueRow>& payables,
                                 const vector<CalendarItem>& more, int days) {
    string last = add_days(view.today, days);
    vector<CalendarItem> items = dated_later(view, last);
    for (auto* rows : {&receivables, &payables})
        for (auto& row : *rows)
            if (row.due_date <= last && !row.paid_with_f29)
                items.push_back({row.due_date, row.kind == DueKind::cobro ? CalendarKind::cobro : CalendarKind::pago,
                                 row.document, row.party, row.pending_minor, row.link, row.due_date < view.today});
    std::ranges::copy_if(more, std::back_inserter(items), [&](auto& item) { return item.date <= last; });
    for (auto& schedule : list_recurring(view)) {
        if (!schedule.active) continue;
        bool out = schedule.direction == RecurringDirection::egreso;
        for (auto& date : open_dates(view, schedule, view.today, last))
            items.push_back({date, out ? CalendarKind::egreso_recurrente : CalendarKind::ingreso_recurrente,
                             schedule.description, schedule.category.value_or("Recurrente"), schedule.amount_minor,
                             nullopt, false});
    }
    std::ranges::stable_sort(items, {}, &CalendarItem::date);
    return items;
}

// What is overdue counts as due today.
void project(MoneyOverview& overview) {
    auto& weeks = overview.projection;
    for (int week = 0; week < projected_weeks; ++week)
        weeks.push_back({add_days(overview.today, 7 * week), add_days(overview.today, 7 * week + 6)});
    for (auto& item : overview.calendar) {
        int day = std::max(0, days_between(overview.today, item.date));
        bool in = item.comes_in();
        (in ? weeks[day / 7].inflow_minor : weeks[day / 7].outflow_minor) += item.amount_minor;
        if (day <= days_ahead) (in ? overview.next30_in_minor : overview.next30_out_minor) += item.amount_minor;
    }
    overview.in30_minor = overview.cash_minor + overview.next30_in_minor - overview.next30_out_minor;

    int64_t balance = overview.lowest_minor = overview.cash_minor;
    for (auto& week : weeks) {
        week.opening_minor = balance;
        week.closing_minor = balance += week.inflow_minor - week.outflow_minor;
        if (balance >= overview.lowest_minor) continue;
        overview.lowest_minor = balance;
        if (balance < 0) overview.shortfall_week = week.start;
    }
}

AgingBuckets aging(const vector<DueRow>& rows, const string& today) {
    std::array<int64_t, debt_ages> owed{};
    for (auto& row : rows) owed[debt_age(row.due_date, today)] += row.pending_minor;
    return {owed[0], owed[1], owed[2], owed[3], owed[4]};
}

int64_t loans_in(const vector<MoneyAccount>& accounts) {
    int64_t owed = 0;
    for (auto& account : accounts)
        if (outside_account(account.name) == outside_account("Préstamos recibidos")) owed -= account.balance_minor;
    return std::max<int64_t>(owed, 0);
}

}  // namespace

int64_t cash_in(const vector<MoneyAccount>& accounts, int64_t MoneyAccount::*amount) {
    int64_t cash = 0;
    for (auto& account : accounts)
        if (!account.archived && !is_outside(account.name)) cash += account.*amount;
    return cash;
}

MoneyOverview cash_overview(View& view, const vector<CalendarItem>& more) {
    MoneyOverview overview{.today = view.today, .accounts = money_accounts(view)};
    overview.cash_minor = cash_in(overview.accounts);
    overview.later_minor = cash_in(overview.accounts, &MoneyAccount::later_minor);
    overview.receivables = receivables_due(view);
    overview.receivable_aging = aging(overview.receivables, view.today);
    overview.receivable_minor = overview.receivable_aging.total_minor();
    overview.receivable_overdue_minor = overview.receivable_aging.overdue_minor();
    overview.payables = payables_due(view);
    overview.payable_aging = aging(overview.payables, view.today);
    overview.payable_minor = overview.payable_aging.total_minor();
    overview.payable_overdue_minor = overview.payable_aging.overdue_minor();
    overview.loans_minor = loans_in(overview.accounts);
    for (auto& item : more) overview.duties_minor += item.amount_minor;
    overview.owed_minor = overview.loans_minor + overview.duties_minor;
    for (auto& row : overview.payables)
        if (!row.paid_with_f29) overview.owed_minor += row.pending_minor;
    overview.calendar = calendar_of(view, overview.receivables, overview.payables, more, 7 * projected_weeks - 1);
    project(overview);
    return overview;
}

vector<CalendarItem> calendar_ahead(View& view, int64_t days, const vector<CalendarItem>& more) {
    return calendar_of(view, receivables_due(view), payables_due(view), more, int(std::clamp<int64_t>(days, 1, 366)));
}

}  // namespace orvane
