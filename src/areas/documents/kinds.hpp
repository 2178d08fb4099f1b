// What the tax authority calls a document whose kind the user noted in his own words.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

optional<uint32_t> sii_type_of(string_view kind, int64_t tax, int64_t exempt);  // none for a dispatch guide
bool is_exempt_type(uint32_t sii_type);  // it bears no VAT, and the monthly form asks for none

}  // namespace orvane
