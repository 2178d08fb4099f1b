#include "areas/reports/wording.hpp"

#include "base/money.hpp"

#include <fmt/format.h>

#include <algorithm>

namespace orvane {

string counted(int64_t count, string_view one, string_view many) {
    return fmt::format("{} {}", count, count == 1 ? one : many);
}

string percent_text(int64_t ppm) {
    int64_t tenths = std::abs(mul_div(ppm, 1, 1000, Rounding::even));
    return fmt::format("{}{},{} %", ppm < 0 ? "-" : "", tenths / 10, tenths % 10);
}

string dmy_date_text(string_view date) {
    if (date.size() != 10) return string(date);
    return fmt::format("{}-{}-{}", date.substr(8), date.substr(5, 2), date.substr(0, 4));
}

string stage_words(string code) {
    std::ranges::replace(code, '_', ' ');
    return code;
}

}  // namespace orvane
