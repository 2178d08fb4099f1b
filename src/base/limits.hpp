// How large a typed figure may be. With these, sums over many years and products of two figures still fit.
#pragma once

#include "base/error.hpp"

namespace orvane {

constexpr int64_t most_money = 10'000'000'000'000;     // a price, a cost, a payment
constexpr int64_t most_total = 1'000'000'000'000'000;  // a whole document; the page still counts it to the peso
constexpr int64_t most_milli = 1'000'000'000'000;      // a quantity

// What was not given is within any bounds.
inline bool within(optional<int64_t> value, int64_t least, int64_t most) {
    return !value || (least <= *value && *value <= most);
}
inline bool is_rate(optional<int64_t> ppm) { return within(ppm, 0, 1'000'000); }

[[noreturn]] inline void out_of_range() { refuse("el monto excede el rango permitido"); }

}  // namespace orvane
