// The record of who did what.
// Each entry carries the hash of the one before it, so that no change made outside stays hidden.
#pragma once

#include "store/database.hpp"

namespace orvane {

struct OpenCompany;

struct AuditEntry {
    string user_name, action, entity;
    optional<string> entity_id, before_json, after_json, reason;
};

// A few texts under their names, as an entry keeps them: {"archivo":"boleta.pdf"}
inline string audit_json(const map<string, string>& texts) { return to_json(texts); }

struct AuditCheck {
    int64_t entries = 0;
    bool ok = true;
    optional<int64_t> broken_at;
    RECORD(entries, ok, broken_at)
};

void append_audit(Database& db, const AuditEntry& entry);

// Remembers how far the chain has been proven, so that a later look takes only what came since.
class AuditWatch {
public:
    AuditWatch();
    const AuditCheck& check_new(OpenCompany& company);

private:
    AuditCheck result_;
    optional<int64_t> last_id_;  // none before the first look
    string last_hash_;
};

}  // namespace orvane
