#include "areas/reports/wording.hpp"

#include "base/money.hpp"

#include <fmt/format.h>

namespace orvane {

string percent_text(int64_t ppm) {
    int64_t tenths = std::abs(mul_div(ppm, 1, 1000, Rounding::even));
    return fmt::format("{}{},{} %", ppm < 0 ? "−" : "", tenths / 10, tenths % 10);
}

}  // namespace orvane
