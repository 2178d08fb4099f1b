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
        string names = program.company().name;
        for (auto& uid : uids)
            start.dispatch(
                fmt::format(R"({{"call":"open_company","args":{{"uid":"{}"}}}})", uid), [&](const string& answer) {
                    names += fmt::format(" {}={}", at(json::parse(answer), "/ok/company/name"), program.company().name);
                });
        return names;
    };
    EXPECT_EQ(names_after_opening({last, business.uid, last}), "Última Última=Última Prueba=Prueba Última=Última");
    EXPECT_EQ(names_after_opening({business.uid, last}), "Última Prueba=Prueba Última=Última");
}

}  // namespace
}  // namespace orvane
