// Who works in the business, and with which roles.
#pragma once

#include "store/program.hpp"

namespace orvane {

struct UserRow {
    int64_t id;
    string uid, username, display_name;
    bool has_password, is_active;
    optional<string> last_login_at;
    string created_at;
    vector<string> roles;
    RECORD(id, uid, username, display_name, has_password, is_active, last_login_at, created_at, roles)
};

struct NewUser {
    string username, display_name;
    vector<string> roles;
    optional<string> password;
    RECORD(username, display_name, roles, password)
};

struct UserPatch {
    string display_name;
    bool is_active;
    vector<string> roles;
    RECORD(display_name, is_active, roles)
};

vector<UserRow> list_users(View& view);
UserRow update_user(Change& change, const string& uid, const UserPatch& patch);

// These two hash a password, which takes its time, before they begin their change:
// other windows can go on writing meanwhile.
UserRow create_user(Program& program, const NewUser& input);
void set_password(Program& program, const string& uid, const optional<string>& password);  // none removes it

}  // namespace orvane
