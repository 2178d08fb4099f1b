// Two windows can show one record. A command that replaces it is told which state the page showed.
#pragma once

#include "base/error.hpp"
#include "base/text.hpp"

namespace orvane {

// Refuses when the record has changed since the moment that the page shows. Whoever names none is not asked.
inline void require_seen(const string& changed_at, const optional<string>& seen_at, string_view refusal) {
    if (given(seen_at) && *seen_at != changed_at) refuse("{}", refusal);
}

}  // namespace orvane
