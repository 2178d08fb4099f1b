#include "areas/security/audit_trail.hpp"

#include "base/text.hpp"

namespace orvane {

vector<AuditRow> audit_log(View& view, const string& query, optional<int64_t> before_id) {
    constexpr int page_size = 100;
    return view.rows<AuditRow>(
        "SELECT id, ts_utc, user_name, action, entity, entity_id, before_json, after_json, reason FROM audit_log"
        " WHERE id < ?1 AND (user_name LIKE ?2 OR action LIKE ?2 OR entity LIKE ?2 OR ifnull(entity_id, '') LIKE ?2)"
        " ORDER BY id DESC LIMIT ?3",
        before_id.value_or(INT64_MAX), "%" + trim(query) + "%", page_size);
}

AuditCheck verify_audit(View& view) {
    view.company.audit = {};
    return view.company.audit.check_new(view.company);
}

}  // namespace orvane
