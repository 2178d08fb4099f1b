// The entries that are written down: manual ones at once, automatic ones when their month is closed.
#pragma once

#include "areas/accounting/chart.hpp"

namespace orvane {

// Conditions on journal_entries.
#define BY_HAND "origin IN ('manual', 'cierre') AND status <> 'propuesto'"
#define FROZEN "origin IN ('automatico', 'apertura') AND status = 'contabilizado'"

// Closing writes a month's entries one after the other and in the order of their dates, and reopening voids them all.
// So those that are in force are exactly the ids from the first to the last.
struct ClosedMonth {
    string period;
    optional<string> closed_at, closed_by;
    int64_t first_id, last_id;  // 1 and 0 when it has none
    RECORD(period, closed_at, closed_by, first_id, last_id)

    int64_t entries() const { return last_id - first_id + 1; }
};

// The closed months that those days touch, oldest first, each with its entries of those days.
vector<ClosedMonth> closed_months(const View& view, const string& from, const string& to);
bool is_closed(const View& view, string_view date);

struct StoredSum {
    string code;
    int64_t debit_minor, credit_minor, lines;
    RECORD(code, debit_minor, credit_minor, lines)
};
vector<StoredSum> frozen_sums(const View& view, const ClosedMonth& month);
void keep_sums(Change& change);  // of every closed month that has none yet

vector<JournalEntry> frozen_entries(const View& view, const ClosedMonth& month);
vector<JournalEntry> manual_entries(const View& view, const string& from, const string& to);

struct StoredEntry {
    int64_t id;
    JournalEntry entry;
};
optional<StoredEntry> find_stored_entry(const View& view, const string& uid);

// Posts the entry; its new uid.
string store_entry(Change& change, const Chart& chart, const JournalEntry& entry, optional<int64_t> reversal_of = {});

}  // namespace orvane
