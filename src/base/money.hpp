// Whole-number arithmetic for money, quantities and rates. Nothing wraps: what does not fit is refused.
#pragma once

#include "base/prelude.hpp"

#include <algorithm>

namespace orvane {

using Wide = __int128;  // holds every product of two amounts, quantities or costs

// nearest and even: halves away from zero or to the even neighbour; up and down: away from and toward zero; floor:
// toward minus infinity.
enum class Rounding { nearest, even, up, down, floor };

Wide divide(Wide value, Wide by, Rounding rounding);
inline Wide div_round(Wide value, Wide by) { return divide(value, by, Rounding::nearest); }
int64_t checked(Wide value);  // the same number in 64 bits
// For what a view shows: a figure beyond all range stops at its end, where `checked` would cost the whole view.
inline int64_t capped(Wide value) { return int64_t(std::clamp<Wide>(value, -INT64_MAX, INT64_MAX)); }

template <class Number>
Number not_below_zero(Number value) {
    return std::max<Number>(value, 0);
}

int64_t power_of_ten(int decimals);  // how many minor units make one

// a × b ÷ c, exact until the one rounding.
int64_t mul_div(int64_t a, int64_t b, int64_t c, Rounding rounding = Rounding::nearest);
int64_t add(int64_t a, int64_t b);
int64_t multiply(int64_t a, int64_t b);

// Minor units of a currency with so many decimals, at `rate_e6` pesos a unit.
int64_t to_clp(int64_t amount_minor, int decimals, int64_t rate_e6);
// A document's amount: pesos stay, any other currency has two decimals, and without a rate it has no value.
optional<int64_t> amount_in_clp(int64_t amount_minor, string_view currency_code, optional<int64_t> rate_e6);

string group_digits(int64_t amount);                              // 10.000, −10.000
string format_pesos(int64_t amount);                              // $10.000, −$10.000
string qty_text(int64_t milli);                                   // 12500 is 12,5
string decimal_text(int64_t value, int decimals);                 // (47500, 4) is 4,75; no groups
string plural(int64_t count, string_view one, string_view many);  // 1 venta, 2.000 ventas

}  // namespace orvane
