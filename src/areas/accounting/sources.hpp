// No document writes an entry when it is recorded: the entries follow from the documents whenever they are asked for.
#pragma once

#include "areas/accounting/chart.hpp"

namespace orvane {

struct PostedLine {
    const LedgerAccount* account;
    int64_t debit_minor, credit_minor;
    optional<string_view> memo;
};

// The entries of the documents dated from one day to another, by date and key.
vector<JournalEntry> build_automatic_entries(const View& view, const Chart& chart, const string& from,
                                             const string& to);

// Only their dates, documents' ids and lines, in no order. For summing: it reads no names and builds nothing.
using PostingVisit = function<void(string_view date, int64_t document, span<const PostedLine> lines)>;
void each_automatic_posting(const View& view, const Chart& chart, const string& from, const string& to,
                            const PostingVisit& visit);

}  // namespace orvane
