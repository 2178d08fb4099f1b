#include "areas/security/roles.hpp"

#include "base/text.hpp"

namespace orvane {
namespace {

void read_permissions(const View& view, RoleRow& role) {
    role.permissions =
        view.rows<string>("SELECT permission_code FROM role_permissions WHERE role_id = ?1 ORDER BY 1", role.id);
}

}  // namespace

bool leads(string_view role) { return role == "dueno" || role == "admin"; }

RoleCatalog roles(View& view) {
    RoleCatalog catalog{view.rows<RoleRow>("SELECT id, code, name, is_system FROM roles ORDER BY id"),
                        view.rows<PermissionRow>("SELECT code, description FROM permissions ORDER BY code")};
    for (auto& role : catalog.roles) read_permissions(view, role);
    return catalog;
}

RoleRow update_role_permissions(Change& change, const string& code, const vector<string>& permissions) {
    if (leads(code)) refuse("los roles Dueño y Administrador siempre tienen todos los permisos");
    auto role =
        found(change.row<RoleRow>("SELECT id, code, name, is_system FROM roles WHERE code = ?1", code), "el rol");
    read_permissions(change, role);
    string before = to_json(role.permissions);
    change.run("DELETE FROM role_permissions WHERE role_id = ?1", role.id);
    for (auto& permission : permissions) {
        if (!change.value<bool>("SELECT EXISTS (SELECT 1 FROM permissions WHERE code = ?1)", permission))
            refuse("permiso desconocido: {}", first_chars(permission, 60));
        if (change.run("INSERT OR IGNORE INTO role_permissions (role_id, permission_code) VALUES (?1, ?2)", role.id,
                       permission) == 0)
            refuse("permiso repetido: {}", permission);
    }
    read_permissions(change, role);
    change.audit("rol.permisos", "rol", code, before, to_json(role.permissions));
    change.company.user_read_at_version.reset();
    return role;
}

}  // namespace orvane
