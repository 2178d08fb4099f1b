// The preferences of this computer, a JSON object that all windows share. The page knows what it means.
#pragma once

#include "base/record.hpp"

namespace orvane {

// What is stored, or an empty object where nothing readable is.
json::object read_prefs(const path& folder);

// Lays the change over what is stored now, so that no window undoes what another one chose.
json::object merge_prefs(const path& folder, const json::object& change);

}  // namespace orvane
