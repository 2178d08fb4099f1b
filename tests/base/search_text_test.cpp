#include "base/text.hpp"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(SearchText, EveryWordIsTheBeginningOfOne) {
    EXPECT_EQ(fts_match_terms("  silla   mad\" "), R"("silla"* "mad"*)");
    EXPECT_EQ(fts_match_terms("a OR b-*"), R"("a"* "OR"* "b-*"*)");
    EXPECT_EQ(fts_match_terms(string_view("a\0b \0", 5)), R"("ab"*)");
    for (auto empty : {"", " \t ", "\" \"\""}) EXPECT_EQ(fts_match_terms(empty), std::nullopt) << empty;
}

TEST(SearchText, NamesAreComparedByTheirLettersAndDigits) {
    EXPECT_EQ(normalize_match_text("  Guía de  Despacho (N° 5) "), "guia de despacho n 5");
    EXPECT_EQ(normalize_match_text("ÑANDÚ/São João"), "nandu são joão");
    EXPECT_EQ(normalize_match_text("¡!—"), "");
}

}  // namespace
}  // namespace orvane
