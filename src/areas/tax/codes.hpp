// What both tax forms are made of: amounts of pesos under the codes of their boxes.
#pragma once

#include "base/limits.hpp"
#include "base/money.hpp"
#include "base/notes.hpp"

#include <algorithm>
#include <charconv>

namespace orvane {

constexpr int64_t most_pesos = 1'000'000'000'000;  // of anything typed into a form or read from a register

inline bool within_pesos(int64_t amount) { return within(amount, -most_pesos, most_pesos); }

using Codes = map<uint32_t, int64_t>;

// A form is added up in 128 bits and capped at the end: no document, however absurd, keeps a draft from showing.
using Sums = map<uint32_t, Wide>;

inline Wide at_rate(Wide amount, int64_t rate_ppm) { return div_round(amount * rate_ppm, 1'000'000); }

// Digits alone, with or without a plus sign.
inline optional<uint32_t> parse_unsigned(string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    uint32_t number;
    auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    return error == std::errc() && end == text.end() ? optional(number) : nullopt;
}

// Amounts as they are typed and stored, under the text of their code. A key that is no number is left out.
inline Codes by_code(const map<string, int64_t>& typed) {
    Codes codes;
    for (auto& [key, amount] : typed)
        if (auto code = parse_unsigned(key)) codes[*code] = amount;
    return codes;
}

}  // namespace orvane
