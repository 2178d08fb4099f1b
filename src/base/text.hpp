// Text is UTF-8. Whatever must know Unicode goes through here.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

string valid_text(string_view bytes);  // what is no UTF-8 becomes U+FFFD
string trim(string_view text);         // white space of every kind, at both ends
size_t count_chars(string_view text);
string first_chars(string_view text, size_t most);
string lower(string_view text);
string upper(string_view text);
string upper_first(string_view text);
string fold(string_view text);  // for comparing: lower case, no accents, single blanks, trimmed
// Letters and digits alone, for comparing names with what banks and people write.
string normalize_match_text(string_view text);
vector<string> words(string_view text);
optional<string> fts_match_terms(string_view query);  // every word as the beginning of one; none when there is no word
vector<string> split(string_view text, char separator);
string join(const vector<string>& texts, string_view separator);

inline bool is_digit(char byte) { return '0' <= byte && byte <= '9'; }

// An empty date or uid counts as none.
inline bool given(const optional<string>& text) { return text && !text->empty(); }

// The field checks of every form. The label comes with its article: "la nota".
string require_name(string_view name);
string require_void_reason(string_view reason);
string require_text(string_view text, size_t most, string_view refusal);  // trimmed; one refusal for empty and too long
optional<string> optional_text(const optional<string>& value, size_t most, string_view label);
optional<string> trimmed(const optional<string>& text);  // a blank one is none

string sanitize_file_name(string_view text);  // "Cliente" when nothing usable is left

}  // namespace orvane
