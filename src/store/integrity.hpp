// Whether a business's database is whole, and how much is in it.
#pragma once

#include "store/database.hpp"

namespace orvane {

void check_integrity(Database& db);             // refuses with the list of all problems
map<string, int64_t> count_rows(Database& db);  // of every table but the engine's own and the search indexes

}  // namespace orvane
