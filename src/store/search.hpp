// How the user finds records: by what he types, and by their place in a list.
#pragma once

#include "base/prelude.hpp"

struct sqlite3;

namespace orvane {

// What is typed to narrow a list: each of its words must be in the text, whatever their case and accents. A number is
// found without its zeros too: "VEN-12" finds VEN-000012.
class Typed {
public:
    explicit Typed(string_view text);
    bool is_in(string_view text) const;

private:
    vector<string> words_;
};

// Gives SQL the same search: finds(?1, number, name, …).
void add_search_function(sqlite3* db);

// Gives SQL the order of every list of names: ORDER BY name COLLATE spanish. No index may use it, since the order comes
// from the system's library and a stored one would count as damaged after an update.
void add_name_order(sqlite3* db);

// Like fts_match_terms, but a RUT is found however it is written: 12.345.678-5, 12.345.678, 123456785.
optional<string> fts_match_party(string_view typed);

}  // namespace orvane
