#include "desktop/head_start.hpp"

#include "desktop/prefs.hpp"
#include "support.hpp"

namespace orvane {
namespace {

TEST(HeadStart, OpensTheLastBusinessAndAnswersItsFirstQuestionsOnce) {
    TestBusiness business;
    string last = at(business.call("create_company", R"({"name":"Última","profile":"negocio"})"), "/company/uid");
    merge_prefs(business.program.place.data_folder, {{"lastCompany", last}});
    Program program(business.program.place, business.keys, business.shell);
    HeadStart start(program);
    auto ahead = [&] {
        json::value answers;
        start.ask("ahead", [&](const string& reply) { answers = json::parse(reply).at("ok"); });
        return answers;
    };
    // As the page writes them, letter by letter.
    string expected[] = {
        R"({"shell":"prefs"})",
        R"({"call":"app_info","args":{}})",
        R"({"call":"launch_company","args":{}})",
        R"({"shell":"prefs"})",
        fmt::format(R"({{"call":"open_company","args":{{"uid":"{}","auditLater":true}}}})", last),
        R"({"call":"dashboard","args":{}})",
        R"({"call":"business","args":{}})",
    };
    json::value answers = ahead();
    ASSERT_EQ(answers.as_array().size(), std::size(expected));
    for (size_t i = 0; i < std::size(expected); ++i) {
        EXPECT_EQ(answers.at(i).at(0).as_string(), expected[i]);
        EXPECT_TRUE(answers.at(i).at(1).as_object().contains("ok")) << answers.at(i);
    }
    EXPECT_EQ(program.company().name, "Última");
    EXPECT_EQ(ahead(), json::array());
}

}  // namespace
}  // namespace orvane
