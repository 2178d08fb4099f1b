#pragma once

#include "store/database.hpp"

namespace orvane {

constexpr int64_t schema_version = 32;

// Brings a business's database to the current schema, each step whole or not at all. A newer one is refused.
void migrate(Database& db);

}  // namespace orvane
