// Every report is one plain table, which the page shows, charts and exports without knowing anything about it.
#pragma once

#include "base/money.hpp"
#include "store/company.hpp"

#include <variant>

namespace orvane {

// How a number is read: pesos (money), hundredths of the row's currency (fx), thousandths (qty), parts per million
// (pct), hundredths (ratio), or as it stands (count, days).
enum class ColumnKind { text, rut, date, month, count, money, fx, qty, pct, ratio, days };
TEXTS(ColumnKind, text, rut, date, month, int, money, fx, qty, pct, ratio, days)

ENUM(KpiTone, success, warning, danger)

struct ReportCell {
    std::variant<std::monostate, int64_t, string> value;

    ReportCell() = default;
    ReportCell(std::nullopt_t) {}
    ReportCell(std::integral auto number) : value(int64_t(number)) {}
    ReportCell(string text) : value(std::move(text)) {}
    ReportCell(const char* text) : value(string(text)) {}
    template <class T>
    ReportCell(const optional<T>& maybe) {
        if (maybe) value = *maybe;
    }

    int64_t number() const;  // 0 for what is none
};

template <>
struct TypeOf<ReportCell> {
    static const Type& get();
};

using ReportRow = vector<ReportCell>;

struct ReportColumn {
    string key, label;
    ColumnKind kind;
    RECORD(key, label, kind)
};

struct ReportKpi {
    string label;
    int64_t value;
    ColumnKind kind = ColumnKind::money;
    optional<KpiTone> tone = {};
    RECORD(label, value, kind, tone)
};

struct ReportChart {  // columns, counted from 0
    int64_t label;
    vector<int64_t> series;
    RECORD(label, series)
};

struct ReportResult {
    string id, title, description, from, to;
    bool uses_period;
    vector<ReportColumn> columns;
    vector<ReportRow> rows;
    optional<ReportRow> totals;
    vector<optional<string>> links;  // one for each row
    vector<ReportKpi> kpis;
    vector<string> notes;
    optional<ReportChart> chart;
    int64_t rows_left_out = 0;  // totals and figures count them too
    RECORD(id, title, description, from, to, uses_period, columns, rows, totals, links, kpis, notes, chart,
           rows_left_out)

    void add(ReportRow row, optional<string> link = {});
    size_t column(string_view key) const;
    int64_t sum(string_view key) const;

    // The closing row: its first cell, the sums of the named columns, and nothing elsewhere.
    void total(string first, std::initializer_list<string_view> keys);
    // One more column, worked out from two others in every row and in the closing one.
    void derive(ReportColumn made, string_view a, string_view b, const function<ReportCell(int64_t, int64_t)>& cell);
    void add_share(string_view key);  // each row's part of that column's sum
    void drop(string_view key);       // if it is there
};

// What a builder is asked for. The rights and the period have been checked.
struct ReportRequest {
    View& view;
    string from, to;
    optional<string> group;
    bool costs_visible;
    size_t shown;  // so many rows are wanted; a long report may build these alone, and counts the others
};

// Fills a result that has its names and its period already.
using ReportBuilder = void(const ReportRequest& request, ReportResult& report);

// a × b ÷ c; none when c is 0. A figure beyond all range stops at its end: it must not cost the whole view.
optional<int64_t> scaled(int64_t a, int64_t b, int64_t c, Rounding rounding = Rounding::nearest);
inline optional<int64_t> ratio_ppm(int64_t part, int64_t whole) { return scaled(part, 1'000'000, whole); }
inline optional<int64_t> truncated_ppm(int64_t part, int64_t whole) {
    return scaled(part, 1'000'000, whole, Rounding::down);
}

}  // namespace orvane
