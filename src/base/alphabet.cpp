#include "base/alphabet.hpp"

#include <unicode/coll.h>

#include <memory>

namespace orvane {

int compare_in_spanish(string_view a, string_view b) {
    UErrorCode status = U_ZERO_ERROR;
    static const std::unique_ptr<const icu::Collator> spanish(icu::Collator::createInstance("es", status));
    return spanish->compareUTF8(a, b, status);
}

}  // namespace orvane
