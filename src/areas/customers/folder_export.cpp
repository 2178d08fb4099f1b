#include "areas/customers/folder_export.hpp"

#include "areas/customers/credit.hpp"
#include "areas/customers/customers.hpp"
#include "areas/documents/attachments.hpp"
#include "base/text.hpp"
#include "platform/files.hpp"
#include "store/exports.hpp"
#include "store/vault.hpp"

#include <sys/stat.h>

#include <algorithm>

namespace orvane {
namespace {

struct Backing {
    string attachment_uid, kind;
    RECORD(attachment_uid, kind)
};

constexpr const char* backing_files =
    "SELECT a.uid, d.kind FROM customer_credit_docs d JOIN attachments a ON a.id = d.attachment_id"
    " WHERE d.customer_id = ?1";

struct FileName {
    string stem, extension;  // the extension with its point

    string numbered(int copy) const {
        return copy == 1 ? stem + extension : fmt::format("{} ({}){}", stem, copy, extension);
    }
};

// Split at the last point, when what follows looks like an extension.
FileName split_name(const string& name) {
    size_t point = name.rfind('.');
    if (point == string::npos || point == 0) return {name, ""};
    string_view extension = string_view(name).substr(point + 1);
    bool plain = std::ranges::all_of(extension, [](unsigned char c) { return c < 0x80 && std::isalnum(c); });
    if (extension.empty() || extension.size() > 10 || !plain) return {name, ""};
    return {name.substr(0, point), name.substr(point)};
}

// The new name is tried until it is free, so that nothing that was there before is touched.
path make_folder(const path& inside, const string& customer) {
    FileName name{sanitize_file_name(customer), ""};
    for (int copy = 1;; ++copy) {
        path folder = inside / name.numbered(copy);
        if (mkdir(folder.c_str(), 0777) == 0) return folder;
        if (errno != EEXIST) file_error_now();
    }
}

// In a folder that is new, so that only its own files can have the name.
void write_file(const path& folder, const FileName& name, const Bytes& content) {
    path place;
    for (int copy = 1; place.empty() || std::filesystem::exists(place); ++copy) place = folder / name.numbered(copy);
    NewFile file(place);
    file.write(content);
    file.keep();
}

struct Contents {
    string customer;
    vector<AttachmentRow> files;
    map<string, string> labels;  // of the credit document that a file backs
};

Contents contents_of(const View& view, const string& uid) {
    auto customer = find_customer(view, uid);
    Contents contents{customer.name, list_attachments(view, "", EntityRef{"cliente", uid}, Stretch{0, 10'000}), {}};
    auto backings = view.rows<Backing>(backing_files, customer.id);
    for (auto& kind : credit_doc_kinds)
        for (auto& backing : backings)
            if (backing.kind == kind.kind) contents.labels.emplace(backing.attachment_uid, kind.label + " - ");
    return contents;
}

void write_files(const OpenCompany& company, const path& folder, const Contents& contents) {
    Vault vault(company.folder, company.key);
    for (auto& file : contents.files) {
        FileName name = split_name(file.file_name);
        if (auto label = contents.labels.find(file.uid); label != contents.labels.end())
            name.stem = label->second + name.stem;
        name.stem = sanitize_file_name(name.stem);
        write_file(folder, name, vault.read(file.sha256));
    }
}

}  // namespace

Job<ExportedFolder> export_customer_folder(Program& program, const string& uid, const string& chosen) {
    return in_background(program, [uid, inside = export_place(program, chosen)](OpenCompany& company) {
        Contents contents = contents_of(View(company), uid);
        path folder = make_folder(inside, contents.customer);
        or_remove(folder, [&] {
            write_files(company, folder, contents);
            note_export(company, "cliente.exportar_carpeta", "cliente", uid);
        });
        return ExportedFolder{folder.string(), int64_t(contents.files.size())};
    });
}

}  // namespace orvane
