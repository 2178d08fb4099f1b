// The cases worked by hand, which the page runs through as well. A code that is 0 is not listed in them, and a note is
// given by its beginning.
#include "areas/documents/kinds.hpp"
#include "areas/tax/rcv.hpp"
#include "areas/tax/tax.hpp"
#include "support.hpp"

namespace orvane {
namespace {

using namespace testing;

void expect_as_worked(const json::value& worked, Codes codes, const Notes& said) {
    SCOPED_TRACE(at(worked, "/name"));
    std::erase_if(codes, [](auto& code) { return code.second == 0; });
    EXPECT_EQ(codes, from_json<Codes>(at(worked, "/codes")));
    vector<string> notes;
    for (auto& [code, severity, text] : said.notes)
        notes.push_back(fmt::format("{} {} {}", text_of(severity), code ? std::to_string(*code) : "-", text));
    vector<Matcher<string>> beginnings;
    for (auto& note : worked.at("notes").as_array()) beginnings.push_back(StartsWith(string(note.as_string())));
    EXPECT_THAT(notes, ElementsAreArray(beginnings));
    EXPECT_EQ(said.complete, !at(worked, "/notes").contains("\"falta "));
}

TEST(TaxForms, F29AsWorkedByHand) {
    for (auto cases = shared_cases("f29"); auto& worked : cases.as_array()) {
        auto [codes, said] = f29_calculate(from_json<F29CalcInput>(at(worked, "/input")));
        expect_as_worked(worked, codes, said);
    }
    EXPECT_EQ(to_json(f29_calculate({}).codes), R"({"77":0,"89":0,"91":0,"537":0,"538":0,"547":0,"595":0})");
}

TEST(TaxForms, F22AsWorkedByHand) {
    for (auto cases = shared_cases("f22"); auto& worked : cases.as_array()) {
        auto result = f22_draft(from_json<F22Facts>(at(worked, "/input"))).result;
        expect_as_worked(worked, result.codes, result.said);
    }
    EXPECT_EQ(to_json(f22_calculate({}).codes), R"({"18":0,"20":0,"305":0,"1410":0,"1430":0,"1440":0,"1729":0})");
}

TEST(TaxForms, RegistersAsReadByHand) {
    for (auto cases = shared_cases("rcv"); auto& worked : cases.as_array()) {
        SCOPED_TRACE(at(worked, "/name"));
        if (worked.as_object().contains("refused")) {
            EXPECT_EQ(refusal([&] { parse_rcv_csv(at(worked, "/text")); }), at(worked, "/refused"));
            continue;
        }
        auto read = json::parse(to_json(parse_rcv_csv(at(worked, "/text"))));
        EXPECT_EQ(read.at("skipped"), worked.at("skipped"));
        ASSERT_EQ(read.at("rows").as_array().size(), worked.at("rows").as_array().size());
        for (size_t place = 0; auto& row : worked.at("rows").as_array()) {
            for (auto& member : row.as_object())
                EXPECT_EQ(read.at("rows").at(place).at(member.key()), member.value()) << place << " " << member.key();
            ++place;
        }
    }
}

TEST(TaxForms, TheKindThatTheUserNotedGivesTheType) {
    for (auto cases = shared_cases("sii_types"); auto& worked : cases.as_array()) {
        auto& row = worked.as_array();
        EXPECT_EQ(to_json(sii_type_of(row[0].as_string(), row[1].as_int64(), row[2].as_int64())), at(worked, "/3"))
            << row;
    }
}

}  // namespace
}  // namespace orvane
