// How the documents of a business belong together: what was converted, paid, received or dispatched by what.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct LinkedDoc {  // as a record shows it
    string number, kind;
    optional<string> uid;
    string label;
    RECORD(number, kind, uid, label)
};

struct DocRef {
    string type;  // a document type code: VEN
    int64_t id;
};

// A document (?1, of type ?2) with those that it corrects and that correct it.
#define CORRECTED                                                                                         \
    "WITH RECURSIVE corrected(id) AS (SELECT ?1"                                                          \
    " UNION SELECT l.target_id FROM corrected c CROSS JOIN document_links l"                              \
    "  ON l.source_type = ?2 AND l.source_id = c.id AND l.target_type = ?2 AND l.relation = 'referencia'" \
    " UNION SELECT l.source_id FROM corrected c CROSS JOIN document_links l"                              \
    "  ON l.target_type = ?2 AND l.target_id = c.id AND l.source_type = ?2 AND l.relation = 'referencia')"

void link_documents(Change& change, const DocRef& source, const DocRef& target, string_view relation);  // twice is once

struct TimelineEntry {
    string at, text;
    RECORD(at, text)
};

// The notes written for a record, oldest first. An entry without one reads as `otherwise`.
vector<TimelineEntry> timeline(const View& view, string_view entity, const string& uid, string_view otherwise);

// For a refusal, why the record is not open: "VEN-000003 fue anulada el 27-12-2026", if `action` has done that to it.
string what_became(const View& view, string_view number, string_view became, string_view entity, const string& uid,
                   string_view action);

}  // namespace orvane
