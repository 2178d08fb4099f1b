#include "support.hpp"

namespace orvane {
namespace {

// The owner works in one window, and Camila is signed in at a second one.
struct SecondWindow : testing::Test, TestBusiness {
    Program second{program.place, keys, shell};
    string camila;

    SecondWindow() {
        call("set_password", fmt::format(R"({{"uid":"{}","password":"secreta1"}})", program.company().user->uid));
        camila = at(
            call("create_user",
                 R"({"input":{"username":"camila","display_name":"Camila","roles":["admin"],"password":"secreta2"}})"),
            "/uid");
        tries("open_company", fmt::format(R"({{"uid":"{}"}})", uid));
        tries("login", R"({"username":"camila","password":"secreta2"})");
    }
    string tries(string_view name, string_view args = "{}") {  // "ok", or the code of the refusal
        json::value answer;
        dispatch(second, fmt::format(R"({{"call":"{}","args":{}}})", name, args),
                 [&](const string& text) { answer = json::parse(text); });
        return answer.as_object().contains("ok") ? "ok" : at(answer, "/refused/code");
    }
    string making_her(string_view role, bool active) {
        return fmt::format(R"({{"uid":"{}","patch":{{"display_name":"Camila","is_active":{},"roles":["{}"]}}}})",
                           camila, active, role);
    }
};

TEST_F(SecondWindow, LosesARightAtOnce) {
    EXPECT_EQ(tries("list_users"), "ok");
    call("update_user", making_her("ventas", true));
    EXPECT_EQ(tries("update_user", making_her("dueno", true)), "sin_permiso");
    EXPECT_EQ(tries("list_quotes"), "ok");
    call("update_role_permissions", R"({"role":"ventas","permissions":[]})");
    EXPECT_EQ(tries("list_quotes"), "sin_permiso");
}

TEST_F(SecondWindow, SignsOutWhoWasDeactivated) {
    call("update_user", making_her("admin", false));
    EXPECT_EQ(tries("create_user", R"({"input":{"username":"otra","display_name":"Otra","roles":["dueno"]}})"),
              "inicio_sesion");
    EXPECT_EQ(tries("update_user", making_her("dueno", true)), "inicio_sesion");
    EXPECT_EQ(tries("logout"), "ok");
    EXPECT_EQ(tries("login", R"({"username":"dueno","password":"secreta1"})"), "ok");
}

TEST_F(SecondWindow, KeepsHerRightsWhenAListOfThemIsRefused) {
    auto granting = [&](string_view rights) {
        return refused("update_role_permissions", fmt::format(R"({{"role":"ventas","permissions":{}}})", rights));
    };
    EXPECT_EQ(granting(R"(["ventas.ver","ventas.ver"])"), "Permiso repetido: ventas.ver");
    EXPECT_EQ(granting(R"(["ventas.volar"])"), "Permiso desconocido: ventas.volar");
    EXPECT_EQ(refused("update_user", making_her(R"(caja","caja)", true)), "Hay un rol repetido");
    EXPECT_EQ(tries("list_users"), "ok");
}

}  // namespace
}  // namespace orvane
