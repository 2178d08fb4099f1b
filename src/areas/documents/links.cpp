#include "areas/documents/links.hpp"

namespace orvane {

void link_documents(Change& change, const DocRef& source, const DocRef& target, string_view relation) {
    change.run(
        "INSERT INTO document_links (source_type, source_id, target_type, target_id, relation, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6) ON CONFLICT DO NOTHING",
        source.type, source.id, target.type, target.id, relation, change.now);
}

vector<TimelineEntry> timeline(const View& view, string_view entity, const string& uid, string_view otherwise) {
    return view.rows<TimelineEntry>(
        "SELECT valid_text(ts_utc), ifnull(valid_text(json_extract(after_json, '$.texto')), ?3) FROM audit_log"
        " WHERE entity = ?1 AND entity_id = ?2 ORDER BY id",
        entity, uid, otherwise);
}

}  // namespace orvane
