#include "areas/security/passwords.hpp"
#include "base/text.hpp"
#include "support.hpp"

namespace orvane {
namespace {

TEST(Sessions, FiveWrongPasswordsLockForFiveMinutes) {
    TestBusiness business;
    business.db().run("UPDATE users SET password_hash = ?1", hash_password("caballo azul"));
    EXPECT_EQ(at(business.call("logout"), "/login_required"), "true");
    EXPECT_EQ(business.refused("audit_log", R"({"query":""})"), "Inicia sesión para continuar");

    auto login = [&](string_view time, string_view password) {
        stop_clock(*parse_time(fmt::format("2025-03-14T{}Z", time)));
        auto answer = business.reply("login", fmt::format(R"({{"username":" DUENO ","password":"{}"}})", password));
        return answer.as_object().contains("ok") ? "adentro" : at(answer, "/refused/message");
    };
    for (int i = 0; i < 5; ++i) EXPECT_EQ(login("10:00:40", "otra cosa"), "Usuario o contraseña incorrectos");
    EXPECT_EQ(login("10:03:00", "caballo azul"), "Demasiados intentos fallidos: espera 3 minutos y vuelve a intentar");
    EXPECT_EQ(login("10:05:40", "caballo azul"), "adentro");
    EXPECT_EQ(business.value<int64_t>("SELECT failed_attempts FROM users"), 0);
    EXPECT_EQ(business.value<int64_t>("SELECT count(*) FROM audit_log WHERE action = 'sesion.fallida'"), 5);
}

TEST(Sessions, TheRecoveryKeyGivesAnOwnerANewPassword) {
    TestBusiness business;
    business.ask("set_password", {{"uid", business.program.company().user->uid}, {"password", "caballo azul"}});
    json::object seller = {{"username", "camila"}, {"display_name", "Camila"}, {"roles", json::array{"ventas"}}};
    seller["password"] = "gato rojo";
    business.ask("create_user", {{"input", seller}});
    business.call("logout");

    const string key = format_recovery_key(business.program.company().key), other(key.size(), 'A');
    auto recover = [&](string_view username, const string& recovery, string_view password = "perro verde") {
        auto answer = business.reply(
            "recover_password",
            json::serialize(json::object{{"username", username}, {"recovery", recovery}, {"password", password}}));
        return answer.as_object().contains("ok") ? at(answer, "/ok/user/username") : at(answer, "/refused/message");
    };
    auto login = [&](string_view password) {
        auto answer =
            business.reply("login", json::serialize(json::object{{"username", "dueno"}, {"password", password}}));
        return answer.as_object().contains("ok") ? "adentro" : at(answer, "/refused/message");
    };
    EXPECT_EQ(recover("camila", key),
              "Solo un Dueño o Administrador puede usar la clave de recuperación: pídele una contraseña nueva");
    EXPECT_EQ(recover("nadie", key), "Usuario o contraseña incorrectos");
    EXPECT_EQ(recover("dueno", key, "perro"), "La contraseña debe tener al menos 8 caracteres");

    EXPECT_EQ(login("perro verde"), "Usuario o contraseña incorrectos");
    for (const string& wrong : {other, key.substr(1), string(), format_recovery_key(DataKey::random())})
        EXPECT_EQ(recover("dueno", wrong),
                  "Esa no es la clave de recuperación de este negocio: revísala letra por letra");
    const string locked = "Demasiados intentos fallidos: espera 5 minutos y vuelve a intentar";
    EXPECT_EQ(recover("dueno", key), locked);
    EXPECT_EQ(login("caballo azul"), locked);

    stop_clock(*parse_time("2025-03-14T18:05:00Z"));
    EXPECT_EQ(recover(" Dueno", lower(key)), "dueno");
    EXPECT_EQ(business.value<string>("SELECT user_name || ' ' || action FROM audit_log ORDER BY id DESC LIMIT 1"),
              "dueno usuario.recuperar");
    EXPECT_EQ(login("caballo azul"), "Usuario o contraseña incorrectos");
    EXPECT_EQ(login("perro verde"), "adentro");
}

TEST(Sessions, TheAuditChainShowsWhatWasChangedOutside) {
    TestBusiness business;
    for (int day = 1; day <= 4; ++day)
        business.call("set_rate", fmt::format(R"({{"currency":"USD","date":"2025-03-0{}","rateE6":950000000}})", day));
    EXPECT_EQ(json::serialize(business.call("verify_audit")), R"({"entries":5,"ok":true,"broken_at":null})");
    business.db().script("DROP TRIGGER audit_log_no_update; UPDATE audit_log SET reason = 'x' WHERE id = 3");
    EXPECT_EQ(json::serialize(business.call("verify_audit")), R"({"entries":3,"ok":false,"broken_at":3})");
    EXPECT_EQ(at(business.call("session_info"), "/audit/broken_at"), "3");

    // Who opens without waiting for the proof is not told that all is well.
    auto open = [&](bool later) {
        return business.call("open_company", fmt::format(R"({{"uid":"{}","auditLater":{}}})", business.uid, later));
    };
    EXPECT_EQ(at(open(false), "/audit/broken_at"), "3");
    EXPECT_EQ(at(open(true), "/audit"), "null");
    EXPECT_EQ(at(business.call("session_info"), "/audit/broken_at"), "3");
}

}  // namespace
}  // namespace orvane
