// How reports, alerts and insights write numbers into their sentences.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

string counted(int64_t count, string_view one, string_view many);  // 1 venta, 2 ventas
inline string days_text(int64_t days) { return counted(days, "día", "días"); }
string percent_text(int64_t ppm);
string stage_words(string code);  // en_transito is "en transito"

}  // namespace orvane
