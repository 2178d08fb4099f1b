#include "areas/documents/links.hpp"

#include "base/date.hpp"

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

string what_became(const View& view, string_view number, string_view became, string_view entity, const string& uid,
                   string_view action) {
    auto at = view.row<string>(
        "SELECT valid_text(ts_utc) FROM audit_log WHERE entity = ?1 AND entity_id = ?2 AND action = ?3"
        " ORDER BY id DESC LIMIT 1",
        entity, uid, action);
    auto moment = at ? parse_time(*at) : nullopt;
    return fmt::format("{} {}{}", number, became, moment ? " el " + dmy_date_text(local_date(*moment)) : "");
}

}  // namespace orvane
