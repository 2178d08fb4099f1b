#include "areas/commands.hpp"
#include "areas/documents/attachments.hpp"

namespace orvane {

vector<Command> documents_commands() {
    return {
        command("list_attachments", "documentos.ver", list_attachments, "query", "link", "stretch"),
        command("count_attachments", "documentos.ver", count_attachments, "query"),
        command("attachment", "documentos.ver", attachment, "uid"),
        command("add_attachment", "documentos.subir", add_attachment, "path", "description", "link"),
        command("export_attachment", "documentos.ver", export_attachment, "uid", "path"),
        command("attachment_preview", "documentos.ver", attachment_preview, "uid"),
        command("archive_attachment", "documentos.quitar", archive_attachment, "uid", "reason"),
    };
}

}  // namespace orvane
