#include "store/data_key.hpp"

#include "support.hpp"

namespace orvane {
namespace {

TEST(RecoveryKey, ReadsBackFromEveryLayout) {
    DataKey key = DataKey::random();
    string shown = format_recovery_key(key);
    EXPECT_THAT(shown, testing::MatchesRegex("([A-Z2-7]{4}-){12}[A-Z2-7]{3}[AQ]"));

    string blanks = shown, small = shown, joined = shown;
    std::ranges::replace(blanks, '-', ' ');
    for (char& letter : small) letter = char(tolower(letter));
    std::erase(joined, '-');
    for (string typed : {shown, blanks, small, joined, "\n «" + shown + "» "}) {
        auto read = parse_recovery_key(typed);
        ASSERT_TRUE(read) << typed;
        EXPECT_EQ(read->bytes, key.bytes) << typed;
    }
}

TEST(RecoveryKey, IsKnownByItsBytes) {
    DataKey key;
    for (size_t i = 0; i < key.bytes.size(); ++i) key.bytes[i] = (unsigned char)i;
    EXPECT_EQ(format_recovery_key(key), "AAAQ-EAYE-AUDA-OCAJ-BIFQ-YDIO-B4IB-CEQT-CQKR-MFYY-DENB-WHA5-DYPQ");
}

TEST(RecoveryKey, TextsThatAreNoneAreRefused) {
    string right(52, 'A');
    ASSERT_TRUE(parse_recovery_key(right));
    for (string typed : {string(), string(51, 'A'), string(53, 'A'), string(56, 'A'), right.replace(51, 1, "B"),
                         right.replace(51, 1, "1"), right.replace(51, 1, "0"), right.replace(51, 1, "8")})
        EXPECT_FALSE(parse_recovery_key(typed)) << typed;
}

}  // namespace
}  // namespace orvane
