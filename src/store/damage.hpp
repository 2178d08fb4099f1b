// A page that does not decrypt spoils its connection for good. The engine goes on with zeros in its place, and from
// then on answers "SQL logic error" or "out of memory" to anything. So the connection is asked, and one that has met
// damage is replaced.
#pragma once

#include "store/database.hpp"

namespace orvane {

bool met_damage(sqlite3* db);
[[noreturn]] void damaged_file();

inline void require_undamaged(const Database& db) {
    if (met_damage(db.handle())) damaged_file();
}

}  // namespace orvane
