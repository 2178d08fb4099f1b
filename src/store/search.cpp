#include "store/search.hpp"

#include "base/alphabet.hpp"
#include "base/error.hpp"
#include "base/rut.hpp"
#include "base/text.hpp"

#include <sqlite3.h>

#include <algorithm>

namespace orvane {
namespace {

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

string_view text_in(sqlite3_value* value) {
    auto* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
    return text ? string_view(text, size_t(sqlite3_value_bytes(value))) : "";
}

string without_padding(string text) {
    for (size_t at = 0; (at = text.find("-0", at)) != string::npos;) {
        size_t end = ++at;
        while (text[end] == '0' && is_digit(text[end + 1])) ++end;
        text.erase(at, end - at);
    }
    return text;
}

void finds(sqlite3_context* call, int count, sqlite3_value** values) {
    auto* kept = static_cast<string*>(sqlite3_get_auxdata(call, 0));  // folded once for all rows
    auto fresh = kept ? nullptr : std::make_unique<string>(fold(text_in(values[0])));
    const string& typed = kept ? *kept : *fresh;
    bool numbered = typed.contains('-');
    auto holds = [&](sqlite3_value* value) {
        string text = fold(text_in(value));
        return text.contains(typed) || (numbered && without_padding(std::move(text)).contains(typed));
    };
    sqlite3_result_int(call, typed.empty() || std::any_of(values + 1, values + count, holds));
    if (fresh) sqlite3_set_auxdata(call, 0, fresh.release(), [](void* text) { delete static_cast<string*>(text); });
}

}  // namespace

void add_search_function(sqlite3* db) {
    sqlite3_create_function(db, "finds", -1, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, finds, nullptr, nullptr);
}

void add_name_order(sqlite3* db) {
    sqlite3_create_collation(db, "spanish", SQLITE_UTF8, nullptr,
                             [](void*, int a_size, const void* a, int b_size, const void* b) {
                                 return compare_in_spanish({static_cast<const char*>(a), size_t(a_size)},
                                                           {static_cast<const char*>(b), size_t(b_size)});
                             });
}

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
