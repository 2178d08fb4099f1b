// How reports, alerts and insights write numbers and dates into their sentences.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

string counted(int64_t count, string_view one, string_view many);  // 1 venta, 2 ventas
inline string days_text(int64_t days) { return counted(days, "día", "días"); }
string percent_text(int64_t ppm);        // 25,0 %
string dmy_date_text(string_view date);  // 14-03-2025
string stage_words(string code);         // en_transito is "en transito"

}  // namespace orvane
