// What a business knows of itself: its uid, name and profile, and the last number of each series.
#pragma once

#include "store/database.hpp"

namespace orvane {

inline optional<string> meta(Database& db, string_view key) {
    return db.row<string>("SELECT value FROM app_meta WHERE key = ?1", key);
}

inline void set_meta(Database& db, string_view key, string_view value) {
    db.run("INSERT INTO app_meta (key, value) VALUES (?1, ?2) ON CONFLICT (key) DO UPDATE SET value = ?2", key, value);
}

}  // namespace orvane
