#include "other_window.hpp"

namespace orvane {
namespace {

// One new business, open in both.
struct TwoWindows : testing::Test {
    TemporaryFolder temporary;
    OtherWindow first{temporary.folder}, second{temporary.folder};
    json::value created =
        json::parse(first.call(R"({"call":"create_company","args":{"name":"A","profile":"negocio"}})"));
    string open = fmt::format(R"({{"call":"open_company","args":{{"uid":"{}"}}}})", at(created, "/ok/company/uid"));

    TwoWindows() {
        for (auto* window : {&first, &second}) EXPECT_THAT(window->call(open), testing::StartsWith("{\"ok\""));
    }
};

TEST_F(TwoWindows, TakeNumbersAndAuditEntriesInTurn) {
    constexpr int rounds = 50;
    auto rate = [](int round, int day) {
        return fmt::format(R"({{"call":"set_rate","args":{{"currency":"USD","date":"20{:02}-01-{:02}","rateE6":1}}}})",
                           round, day);
    };
    for (int round = 0; round < rounds; ++round) first.ask(rate(round, 1)), second.ask(rate(round, 2));
    for (int round = 0; round < rounds; ++round)
        for (auto* window : {&first, &second}) EXPECT_EQ(window->answer(), R"({"ok":null})");
    for (auto* window : {&first, &second})
        EXPECT_EQ(window->call(R"({"call":"verify_audit"})"), R"({"ok":{"entries":101,"ok":true,"broken_at":null}})");
}

TEST_F(TwoWindows, ABusyBusinessIsNoWrongKeyAndCanBeUsedAgain) {
    string rate = R"({"call":"set_rate","args":{"currency":"USD","date":"2025-01-01","rateE6":1}})";
    first.call(R"({"sql":"BEGIN IMMEDIATE"})");
    EXPECT_THAT(second.call(open), testing::StartsWith("{\"ok\""));  // reading waits for nobody
    second.call(R"({"sql":"PRAGMA busy_timeout = 50"})");
    EXPECT_EQ(second.call(rate),
              R"({"refused":{"code":"base_de_datos","message":"Error de base de datos: )"
              R"(otra ventana u otro programa la está usando; espera un momento y vuelve a intentar"}})");
    first.call(R"({"sql":"COMMIT"})");
    EXPECT_EQ(second.call(rate), R"({"ok":null})");
}

TEST_F(TwoWindows, KeepEachOthersChangesOfTheProfile) {
    first.call(R"({"call":"update_business","args":{"patch":{"name":"Ahora","profile":"empresa"}}})");
    json::value changed = json::parse(second.call(R"({"call":"update_business","args":{"patch":{"accent":"azul"}}})"));
    EXPECT_EQ(at(changed, "/ok/name") + " " + at(changed, "/ok/profile"), "Ahora empresa");
}

TEST(AWindow, WhoseFileWasReplacedTakesNoMoreChangesAndLeavesTheNewOneWhole) {
    TemporaryFolder temporary;
    const path earlier = temporary.folder / "earlier";
    path file;
    string open;
    auto rate = [](int day) {
        return fmt::format(R"({{"call":"set_rate","args":{{"currency":"USD","date":"2025-01-0{}","rateE6":1}}}})", day);
    };
    {
        OtherWindow window(temporary.folder);
        auto created = json::parse(window.call(R"({"call":"create_company","args":{"name":"A","profile":"negocio"}})"));
        string uid = at(created, "/ok/company/uid");
        open = fmt::format(R"({{"call":"open_company","args":{{"uid":"{}"}}}})", uid);
        for (auto& entry : std::filesystem::recursive_directory_iterator(temporary.folder))
            if (entry.path().filename() == "company.db") file = entry.path();
        window.call(open), window.call(rate(1));
    }
    for (bool tries : {true, false}) {
        copy_file(file, earlier);
        OtherWindow window(temporary.folder);
        window.call(open), window.call(rate(2));
        rename(earlier, file);
        string answer = tries ? window.call(rate(3)) : "";
        EXPECT_EQ(answer.contains("cierra todas sus ventanas"), tries) << answer;
    }
    OtherWindow window(temporary.folder);
    window.call(open);
    EXPECT_EQ(window.call(R"({"call":"verify_audit"})"), R"({"ok":{"entries":2,"ok":true,"broken_at":null}})");
    EXPECT_EQ(window.call(R"({"sql":"PRAGMA integrity_check"})"), R"({"ok":[["ok"]]})");

    copy_file(file, earlier);
    rename(earlier, file);
    {
        OtherWindow next(temporary.folder);
        next.call(open), next.call(rate(4));
        EXPECT_THAT(window.call(rate(5)), testing::HasSubstr("cierra todas sus ventanas"));
        next.kill();
    }
    OtherWindow last(temporary.folder);
    last.call(open);
    EXPECT_EQ(last.call(R"({"sql":"SELECT max(rate_date) FROM exchange_rates"})"), R"({"ok":[["2025-01-04"]]})");
}

}  // namespace
}  // namespace orvane
