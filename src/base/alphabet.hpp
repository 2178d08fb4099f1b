// The order in which people look for a name: Ácido among the As, Ñandú after the Ns, capitals among the small letters.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

int compare_in_spanish(string_view a, string_view b);  // below 0 when `a` comes first

}  // namespace orvane
