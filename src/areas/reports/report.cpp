#include "areas/reports/report.hpp"

#include "base/money.hpp"

#include <algorithm>

namespace orvane {

int64_t ReportCell::number() const {
    auto* number = std::get_if<int64_t>(&value);
    return number ? *number : 0;
}

static void write_cell(const void* from, string& to) {
    auto& value = static_cast<const ReportCell*>(from)->value;
    if (auto* number = std::get_if<int64_t>(&value)) Described::write_integer(*number, to);
    else if (auto* text = std::get_if<string>(&value)) write_text(*text, to);
    else to += "null";
}

const Type& TypeOf<ReportCell>::get() {
    static const Type type{.write = write_cell,
                           .describe = [](Describer& page) { page.text = "number | string | null"; }};
    return type;
}

void ReportResult::add(ReportRow row, optional<string> link) {
    rows.push_back(std::move(row));
    links.push_back(std::move(link));
}

size_t ReportResult::column(string_view key) const {
    return std::ranges::find(columns, key, &ReportColumn::key) - columns.begin();
}

int64_t ReportResult::sum(string_view key) const {
    size_t at = column(key);
    Wide sum = 0;
    for (auto& row : rows) sum += row.at(at).number();
    return capped(sum);
}

void ReportResult::total(string first, std::initializer_list<string_view> keys) {
    totals.emplace(columns.size()).front() = std::move(first);
    for (auto key : keys) totals->at(column(key)) = sum(key);
}

void ReportResult::derive(ReportColumn made, string_view a, string_view b,
                          const function<ReportCell(int64_t, int64_t)>& cell) {
    auto extend = [&, a = column(a), b = column(b)](ReportRow& row) {
        row.push_back(cell(row.at(a).number(), row.at(b).number()));
    };
    std::ranges::for_each(rows, extend);
    if (totals) extend(*totals);
    columns.push_back(std::move(made));
}

void ReportResult::add_share(string_view key) {
    derive({"part", "Participación", ColumnKind::pct}, key, key,
           [whole = sum(key)](int64_t part, int64_t) { return ratio_ppm(part, whole); });
}

void ReportResult::drop(string_view key) {
    size_t at = column(key);
    if (at == columns.size()) return;
    columns.erase(columns.begin() + at);
    for (auto& row : rows) row.erase(row.begin() + at);
    if (totals) totals->erase(totals->begin() + at);
}

optional<int64_t> scaled(int64_t a, int64_t b, int64_t c, Rounding rounding) {
    if (c == 0) return nullopt;
    return capped(divide(Wide(a) * b, c, rounding));
}

}  // namespace orvane
