#include "desktop/head_start.hpp"

#include "desktop/prefs.hpp"
#include "support.hpp"

namespace orvane {
namespace {

TEST(HeadStart, OpensTheLastBusinessAndNeverAnswersForAnother) {
    TestBusiness business;
    string last = at(business.call("create_company", R"({"name":"Última","profile":"negocio"})"), "/company/uid");
    merge_prefs(business.program.place.data_folder, {{"lastCompany", last}});
    auto names_after_opening = [&](const vector<string>& uids) {
        Program program(business.program.place, business.keys, business.shell);
        HeadStart start(program);
        start.dispatch(R"({"call":"app_info","args":{}})", [](const string&) {});
        start.dispatch(R"({"call":"launch_company","args":{}})", [](const string&) {});
        string names = program.company().name;
        for (auto& uid : uids)
            start.dispatch(fmt::format(R"({{"call":"open_company","args":{{"uid":"{}","auditLater":true}}}})", uid),
                           [&](const string& answer) {
                               names += fmt::format(" {}={}", at(json::parse(answer), "/ok/company/name"),
                                                    program.company().name);
                           });
        return names;
    };
    EXPECT_EQ(names_after_opening({last, business.uid, last}), "Última Última=Última Prueba=Prueba Última=Última");
    EXPECT_EQ(names_after_opening({business.uid, last}), "Última Prueba=Prueba Última=Última");
}

TEST(HeadStart, GivesTheHomePageAheadOnlyWhileNothingHappenedSince) {
    TestBusiness business;
    auto cash_at_start = [&](string_view between) {
        Program program(business.program.place, business.keys, business.shell);
        HeadStart start(program);
        // Another window adds $100 now: only an answer that is read afresh has them.
        business.call("create_money_account",
                      fmt::format(R"({{"input":{{"kind":"caja","name":"Caja {}","opening_minor":100}}}})", between));
        string answer;
        auto ask = [&](string_view call, string_view args = "{}") {
            start.dispatch(fmt::format(R"({{"call":"{}","args":{}}})", call, args),
                           [&](string text) { answer = text; });
        };
        ask("app_info");
        ask("launch_company");
        ask("open_company", fmt::format(R"({{"uid":"{}","auditLater":true}})", business.uid));
        if (!between.empty()) ask(between);
        ask("dashboard");
        return at(json::parse(answer), "/ok/cash_minor");
    };
    EXPECT_EQ(cash_at_start(""), "0");
    EXPECT_EQ(cash_at_start("logout"), "200");
}

}  // namespace
}  // namespace orvane
