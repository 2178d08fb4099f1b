// Closing a month writes its entries down as they are. Reopening it voids those, and its documents speak again.
#include "areas/accounting/journal.hpp"
#include "areas/accounting/sources.hpp"
#include "areas/accounting/stored.hpp"
#include "base/date.hpp"
#include "base/month.hpp"
#include "base/text.hpp"
#include "store/meta.hpp"

namespace orvane {
namespace {

constexpr int listed_days = 730;

PeriodBounds month_bounds(const string& period) {
    if (!parse_date(period + "-01")) refuse("el mes debe ser AAAA-MM");
    return period_bounds(period);
}

// A number for what an entry says besides its accounts, which the user may map anew: its document, day and amounts.
uint64_t mark_of(string_view date, int64_t document, span<const PostedLine> lines) {
    auto mixed = [](uint64_t x) {  // splitmix64
        x = (x ^ (x >> 30)) * 0xbf58476d1ce4e5b9;
        x = (x ^ (x >> 27)) * 0x94d049bb133111eb;
        return x ^ (x >> 31);
    };
    uint64_t entry = mixed(uint64_t(document) * 100 + uint64_t(date[8] - '0') * 10 + uint64_t(date[9] - '0')), mark = 0;
    for (auto& line : lines) mark += mixed(entry + uint64_t(line.debit_minor - line.credit_minor));
    return mark;
}

struct Tally {
    int64_t entries = 0;
    Wide debit_minor = 0;
    uint64_t marks = 0;  // the sum of its entries' marks, in whatever order they come
};

string marks_key(string_view period) { return fmt::format("closed_marks.{}", period); }

// What the documents give now, month by month.
map<string, Tally, std::less<>> tally(const View& view, const string& from, const string& to) {
    map<string, Tally, std::less<>> months;
    auto month = months.end();  // the next entry's is nearly always the same
    each_automatic_posting(view, Chart(view), from, to,
                           [&](string_view date, int64_t document, span<const PostedLine> lines) {
                               if (month == months.end() || !date.starts_with(month->first))
                                   month = months.try_emplace(period_of(date)).first;
                               ++month->second.entries;
                               month->second.marks += mark_of(date, document, lines);
                               for (auto& line : lines) month->second.debit_minor += line.debit_minor;
                           });
    return months;
}

void show_closed(const View& view, const ClosedMonth& month, uint64_t marks, AccountingPeriod& row) {
    int64_t stored_minor = 0;
    for (auto& sum : frozen_sums(view, month)) stored_minor += sum.debit_minor;
    row.status = AccountingPeriodStatus::cerrado;
    string now = std::to_string(marks);  // a month that an earlier version closed has none
    row.changed = row.entries != month.entries() || row.debit_minor != stored_minor ||
                  meta(view.company.db, marks_key(month.period)).value_or(now) != now;
    row.entries = month.entries();
    row.debit_minor = stored_minor;
    row.closed_at = month.closed_at;
    row.closed_by = month.closed_by;
}

}  // namespace

// This month, those of the last two years that have entries, and all that were ever closed: one that is reopened must
// stay in sight, or it could not be closed again.
vector<AccountingPeriod> accounting_periods(View& view) {
    view.require("contabilidad.ver");
    auto always = view.rows<string>(
        "SELECT printf('%04d-%02d', year, month) FROM fiscal_periods UNION SELECT substr(?1, 1, 7) ORDER BY 1",
        view.today);
    string recent = period_of(add_days(view.today, -listed_days));
    string from = std::min(recent, always.front()) + "-01";
    // A clock that was put back can leave closed months ahead of today.
    string to = period_bounds(always.back()).last;

    auto months = tally(view, from, to);
    for (auto& period : always) months.try_emplace(period);
    auto closed = closed_months(view, from, to);
    vector<AccountingPeriod> periods;
    for (auto& [period, now] : months) {
        if (period < recent && !std::ranges::binary_search(always, period)) continue;
        int64_t debit = capped(now.debit_minor);
        periods.push_back({period, AccountingPeriodStatus::abierto, now.entries, debit, false, debit});
        if (auto month = std::ranges::find(closed, period, &ClosedMonth::period); month != closed.end())
            show_closed(view, *month, now.marks, periods.back());
    }
    std::ranges::reverse(periods);
    return periods;
}

vector<AccountingPeriod> close_period(Change& change, const string& period) {
    auto [first, last] = month_bounds(period);
    auto [year, month] = period_year_month(period);
    if (last >= change.today) refuse("solo se cierran meses ya terminados");
    if (year < 2000) refuse("mes no válido");
    if (is_closed(change, period)) refuse("ese mes ya está cerrado");

    Chart chart(change);
    auto entries = build_automatic_entries(change, chart, first, last);
    int64_t total = 0;  // refuses a month that could not be summed once it is stored
    for (auto& entry : entries)
        for (auto& line : entry.lines) total = add(total, line.debit_minor);
    for (auto& entry : entries) store_entry(change, chart, entry);
    change.run(
        "INSERT INTO fiscal_periods (year, month, status, closed_by, closed_at) VALUES (?1, ?2, 'cerrado', ?3, ?4)"
        " ON CONFLICT (year, month) DO UPDATE SET status = 'cerrado', closed_by = ?3, closed_at = ?4",
        year, month, change.user().id, change.now);
    keep_sums(change);
    set_meta(change.company.db, marks_key(period), std::to_string(tally(change, first, last)[period].marks));
    change.note("contabilidad.cierre", "periodo", period,
                fmt::format("Mes {} cerrado: {} asientos por {}", period, entries.size(), group_digits(total)));
    return accounting_periods(change);
}

vector<AccountingPeriod> reopen_period(Change& change, const string& period, const string& given_reason) {
    string reason = trim(given_reason);
    if (reason.empty()) refuse("escribe el motivo para reabrir el mes");
    auto [first, last] = month_bounds(period);
    auto [year, month] = period_year_month(period);
    if (!is_closed(change, period)) refuse("ese mes no está cerrado");

    change.run("UPDATE fiscal_periods SET status = 'abierto' WHERE year = ?1 AND month = ?2", year, month);
    int64_t voided =
        change.run("UPDATE journal_entries SET status = 'reversado' WHERE " FROZEN " AND entry_date BETWEEN ?1 AND ?2",
                   first, last);
    change.note("contabilidad.reapertura", "periodo", period,
                fmt::format("Mes {} reabierto ({} asientos guardados quedan sin efecto)", period, voided), reason);
    return accounting_periods(change);
}

}  // namespace orvane
