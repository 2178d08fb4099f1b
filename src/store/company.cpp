#include "store/company.hpp"

#include "base/random.hpp"
#include "base/text.hpp"
#include "store/meta.hpp"
#include "store/words.hpp"

#include <boost/json.hpp>

#include <algorithm>

namespace orvane {
namespace {

const map<string, string, std::less<>> permission_phrases = {
    {"ventas.ver", "ver ventas"},
    {"costos.ver", "ver costos y márgenes"},
    {"config.ver", "ver la configuración"},
    {"clientes.ver", "ver clientes"},
    {"ventas.crear", "crear cotizaciones o ventas"},
    {"config.editar", "cambiar la configuración"},
    {"auditoria.ver", "ver la auditoría"},
    {"productos.ver", "ver productos"},
    {"ventas.anular", "anular ventas"},
    {"documentos.ver", "ver documentos"},
    {"respaldos.crear", "crear respaldos"},
    {"clientes.editar", "crear o editar clientes"},
    {"ventas.efectuar", "efectuar ventas"},
    {"productos.editar", "crear o editar productos"},
    {"cobros.registrar", "registrar cobros"},
    {"documentos.subir", "adjuntar documentos"},
    {"ventas.documentar", "marcar ventas como documentadas"},
    {"documentos.quitar", "quitar documentos"},
    {"usuarios.gestionar", "gestionar usuarios"},
    {"respaldos.restaurar", "restaurar respaldos"},
};

struct NumberRow {
    string prefix;
    int64_t number, width;
    RECORD(prefix, number, width)
};

struct NamedUser {
    int64_t id;
    string uid, username, display_name;
    RECORD(id, uid, username, display_name)
};

// Another window may have taken a right from him, or deactivated him: then he is signed out.
void refresh_user(OpenCompany& company) {
    auto version = company.db.value<int64_t>("PRAGMA data_version");
    if (company.user && company.user_read_at_version != version) {
        bool active = company.db.value<bool>(
            "SELECT EXISTS (SELECT 1 FROM users WHERE id = ?1 AND is_active = 1 AND archived_at IS NULL)",
            company.user->id);
        company.user = active ? optional(load_user(company.db, company.user->uid)) : nullopt;
    }
    company.user_read_at_version = version;
}

}  // namespace

CompanyProfile stored_profile(Database& db) {
    string profile = meta(db, "profile").value_or("emprendedor");
    return require_choice<CompanyProfile>(profile, "perfil desconocido: " + profile);
}

vector<string> role_codes(Database& db, int64_t user_id) {
    return db.rows<string>(
        "SELECT r.code FROM user_roles ur JOIN roles r ON r.id = ur.role_id WHERE ur.user_id = ?1 ORDER BY r.id",
        user_id);
}

SignedInUser load_user(Database& db, const string& uid) {
    auto user =
        found(db.row<NamedUser>("SELECT id, uid, username, display_name FROM users WHERE uid = ?1", uid), "el usuario");
    return {user.id,
            user.uid,
            user.username,
            user.display_name,
            role_codes(db, user.id),
            db.rows<string>("SELECT DISTINCT rp.permission_code FROM user_roles ur"
                            " JOIN role_permissions rp ON rp.role_id = ur.role_id WHERE ur.user_id = ?1 ORDER BY 1",
                            user.id)};
}

bool SignedInUser::can(string_view permission) const { return std::ranges::binary_search(permissions, permission); }

Database OpenCompany::connect() const {
    Database other(db.file(), OpenMode::existing, key.bytes);
    define_words(other);
    return other;
}

const SignedInUser& OpenCompany::signed_in() const {
    if (!user) throw Error("inicio_sesion", "inicia sesión para continuar");
    return *user;
}

const SignedInUser& OpenCompany::require(string_view permission) const {
    if (!signed_in().can(permission)) {
        auto phrase = permission_phrases.find(permission);
        throw Error("sin_permiso", "no tienes permiso para " +
                                       (phrase != permission_phrases.end() ? phrase->second : "realizar esta acción"));
    }
    return *user;
}

View::View(OpenCompany& company, Transaction::Kind kind)
    : company(company),
      transaction_(company.db, kind),
      moment_(orvane::now()),
      now(time_text(moment_)),
      today(local_date(moment_)) {
    refresh_user(company);
}

optional<json::value> View::setting(string_view key) const {
    auto text = row<string>("SELECT value_json FROM settings WHERE key = ?1", key);
    if (!text) return nullopt;
    boost::system::error_code error;
    auto value = json::parse(*text, error);
    return error ? nullopt : optional(value);
}

string Change::number(string_view doc_type) {
    auto next = row<NumberRow>(
        "UPDATE numbering_sequences SET next_number = next_number + 1 WHERE doc_type = ?1 AND branch_id IS NULL"
        " RETURNING prefix, next_number - 1, width",
        doc_type);
    if (!next) refuse("tipo de documento sin numeración: {}", doc_type);
    set_meta(company.db, fmt::format("last_used.{}", doc_type), std::to_string(next->number));
    return fmt::format("{}-{:0{}}", next->prefix, next->number, next->width);
}

string Change::new_uid() { return orvane::new_uid(); }

void Change::note(string_view action, string_view entity, const string& uid, const string& text,
                  optional<string> reason) {
    audit(action, entity, uid, {}, audit_json({{"texto", text}}), std::move(reason));
}

void Change::audit(string_view action, string_view entity, optional<string> entity_id, optional<string> before_json,
                   optional<string> after_json, optional<string> reason) {
    // The log is never cleared, so no command may put an endless text into it.
    if (reason && count_chars(*reason) > 500) refuse("el motivo no puede superar 500 caracteres");
    append_audit(company.db, {user().username, string(action), string(entity), std::move(entity_id),
                              std::move(before_json), std::move(after_json), std::move(reason)});
}

void Change::set_setting(string_view key, string_view value_json) {
    run("INSERT INTO settings (key, value_json, updated_at) VALUES (?1, ?2, ?3)"
        " ON CONFLICT(key) DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at",
        key, value_json, now);
}

void Change::commit() {
    transaction_.commit();
    for (auto& follow : after_) {
        try {
            follow();
        } catch (const Error&) {
            // The change is made, so nobody may be told that it failed.
        }
    }
}

}  // namespace orvane
