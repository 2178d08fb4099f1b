// For what a view shows: a figure beyond all range stops at its end, where `checked` would cost the whole view.
#pragma once

#include "base/money.hpp"

#include <algorithm>

namespace orvane {

inline int64_t capped(Wide value) { return int64_t(std::clamp<Wide>(value, -INT64_MAX, INT64_MAX)); }

}  // namespace orvane
