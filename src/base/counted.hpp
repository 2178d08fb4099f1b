#pragma once

#include "base/money.hpp"

#include <fmt/format.h>

namespace orvane {

// 1 venta, 2.000 ventas
inline string counted(int64_t count, string_view one, string_view many) {
    return fmt::format("{} {}", group_digits(count), count == 1 ? one : many);
}

}  // namespace orvane
