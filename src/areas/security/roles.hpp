// What each role may do. The roles and the rights are given; which role holds which right is the business's choice.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct RoleRow {
    int64_t id;
    string code, name;
    bool is_system;
    vector<string> permissions;
    RECORD((row_only, id), code, name, is_system, permissions)
};

struct PermissionRow {
    string code, description;
    RECORD(code, description)
};

struct RoleCatalog {
    vector<RoleRow> roles;
    vector<PermissionRow> permissions;
    RECORD(roles, permissions)
};

bool leads(string_view role);  // it holds every right, always
RoleCatalog roles(View& view);
RoleRow update_role_permissions(Change& change, const string& role, const vector<string>& permissions);

}  // namespace orvane
