// The files that a business keeps inside the program, encrypted, and the records that they belong to.
#pragma once

#include "base/stretch.hpp"
#include "store/command.hpp"

namespace orvane {

struct EntityRef {  // a record by its kind: {"cliente", uid}
    string entity, uid;
    RECORD(entity, uid)
};

struct AttachmentRow {
    int64_t id;
    string uid, sha256, file_name, mime_type;
    int64_t size_bytes;
    optional<string> description, created_by;
    string created_at, link_text;
    vector<string> links = {};  // "cliente:12", by kind
    RECORD(id, uid, sha256, file_name, mime_type, size_bytes, description, created_by, created_at,
           (row_only, link_text), links)
};

// What the user may see of `attachments a`, as a condition of SQL: a document that belongs to records, only with one of
// them.
string visible_attachments(const View& view);

// Also when it stands among that record's documents already.
void link_attachment(Change& change, int64_t attachment_id, string_view entity, int64_t entity_id);

// The commands.
vector<AttachmentRow> list_attachments(const View& view, const string& query, const optional<EntityRef>& link,
                                       const optional<Stretch>& stretch);
int64_t count_attachments(const View& view, const string& query);
AttachmentRow attachment(const View& view, const string& uid);
Job<AttachmentRow> add_attachment(Program& program, const string& file, const optional<string>& description,
                                  const optional<EntityRef>& link);
Job<void> export_attachment(Program& program, const string& uid, const string& file);
Job<optional<string>> attachment_preview(Program& program, const string& uid);  // a data URL; none for what is no image
void archive_attachment(Change& change, const string& uid, const string& reason);

}  // namespace orvane
