#include "areas/security/sessions.hpp"

#include "areas/security/passwords.hpp"
#include "areas/security/roles.hpp"
#include "base/text.hpp"

#include <openssl/crypto.h>

#include <algorithm>

namespace orvane {
namespace {

constexpr auto lock_time = std::chrono::minutes(5);
constexpr int64_t failures_before_lock = 4;

struct LoginRow {
    int64_t id;
    string uid, username, password_hash;
    int64_t failed_attempts;
    optional<string> locked_until;
    RECORD(id, uid, username, password_hash, failed_attempts, locked_until)
};

struct NamePair {
    string username, display_name;
    RECORD(username, display_name)
};

[[noreturn]] void bad_credentials() { throw Error("credenciales", "usuario o contraseña incorrectos"); }

// Minutes still to wait, rounded up. A lock further ahead than any that we set comes from a clock that was set back.
int64_t minutes_locked(const optional<string>& locked_until, Time now) {
    auto until = parse_time(locked_until.value_or(""));
    if (!until || *until <= now || *until > now + lock_time) return 0;
    return std::chrono::ceil<std::chrono::minutes>(*until - now).count();
}

bool is_key_of(const OpenCompany& company, const string& recovery) {
    auto key = parse_recovery_key(recovery);
    return key && CRYPTO_memcmp(key->bytes.data(), company.key.bytes.data(), key->bytes.size()) == 0;
}

// What a user proves himself with, and what the log calls it. The proof is asked inside the change, and may add to it.
struct Credentials {
    string username, action;
    function<bool(const LoginRow&)> prove;
};

// False for a wrong proof. It is counted, so it ends in a commit and only then in the caller's refusal.
bool sign_in(OpenCompany& company, const Credentials& credentials) {
    Transaction transaction(company.db, Transaction::writing);
    Time now = orvane::now();
    auto user = company.db.row<LoginRow>(
        "SELECT id, uid, username, password_hash, failed_attempts, locked_until FROM users"
        " WHERE username = ?1 COLLATE NOCASE AND archived_at IS NULL AND is_active = 1 AND password_hash IS NOT NULL",
        trim(credentials.username));
    if (!user) bad_credentials();
    if (int64_t minutes = minutes_locked(user->locked_until, now))
        throw Error("bloqueado",
                    fmt::format("demasiados intentos fallidos: espera {} minutos y vuelve a intentar", minutes));

    bool right = credentials.prove(*user);
    if (right) {
        company.db.run("UPDATE users SET last_login_at = ?2, failed_attempts = 0, locked_until = NULL WHERE id = ?1",
                       user->id, time_text(now));
    } else {
        optional<string> locked_until;
        if (user->failed_attempts >= failures_before_lock) locked_until = time_text(now + lock_time);
        company.db.run("UPDATE users SET failed_attempts = failed_attempts + 1, locked_until = ?2 WHERE id = ?1",
                       user->id, locked_until);
    }
    append_audit(company.db, {user->username, right ? credentials.action : "sesion.fallida", "usuario", user->uid});
    auto signed_in = right ? optional(load_user(company.db, user->uid)) : nullopt;
    transaction.commit();
    if (right) company.user = std::move(signed_in);
    return right;
}

// A log that cannot be read is not whole, but must not lock the user out of all the rest.
AuditCheck audit_state(OpenCompany& company) try {
    return company.audit.check_new(company);
} catch (const DamagedFile&) { return {.ok = false}; }

void auto_sign_in(OpenCompany& company) {
    auto first = any_password_set(company.db) ? nullopt : first_admin(company.db);
    company.user = first ? optional(load_user(company.db, *first)) : nullopt;
}

SessionInfo session_but_audit(View& view) {
    auto& company = view.company;
    SessionInfo info{};
    info.company = {company.uid, company.name, company.profile, ""};
    info.cipher_version = view.value<string>("PRAGMA cipher_version");
    if (view.can("clientes.ver"))
        info.customers = view.value<int64_t>("SELECT count(*) FROM customers WHERE archived_at IS NULL");
    info.login_required = !company.user;
    if (auto& user = company.user) {
        info.user = SessionUser{user->uid, user->username, user->display_name, user->roles, user->permissions};
        info.lock_minutes = security_settings(view).lock_minutes;
    }
    for (auto& [username, display_name] :
         view.rows<NamePair>("SELECT username, display_name FROM users"
                             " WHERE archived_at IS NULL AND is_active = 1 AND password_hash IS NOT NULL ORDER BY id"))
        info.login_users.push_back({username, display_name});
    return info;
}

}  // namespace

bool any_password_set(Database& db) {
    return db.value<bool>(
        "SELECT EXISTS (SELECT 1 FROM users"
        " WHERE password_hash IS NOT NULL AND is_active = 1 AND archived_at IS NULL)");
}

optional<string> first_admin(Database& db, bool with_password) {
    return db.row<string>(
        "SELECT u.uid FROM users u JOIN user_roles ur ON ur.user_id = u.id JOIN roles r ON r.id = ur.role_id"
        " WHERE u.is_active = 1 AND u.archived_at IS NULL AND r.code IN ('dueno', 'admin')"
        " AND (u.password_hash IS NOT NULL OR NOT ?1) ORDER BY u.id LIMIT 1",
        with_password);
}

SecuritySettings security_settings(View& view) { return view.setting<SecuritySettings>("seguridad"); }

SecuritySettings update_security(Change& change, const SecuritySettings& settings) {
    if (settings.lock_minutes > 480) refuse("el bloqueo por inactividad puede ser de hasta 480 minutos");
    change.set_setting("seguridad", settings);
    change.audit("seguridad.editar", "negocio", {}, {}, to_json(settings));
    return settings;
}

SessionInfo session_info(View& view) {
    SessionInfo info = session_but_audit(view);
    info.audit = audit_state(view.company);
    return info;
}

SessionInfo open_company_here(Program& program, const string& uid, optional<bool> audit_later) {
    OpenCompany company = open_company(program, uid);
    auto_sign_in(company);
    SessionInfo info = [&] {
        View view(company);
        return audit_later.value_or(false) ? session_but_audit(view) : session_info(view);
    }();
    for (auto& known : program.companies())
        if (known.uid == uid) info.company.created_at = known.created_at;
    program.set_company(std::move(company));
    return info;
}

SessionInfo login(Program& program, const string& username, const string& password) {
    auto right = [&](const LoginRow& user) { return verify_password(password, user.password_hash); };
    if (!sign_in(program.company(), {username, "sesion.iniciar", right})) bad_credentials();
    return program.view(session_info);
}

SessionInfo recover_password(Program& program, const string& username, const string& recovery, const string& password) {
    OpenCompany& company = program.company();
    string hash = hash_password(password);
    auto right = [&](const LoginRow& user) {
        if (std::ranges::none_of(role_codes(company.db, user.id), leads))
            refuse("solo un Dueño o Administrador puede usar la clave de recuperación: pídele una contraseña nueva");
        if (!is_key_of(company, recovery)) return false;
        company.db.run("UPDATE users SET password_hash = ?2 WHERE id = ?1", user.id, hash);
        return true;
    };
    if (!sign_in(company, {username, "usuario.recuperar", right}))
        throw Error("credenciales", "esa no es la clave de recuperación de este negocio: revísala letra por letra");
    return program.view(session_info);
}

SessionInfo logout(Program& program) {
    program.change([](Change& change) {
        if (change.company.user) change.audit("sesion.cerrar", "usuario", change.user().uid);
    });
    auto_sign_in(program.company());
    return program.view(session_info);
}

}  // namespace orvane
