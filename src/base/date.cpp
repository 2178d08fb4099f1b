#include "base/date.hpp"

#include "base/error.hpp"
#include "base/text.hpp"

namespace orvane {

optional<Date> parse_date(string_view text) {
    if (text.size() != 10 || text[4] != '-' || text[7] != '-') return nullopt;
    int parts[3] = {}, part = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        if (at == 4 || at == 7) {
            ++part;
        } else if (!is_digit(text[at])) {
            return nullopt;
        } else {
            parts[part] = parts[part] * 10 + (text[at] - '0');
        }
    }
    Date date{std::chrono::year(parts[0]), std::chrono::month(parts[1]), std::chrono::day(parts[2])};
    return date.ok() ? optional(date) : nullopt;
}

std::chrono::sys_days day_of(string_view text) {
    auto date = parse_date(text);
    if (!date) refuse("«{}» no es una fecha válida", text);
    return *date;
}

string date_text(Date date) {
    return fmt::format("{:04}-{:02}-{:02}", int(date.year()), unsigned(date.month()), unsigned(date.day()));
}

string dmy_date_text(string_view date, char separator) {
    if (date.size() != 10) return string(date);
    return fmt::format("{1}{0}{2}{0}{3}", separator, date.substr(8), date.substr(5, 2), date.substr(0, 4));
}

string require_date(string_view label, string_view text) {
    string trimmed = trim(text);
    if (!parse_date(trimmed)) refuse("{} no es una fecha válida", label);
    return trimmed;
}

optional<string> optional_date(string_view label, const optional<string>& text) {
    if (!text || text->empty()) return nullopt;
    return require_date(label, *text);
}

string add_days(string_view date, int days) {
    string sum = date_text(day_of(date) + std::chrono::days(days));
    if (!parse_date(sum)) refuse("«{}» no es una fecha válida", sum);  // texts of dates end with the year 9999
    return sum;
}

int days_between(string_view from, string_view to) { return (day_of(to) - day_of(from)).count(); }

}  // namespace orvane
