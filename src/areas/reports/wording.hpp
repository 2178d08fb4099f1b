// How reports, alerts and insights write numbers into their sentences.
#pragma once

#include "base/money.hpp"

namespace orvane {

inline string days_text(int64_t days) { return plural(days, "día", "días"); }
string percent_text(int64_t ppm);

}  // namespace orvane
