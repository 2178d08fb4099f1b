#include "areas/documents/attachments.hpp"

#include "base/text.hpp"
#include "platform/files.hpp"
#include "store/exports.hpp"
#include "store/page_table.hpp"
#include "store/vault.hpp"

#include <openssl/evp.h>

namespace orvane {
namespace {

constexpr size_t max_preview_bytes = 15 * 1024 * 1024;

struct RecordKind {
    const char *table, *right;  // to see its records
};

const map<string, RecordKind, std::less<>> record_kinds = {
    {"venta", {"sales", "ventas.ver"}},          {"cotizacion", {"quotes", "ventas.ver"}},
    {"compra", {"purchases", "compras.ver"}},    {"orden_compra", {"purchase_orders", "compras.ver"}},
    {"cliente", {"customers", "clientes.ver"}},  {"proveedor", {"suppliers", "proveedores.ver"}},
    {"producto", {"products", "productos.ver"}}, {"importacion", {"imports", "comex.ver"}},
    {"gasto", {"expenses", "dinero.ver"}},
};

const PageTable rights_for_page("RECORD_RIGHTS", [] {
    map<string, string> rights;
    for (auto& [name, kind] : record_kinds) rights[name] = kind.right;
    return rights;
});

const map<string, const char*, std::less<>> types_by_extension = {
    {"png", "image/png"},
    {"jpg", "image/jpeg"},
    {"jpeg", "image/jpeg"},
    {"gif", "image/gif"},
    {"webp", "image/webp"},
    {"bmp", "image/bmp"},
    {"pdf", "application/pdf"},
    {"txt", "text/plain"},
    {"csv", "text/csv"},
    {"xml", "text/xml"},
    {"doc", "application/msword"},
    {"docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"},
    {"xls", "application/vnd.ms-excel"},
    {"xlsx", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"},
    {"odt", "application/vnd.oasis.opendocument.text"},
    {"ods", "application/vnd.oasis.opendocument.spreadsheet"},
    {"zip", "application/zip"},
};

string media_type(const string& file_name) {
    size_t point = file_name.rfind('.');
    auto known = point == string::npos || point == 0 ? types_by_extension.end()
                                                     : types_by_extension.find(lower(file_name.substr(point + 1)));
    return known == types_by_extension.end() ? "application/octet-stream" : known->second;
}

const string select_attachments =
    "SELECT a.id, a.uid, a.sha256, a.file_name, a.mime_type, a.size_bytes, a.description, u.display_name, a.created_at,"
    " (SELECT ifnull(group_concat(entity || ':' || entity_id, ' ' ORDER BY entity, entity_id), '')"
    "  FROM attachment_links WHERE attachment_id = a.id)"
    " FROM attachments a LEFT JOIN users u ON u.id = a.created_by ";

string with_text(const View& view) {
    return "WHERE " + visible_attachments(view) + " AND finds(?1, a.file_name, a.description)";
}

AttachmentRow with_links(AttachmentRow row) {
    row.links = words(row.link_text);
    return row;
}

int64_t record_id(const View& view, const EntityRef& record) {
    auto kind = record_kinds.find(record.entity);
    if (kind == record_kinds.end()) refuse("no se pueden adjuntar documentos a «{}»", record.entity);
    view.require(kind->second.right);
    return found(view.row<int64_t>(fmt::format("SELECT id FROM {} WHERE uid = ?1", kind->second.table), record.uid),
                 "el registro de " + record.entity);
}

Bytes read_document(const string& name) {
    return with_file_errors_as("documento", [&] {
        File file(name, File::read_only);
        // A file can hold more than its size says. One byte beyond the limit shows that it is too large.
        Bytes content;
        for (uint64_t room = file.size() + 1; content.size() <= max_attachment_bytes; room *= 2) {
            size_t done = content.size();
            content.resize(std::min<uint64_t>(room, max_attachment_bytes + 1));
            size_t wanted = content.size() - done, got = file.read(span(content).subspan(done));
            content.resize(done + got);
            if (got < wanted) break;
        }
        return content;
    });
}

Bytes content_of(const OpenCompany& company, const AttachmentRow& document) {
    return Vault(company.folder, company.key).read(document.sha256);
}

}  // namespace

string visible_attachments(const View& view) {
    vector<string> hidden;
    for (auto& [name, kind] : record_kinds)
        if (!view.can(kind.right)) hidden.push_back("'" + name + "'");
    string visible = "a.archived_at IS NULL";
    if (!hidden.empty())
        visible += fmt::format(
            " AND (SELECT ifnull(max(entity NOT IN ({})), 1) FROM attachment_links WHERE attachment_id = a.id)",
            join(hidden, ", "));
    return visible;
}

void link_attachment(Change& change, int64_t attachment_id, string_view entity, int64_t entity_id) {
    change.run("INSERT OR IGNORE INTO attachment_links (attachment_id, entity, entity_id) VALUES (?1, ?2, ?3)",
               attachment_id, entity, entity_id);
}

vector<AttachmentRow> list_attachments(const View& view, const string& query, const optional<EntityRef>& link,
                                       const optional<Stretch>& stretch) {
    static const string newest = " ORDER BY a.created_at DESC, a.id DESC LIMIT ?3 OFFSET ?4";
    static const string of_record = select_attachments +
                                    "JOIN attachment_links l ON l.attachment_id = a.id"
                                    " WHERE l.entity = ?1 AND l.entity_id = ?2 AND a.archived_at IS NULL" +
                                    newest;
    auto [from, count] = stretch.value_or(Stretch{0, 500});
    auto rows =
        link ? view.rows<AttachmentRow>(of_record, link->entity, record_id(view, *link), count, from)
             : view.rows<AttachmentRow>(select_attachments + with_text(view) + newest, query, nullptr, count, from);
    for (auto& row : rows) row = with_links(std::move(row));
    return rows;
}

int64_t count_attachments(const View& view, const string& query) {
    return view.value<int64_t>("SELECT count(*) FROM attachments a " + with_text(view), query);
}

AttachmentRow attachment(const View& view, const string& uid) {
    string one = select_attachments + "WHERE a.uid = ?1 AND " + visible_attachments(view);
    return with_links(found(view.row<AttachmentRow>(one, uid), "el documento"));
}

Job<AttachmentRow> add_attachment(Program& program, const string& file, const optional<string>& description,
                                  const optional<EntityRef>& link) {
    return in_background(program, [=](OpenCompany& company) {
        optional<string> text = optional_text(description, 500, "la descripción");
        optional<int64_t> linked;
        if (link) linked = record_id(View(company), *link);
        Bytes content = read_document(file);
        size_t size = content.size();
        string sha256 = Vault(company.folder, company.key).store(std::move(content));

        Change change(company);
        string uid = change.new_uid(), name = valid_text(path(file).filename().string());
        int64_t id = change.insert(
            "INSERT INTO attachments (uid, sha256, file_name, mime_type, size_bytes, description, created_by,"
            " created_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8)",
            uid, sha256, name, media_type(name), size, text, change.user().id, change.now);
        if (link) link_attachment(change, id, link->entity, *linked);
        change.audit("documento.adjuntar", "documento", uid, {}, audit_json({{"archivo", name}}));
        auto added = attachment(change, uid);
        change.commit();
        return added;
    });
}

Job<void> export_attachment(Program& program, const string& uid, const string& file) {
    return in_background(program, [uid, place = export_place(program, file)](OpenCompany& company) {
        Bytes content = content_of(company, attachment(View(company), uid));
        NewFile copy(place);  // its failure stays a file error, which write_export would make a refusal
        copy.write(content);
        copy.flush();
        note_export(company, "documento.exportar", "documento", uid);
        copy.keep();
    });
}

Job<optional<string>> attachment_preview(Program& program, const string& uid) {
    return in_background(program, [=](OpenCompany& company) -> optional<string> {
        auto document = attachment(View(company), uid);
        Bytes content = content_of(company, document);
        if (!document.mime_type.starts_with("image/") || content.size() > max_preview_bytes) return nullopt;
        string url = "data:" + document.mime_type + ";base64,";
        size_t start = url.size();
        url.resize(start + (content.size() + 2) / 3 * 4 + 1);  // the encoder ends with a zero
        url.resize(start + EVP_EncodeBlock(reinterpret_cast<unsigned char*>(url.data() + start), content.data(),
                                           int(content.size())));
        return url;
    });
}

void archive_attachment(Change& change, const string& uid, const string& reason) {
    string why = trim(reason);
    if (why.empty()) refuse("escribe por qué quitas el documento: queda en la auditoría");
    change.run("UPDATE attachments SET archived_at = ?2, archived_by = ?3 WHERE id = ?1", attachment(change, uid).id,
               change.now, change.user().username);
    change.audit("documento.quitar", "documento", uid, {}, {}, why);
}

}  // namespace orvane
