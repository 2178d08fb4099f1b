#include "areas/security/passwords.hpp"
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
