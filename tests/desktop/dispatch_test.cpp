#include "support.hpp"

namespace orvane {
namespace {

string answer(TestProgram& test, string_view message) {
    string text;
    dispatch(test.program, message, [&](string reply) { text = std::move(reply); });
    return text;
}

TEST(Dispatch, UnreadableCallsAreRefusedWithAPlainTextBeforeAnythingElse) {
    TestProgram test;  // no business is open, and none of these gets as far as noticing it
    struct {
        string message, refused;
    } cases[] = {
        {R"({"call":"Login"})", "Command Login not found"},
        {R"({"call":"login "})", "Command login  not found"},
        {R"({"call":"open_company"})",
         "invalid args `uid` for command `open_company`: command open_company missing required key uid"},
        {R"({"call":"login","args":{"username":"a"}})",
         "invalid args `password` for command `login`: command login missing required key password"},
        {R"({"call":"login","args":{"password":5,"username":null}})",
         "invalid args `username` for command `login`: invalid type: null, expected a string"},
        {R"({"call":"set_rate","args":{"currency":"USD","date":"x","rateE6":812.5}})",
         "invalid args `rateE6` for command `set_rate`: invalid type: floating point `812.5`, expected i64"},
        {R"({"call":"set_rate","args":{"currency":"USD","date":"x","rateE6":9223372036854775808}})",
         "invalid args `rateE6` for command `set_rate`: invalid value: integer `9223372036854775808`, expected i64"},
        {R"({"call":"audit_log","args":{"query":"","beforeId":"1"}})",
         R"(invalid args `beforeId` for command `audit_log`: invalid type: string "1", expected i64)"},
        {R"({"call":"create_company","args":{"name":"a","profile":"pyme"}})",
         "invalid args `profile` for command `create_company`:"
         " unknown variant `pyme`, expected one of `emprendedor`, `negocio`, `empresa`"},
    };
    for (auto& [message, refused] : cases) {
        string expected = "{\"refused\":";
        write_text(refused, expected);
        EXPECT_EQ(answer(test, message), expected + "}");
    }
}

TEST(Dispatch, RefusalsCarryACodeAndAMessage) {
    TestBusiness business;
    EXPECT_EQ(answer(business, R"({"call":"open_company","args":{"uid":"x"}})"),
              R"({"refused":{"code":"no_encontrado","message":"No se encontró la empresa"}})");
    business.hold_only({"ventas.ver"});
    EXPECT_EQ(answer(business, R"({"call":"audit_log","args":{"query":"","beforeId":null}})"),
              R"({"refused":{"code":"sin_permiso","message":"No tienes permiso para ver la auditoría"}})");
    business.program.company().user.reset();
    EXPECT_EQ(answer(business, R"({"call":"audit_log","args":{"query":""}})"),
              R"({"refused":{"code":"inicio_sesion","message":"Inicia sesión para continuar"}})");
    TestProgram nothing_open;
    for (string_view name : {"session_info", "business", "security", "verify_audit", "logout"})
        EXPECT_EQ(answer(nothing_open, fmt::format(R"({{"call":"{}"}})", name)),
                  R"({"refused":{"code":"interno","message":"no hay un negocio abierto"}})");
}

TEST(Dispatch, EveryCommandHasANameOfItsOwn) {
    std::set<string_view> names;
    for (auto& command : all_commands()) EXPECT_TRUE(names.insert(command.name).second) << command.name;
}

TEST(Window, TitlesAreCutByCharacters) {
    TestProgram test;
    string title;
    for (int i = 0; i < 150; ++i) title += "ñ";
    test.call("set_window_title", fmt::format(R"({{"title":"{}"}})", title));
    EXPECT_EQ(test.shell.titles, vector<string>{title.substr(0, 240)});
}

}  // namespace
}  // namespace orvane
