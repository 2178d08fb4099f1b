// The one source of random bytes, and the names made from them.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

void fill_random(span<unsigned char> bytes);
string new_uid();  // a version 7 UUID: sorts by the time of its making
string hex(span<const unsigned char> bytes);

}  // namespace orvane
