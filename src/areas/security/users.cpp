#include "areas/security/users.hpp"

#include "areas/security/passwords.hpp"
#include "areas/security/sessions.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <set>

namespace orvane {
namespace {

const string columns =
    "SELECT id, uid, username, display_name, password_hash IS NOT NULL, is_active, last_login_at, created_at"
    " FROM users ";
const string by_uid = columns + "WHERE uid = ?1";
const string all = columns + "WHERE archived_at IS NULL ORDER BY id";

UserRow read_user(const View& view, const string& uid) {
    auto user = found(view.row<UserRow>(by_uid, uid), "el usuario");
    user.roles = role_codes(view.company.db, user.id);
    return user;
}

string require_username(const string& text) {
    string username = lower(trim(text));
    auto allowed = [](char byte) {
        return ('a' <= byte && byte <= 'z') || is_digit(byte) || byte == '.' || byte == '-' || byte == '_';
    };
    if (username.size() < 2 || username.size() > 60 || !std::ranges::all_of(username, allowed))
        refuse("el usuario debe tener entre 2 y 60 caracteres: letras sin tilde, números, punto o guion");
    return username;
}

void require_roles(const vector<string>& roles) {
    if (roles.empty()) refuse("asigna al menos un rol al usuario");
    if (std::set(roles.begin(), roles.end()).size() < roles.size()) refuse("hay un rol repetido");
}

optional<string> hash_given(const optional<string>& password) {
    return given(password) ? optional(hash_password(*password)) : nullopt;
}

void set_roles(Change& change, int64_t user_id, const vector<string>& roles) {
    change.run("DELETE FROM user_roles WHERE user_id = ?1", user_id);
    for (auto& role : roles)
        if (change.run("INSERT INTO user_roles (user_id, role_id) SELECT ?1, id FROM roles WHERE code = ?2", user_id,
                       role) == 0)
            refuse("rol desconocido: {}", first_chars(role, 60));
}

// Once anybody has a password, the program asks for one: then somebody who can manage users must be able to come in.
void require_admin_with_password(const Change& change) {
    if (any_password_set(change.company.db) && !first_admin(change.company.db, /*with_password*/ true))
        refuse(
            "primero asigna una contraseña a un usuario Dueño o Administrador:"
            " al activar contraseñas, ORVANE pedirá iniciar sesión");
}

}  // namespace

vector<UserRow> list_users(View& view) {
    auto users = view.rows<UserRow>(all);
    for (auto& user : users) user.roles = role_codes(view.company.db, user.id);
    return users;
}

UserRow create_user(Program& program, const NewUser& input) {
    string username = require_username(input.username), display_name = require_name(input.display_name);
    require_roles(input.roles);
    auto hash = hash_given(input.password);
    return program.change([&](Change& change) {
        change.require("usuarios.gestionar");  // still, after the time that the hash took
        string uid = change.new_uid();
        int64_t id = change.insert(
            "INSERT INTO users (uid, username, display_name, password_hash, created_at) VALUES (?1, ?2, ?3, ?4, ?5)",
            uid, username, display_name, hash, change.now);
        set_roles(change, id, input.roles);
        require_admin_with_password(change);
        UserRow user = read_user(change, uid);
        change.audit("usuario.crear", "usuario", uid, {}, to_json(user));
        return user;
    });
}

UserRow update_user(Change& change, const string& uid, const UserPatch& patch) {
    string display_name = require_name(patch.display_name);
    require_roles(patch.roles);
    UserRow before = read_user(change, uid);
    change.run("UPDATE users SET display_name = ?2, is_active = ?3 WHERE id = ?1", before.id, display_name,
               patch.is_active);
    set_roles(change, before.id, patch.roles);
    if (!first_admin(change.company.db)) refuse("debe quedar al menos un usuario activo con rol Dueño o Administrador");
    require_admin_with_password(change);
    UserRow after = read_user(change, uid);
    change.audit("usuario.editar", "usuario", uid, to_json(before), to_json(after));
    change.company.user_read_at_version.reset();
    return after;
}

void set_password(Program& program, const string& uid, const optional<string>& password) {
    auto require_right = [&](const View& view) {
        if (uid != view.user().uid) view.require("usuarios.gestionar");
    };
    program.view(require_right);
    auto hash = hash_given(password);
    program.change([&](Change& change) {
        require_right(change);
        if (change.run("UPDATE users SET password_hash = ?2, failed_attempts = 0, locked_until = NULL WHERE uid = ?1",
                       uid, hash) == 0)
            not_found("el usuario");
        require_admin_with_password(change);
        change.audit(hash ? "usuario.contrasena" : "usuario.quitar_contrasena", "usuario", uid);
    });
}

}  // namespace orvane
