// The 32 random bytes that encrypt everything of one business, and the text in which a person keeps them.
#pragma once

#include "base/prelude.hpp"

#include <array>

namespace orvane {

class DataKey {  // forgets its bytes when it goes
public:
    DataKey() { bytes.fill(0); }
    DataKey(const DataKey&) = default;
    DataKey& operator=(const DataKey&) = default;
    ~DataKey();

    static DataKey random();
    std::array<unsigned char, 32> bytes;
};

string format_recovery_key(const DataKey& key);           // base32 in groups of four: ABCD-EF23-…
optional<DataKey> parse_recovery_key(string_view typed);  // lenient about layout, strict about content

}  // namespace orvane
