#include "store/search.hpp"

#include "base/error.hpp"
#include "base/rut.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

bool is_digit(char byte) { return '0' <= byte && byte <= '9'; }

string without_points_in_numbers(string_view text) {
    string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        bool inside = text[i] == '.' && i > 0 && i + 1 < text.size() && is_digit(text[i - 1]) && is_digit(text[i + 1]);
        if (!inside) plain += text[i];
    }
    return plain;
}

optional<string> stored_rut(string_view typed) {
    try {
        return normalize_rut(typed).text();
    } catch (const Error&) { return nullopt; }
}

}  // namespace

optional<string> fts_match_party(string_view typed) {
    vector<string> ways;
    auto add = [&](const optional<string>& terms) {
        string way = '(' + terms.value_or("") + ')';
        if (terms && !std::ranges::count(ways, way)) ways.push_back(way);
    };
    add(fts_match_terms(typed));
    add(fts_match_terms(without_points_in_numbers(typed)));
    if (auto rut = stored_rut(typed)) add(fts_match_terms(*rut));
    return ways.empty() ? nullopt : optional(join(ways, " OR "));
}

}  // namespace orvane
