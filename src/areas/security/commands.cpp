#include "areas/commands.hpp"
#include "areas/security/audit_trail.hpp"
#include "areas/security/sessions.hpp"

namespace orvane {

vector<Command> security_commands() {
    return {
        command("open_company", anyone, open_company_here, "uid"),
        command("session_info", anyone, session_info),
        command("login", anyone, login, "username", "password"),
        command("logout", anyone, logout),
        command("security", anyone, security_settings),
        command("audit_log", "auditoria.ver", audit_log, "query", "beforeId"),
        command("verify_audit", anyone, verify_audit),
    };
}

}  // namespace orvane
