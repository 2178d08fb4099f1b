#pragma once

#include "base/prelude.hpp"

#include <fmt/format.h>

namespace orvane {

// 1 venta, 2 ventas
inline string counted(int64_t count, string_view one, string_view many) {
    return fmt::format("{} {}", count, count == 1 ? one : many);
}

}  // namespace orvane
