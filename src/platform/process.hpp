#pragma once

#include "base/prelude.hpp"

namespace orvane {

// Starts this program once more, as a process that lives on its own.
void start_another(const vector<string>& arguments);

}  // namespace orvane
