// Whole-number arithmetic for money, quantities and rates. Nothing wraps: what does not fit is refused.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

using Wide = __int128;  // holds every product of two amounts, quantities or costs

enum class Rounding {
    nearest,
    even,
    up,
    down
};  // nearest and even: halves away from zero or to the even neighbour; up and down: away from and toward zero

Wide divide(Wide value, Wide by, Rounding rounding);

// a × b ÷ c, exact until the one rounding.
int64_t mul_div(int64_t a, int64_t b, int64_t c, Rounding rounding = Rounding::nearest);
int64_t add(int64_t a, int64_t b);
int64_t multiply(int64_t a, int64_t b);

string group_digits(int64_t amount);  // 10.000
string format_pesos(int64_t amount);  // $10.000, -$10.000
string qty_text(int64_t milli);       // 12500 is 12,5

}  // namespace orvane
