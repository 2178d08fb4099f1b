#include "support.hpp"

namespace orvane {
namespace {

struct Users : TestBusiness, testing::Test {
    string owner = value<string>("SELECT uid FROM users");

    string create(string_view username, string_view roles, string_view password = "") {
        auto reply = this->reply(
            "create_user",
            fmt::format(R"({{"input":{{"username":"{}","display_name":" Ana Pérez ","roles":[{}],"password":"{}"}}}})",
                        username, roles, password));
        return reply.as_object().contains("ok") ? at(reply, "/ok/uid") : at(reply, "/refused/message");
    }
    string update(const string& uid, string_view roles, bool is_active = true) {
        return answer("update_user",
                      fmt::format(R"({{"uid":"{}","patch":{{"display_name":"Otra","is_active":{},"roles":[{}]}}}})",
                                  uid, is_active, roles));
    }
    string set_password(const string& uid, string_view password) {
        return answer("set_password", fmt::format(R"({{"uid":"{}","password":"{}"}})", uid, password));
    }
    string answer(string_view name, string_view args) {
        auto reply = this->reply(name, args);
        return reply.as_object().contains("ok") ? "ok" : at(reply, "/refused/message");
    }
};

constexpr const char* bad_username =
    "El usuario debe tener entre 2 y 60 caracteres: letras sin tilde, números, punto o guion";
constexpr const char* owner_first =
    "Primero asigna una contraseña a un usuario Dueño o Administrador:"
    " al activar contraseñas, ORVANE pedirá iniciar sesión";
constexpr const char* one_must_remain = "Debe quedar al menos un usuario activo con rol Dueño o Administrador";

TEST_F(Users, NamesAreCheckedAndStoredOnce) {
    string uid = create(" Ana.Perez ", R"("ventas","caja")");
    auto user = call("list_users").at(1);
    EXPECT_EQ(at(user, "/username") + at(user, "/display_name"), "ana.perezAna Pérez");
    EXPECT_EQ(json::serialize(user.at("roles")), R"(["ventas","caja"])");
    EXPECT_EQ(create("mi_usuario-2", R"("caja")").size(), 36u);
    for (auto& wrong : {"a", "josé", "ana perez", "", "1234567890123456789012345678901234567890123456789012345678901"})
        EXPECT_EQ(create(wrong, R"("ventas")"), bad_username) << wrong;

    db().run("UPDATE users SET archived_at = ?1 WHERE uid = ?2", now_text(), uid);
    EXPECT_EQ(create("ANA.perez", R"("ventas")"), "Ya existe un registro con el mismo nombre de usuario");
    EXPECT_EQ(create("beto", ""), "Asigna al menos un rol al usuario");
    EXPECT_EQ(create("beto", R"("ventas","jefe")"), "Rol desconocido: jefe");
    EXPECT_EQ(value<int64_t>("SELECT count(*) FROM users WHERE username = 'beto'"), 0);
    EXPECT_EQ(call("list_users").as_array().size(), 2u);  // the archived one is left out
}

TEST_F(Users, PasswordsStartWithAnOwner) {
    EXPECT_EQ(create("ana", R"("ventas")", "caballo azul"), owner_first);
    string ana = create("ana", R"("ventas")");
    EXPECT_EQ(set_password(ana, "caballo azul"), owner_first);
    EXPECT_EQ(set_password(owner, "1234567"), "La contraseña debe tener al menos 8 caracteres");
    EXPECT_EQ(set_password(owner, string(257, 'x')), "La contraseña es demasiado larga");
    EXPECT_EQ(set_password(owner, "ññññññññ"), "ok");
    EXPECT_EQ(set_password(ana, "caballo azul"), "ok");
    EXPECT_EQ(set_password(owner, ""), owner_first);
    EXPECT_EQ(set_password("nadie", "caballo azul"), "No se encontró el usuario");

    string second = create("berta", R"("dueno")");
    EXPECT_EQ(update(owner, R"("dueno")", false), owner_first);  // berta could not come in
    EXPECT_EQ(set_password(ana, ""), "ok");
    EXPECT_EQ(update(owner, R"("dueno")", false), "ok");
    EXPECT_EQ(at(call("logout"), "/user/username"), "berta");  // nobody is asked for a password any more
}

TEST_F(Users, AUserChangesOnlyHisOwnPassword) {
    string ana = create("ana", R"("ventas")");
    set_password(owner, "caballo azul");
    set_password(ana, "perro verde");
    db().run("UPDATE users SET failed_attempts = 7, locked_until = '2025-03-14T18:04:00Z' WHERE uid = ?1", ana);
    EXPECT_EQ(set_password(ana, "perro rojo"), "ok");  // lifts the lock
    auto session = call("login", R"({"username":"ana","password":"perro rojo"})");
    EXPECT_EQ(json::serialize(session.at("login_users")), R"([["dueno","Dueño"],["ana","Ana Pérez"]])");
    EXPECT_EQ(set_password(ana, "perro gris"), "ok");
    EXPECT_EQ(set_password(owner, "perro gris"), "No tienes permiso para gestionar usuarios");
    EXPECT_EQ(
        value<int64_t>("SELECT count(*) FROM audit_log WHERE after_json LIKE '%argon%' OR after_json LIKE '%perro%'"),
        0);
}

TEST_F(Users, SomebodyWhoManagesRemains) {
    EXPECT_EQ(update(owner, R"("ventas")"), one_must_remain);
    EXPECT_EQ(update(owner, R"("dueno")", false), one_must_remain);
    EXPECT_EQ(at(call("session_info"), "/user/display_name"), "Dueño");  // the refused change left no trace

    create("berta", R"("admin")");
    EXPECT_EQ(update(owner, R"("ventas")"), "ok");
    EXPECT_EQ(at(call("session_info"), "/user/display_name"), "Otra");
    EXPECT_EQ(refused("list_users"), "No tienes permiso para gestionar usuarios");  // at once
}

TEST_F(Users, RolesHoldWhatTheBusinessGivesThem) {
    auto catalog = call("roles");
    EXPECT_EQ(catalog.at("permissions").as_array().size(), 38u);
    string codes;
    for (auto& role : catalog.at("roles").as_array())
        codes += at(role, "/code") + fmt::format("{} ", role.at("permissions").as_array().size());
    EXPECT_EQ(codes, "admin38 dueno38 contador20 ventas10 bodega8 caja7 compras12 rrhh3 ");

    auto change = [&](string_view role, string_view rights) {
        return reply("update_role_permissions", fmt::format(R"({{"role":"{}","permissions":[{}]}})", role, rights));
    };
    EXPECT_EQ(json::serialize(change("caja", R"("ventas.ver","clientes.ver")").at_pointer("/ok/permissions")),
              R"(["clientes.ver","ventas.ver"])");
    EXPECT_EQ(at(change("dueno", ""), "/refused/message"),
              "Los roles Dueño y Administrador siempre tienen todos los permisos");
    EXPECT_EQ(at(change("Dueno", ""), "/refused/message"), "No se encontró el rol");
    EXPECT_EQ(at(change("caja", R"("ventas.crear","volar")"), "/refused/code"), "validacion");
    EXPECT_EQ(
        value<string>("SELECT group_concat(permission_code) FROM role_permissions WHERE role_id = (SELECT id FROM roles"
                      " WHERE code = 'caja')"),
        "clientes.ver,ventas.ver");
}

TEST_F(Users, TheIdleLockHasItsLimits) {
    EXPECT_EQ(at(call("security"), "/lock_minutes"), "15");
    EXPECT_EQ(answer("update_security", R"({"settings":{"lock_minutes":481}})"),
              "El bloqueo por inactividad puede ser de hasta 480 minutos");
    EXPECT_EQ(answer("update_security", R"({"settings":{"lock_minutes":480}})"), "ok");
    EXPECT_EQ(at(call("session_info"), "/lock_minutes"), "480");
    db().run("UPDATE settings SET value_json = '{\"lock_minutes\":-1}'");
    EXPECT_EQ(at(call("security"), "/lock_minutes"), "15");
}

}  // namespace
}  // namespace orvane
