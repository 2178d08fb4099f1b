// People and businesses, as the full-text indexes find them.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

// Like fts_match_terms, but a RUT is found however it is written: 12.345.678-5, 12.345.678, 123456785.
optional<string> fts_match_party(string_view typed);

}  // namespace orvane
