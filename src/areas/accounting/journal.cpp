#include "areas/accounting/journal.hpp"

#include "areas/accounting/sources.hpp"
#include "areas/accounting/stored.hpp"
#include "base/date.hpp"
#include "base/month.hpp"

#include <unordered_map>

namespace orvane {
namespace {

struct Days {
    string from, to;
};

// What the closed months leave of those days. Only there are documents looked at.
vector<Days> open_days(const vector<ClosedMonth>& closed, string from, const string& to) {
    vector<Days> open;
    for (auto& month : closed) {
        string first = month.period + "-01";
        if (from < first) open.push_back({from, add_days(first, -1)});
        from = add_months(month.period, 1) + "-01";
    }
    if (from <= to) open.push_back({from, to});
    return open;
}

#define LIVE_BY_HAND BY_HAND " AND entry_date BETWEEN ?1 AND ?2 AND (status = 'contabilizado' OR origin = 'manual')"

vector<StoredSum> manual_lines(const View& view, const string& from, const string& to) {
    return view.rows<StoredSum>(
        "SELECT a.code, l.debit_minor, l.credit_minor, 1 FROM journal_entries e"
        " CROSS JOIN journal_entry_lines l ON l.journal_entry_id = e.id"
        " JOIN accounting_accounts a ON a.id = l.account_id"
        " WHERE " LIVE_BY_HAND,
        from, to);
}

}  // namespace

vector<JournalEntry> load_journal(const View& view, const string& from, const string& to) {
    Chart chart(view);
    auto closed = closed_months(view, from, to);
    vector<JournalEntry> entries;
    auto append = [&](vector<JournalEntry> more) { std::ranges::move(more, std::back_inserter(entries)); };
    for (auto& days : open_days(closed, from, to)) append(build_automatic_entries(view, chart, days.from, days.to));
    for (auto& month : closed) append(frozen_entries(view, month));
    append(manual_entries(view, from, to));
    std::ranges::stable_sort(entries, {}, [](auto& entry) { return std::tie(entry.date, entry.reference); });
    return entries;
}

JournalSums journal_sums(const View& view, const string& from, const string& to) {
    Chart chart(view);
    auto closed = closed_months(view, from, to);
    struct Total {
        Wide debit_minor = 0, credit_minor = 0;
        int64_t lines = 0;
    };
    std::unordered_map<const LedgerAccount*, Total> totals;
    auto add = [&](const LedgerAccount* account, auto& sum, int64_t lines = 1) {
        auto& total = totals[account];
        total.debit_minor += sum.debit_minor;
        total.credit_minor += sum.credit_minor;
        total.lines += lines;
    };
    JournalSums sums{view.value<int64_t>("SELECT count(*) FROM journal_entries WHERE " LIVE_BY_HAND, from, to)};
    for (auto& line : manual_lines(view, from, to)) add(chart.find(line.code), line, line.lines);
    for (auto& days : open_days(closed, from, to))
        each_automatic_posting(view, chart, days.from, days.to,
                               [&](string_view, int64_t, span<const PostedLine> lines) {
                                   ++sums.entries;
                                   for (auto& line : lines) add(line.account, line);
                               });
    for (auto& month : closed) {
        sums.entries += month.entries();
        for (auto& sum : frozen_sums(view, month)) add(chart.find(sum.code), sum, sum.lines);
    }
    for (auto& [account, total] : totals)
        sums.accounts.push_back({*account, total.debit_minor, total.credit_minor, total.lines});
    std::ranges::sort(sums.accounts, {}, [](auto& sum) { return string_view(sum.account.code); });
    return sums;
}

vector<JournalEntry> journal(View& view, const string& from, const string& to) {
    string first = require_date("la fecha «desde»", from), last = require_date("la fecha «hasta»", to);
    if (first > last) refuse("la fecha «desde» es posterior a «hasta»");
    return load_journal(view, first, last);
}

}  // namespace orvane
