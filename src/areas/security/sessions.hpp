// Signing in and out, and what the page is told about the session. A business is open to whoever starts the program
// until one of its active users has a password.
#pragma once

#include "store/program.hpp"

namespace orvane {

struct SessionUser {
    string uid, username, display_name;
    vector<string> roles, permissions;
    RECORD(uid, username, display_name, roles, permissions)
};

struct SessionInfo {
    CompanyRef company;
    string cipher_version;
    int64_t customers;
    optional<AuditCheck> audit;  // none only for who opened with `audit_later`
    bool login_required;
    optional<SessionUser> user;
    vector<vector<string>> login_users;  // [username, display_name]
    uint32_t lock_minutes;
    RECORD(company, cipher_version, customers, audit, login_required, user, login_users, lock_minutes)
};

struct SecuritySettings {
    uint32_t lock_minutes = 15;
    RECORD(lock_minutes)
};

// Proving the audit log takes longer with every year. Who will ask `verify_audit` later need not wait for it.
SessionInfo open_company_here(Program& program, const string& uid, optional<bool> audit_later);
SessionInfo session_info(View& view);
SessionInfo login(Program& program, const string& username, const string& password);
// For an owner or administrator who forgot his: whoever holds the recovery key can read everything anyway.
SessionInfo recover_password(Program& program, const string& username, const string& recovery, const string& password);
SessionInfo logout(Program& program);
SecuritySettings security_settings(View& view);
SecuritySettings update_security(Change& change, const SecuritySettings& settings);

bool any_password_set(Database& db);                                     // an active user's
optional<string> first_admin(Database& db, bool with_password = false);  // the uid of an active owner or administrator

}  // namespace orvane
