#include "areas/customers/folder_export.hpp"

#include "areas/customers/credit.hpp"
#include "areas/customers/customers.hpp"
#include "base/text.hpp"
#include "store/vault.hpp"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

namespace orvane {
namespace {

struct StoredFile {
    string uid, sha256, file_name;
    RECORD(uid, sha256, file_name)
};

struct Backing {
    string attachment_uid, kind;
    RECORD(attachment_uid, kind)
};

constexpr const char* linked_files =
    "SELECT a.uid, a.sha256, a.file_name FROM attachment_links l JOIN attachments a ON a.id = l.attachment_id"
    " WHERE l.entity = 'cliente' AND l.entity_id = ?1 AND a.archived_at IS NULL ORDER BY a.created_at DESC, a.id DESC LIMIT 10000";

constexpr const char* backing_files =
    "SELECT a.uid, d.kind FROM customer_credit_docs d JOIN attachments a ON a.id = d.attachment_id WHERE d.customer_id = ?1";

struct FileName {
    string stem, extension;  // the extension with its point

    string numbered(int copy) const { return copy == 1 ? stem + extension : fmt::format("{} ({}){}", stem, copy, extension); }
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

void write_new(const path& folder, const FileName& name, const Bytes& content) {
    int file = -1;
    for (int copy = 1; file < 0; ++copy) {
        file = open((folder / name.numbered(copy)).c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (file < 0 && errno != EEXIST) file_error_now();
    }
    for (size_t done = 0; done < content.size();) {
        auto written = write(file, content.data() + done, content.size() - done);
        if (written < 0) {
            int failure = errno;
            close(file);
            errno = failure;
            file_error_now();
        }
        done += size_t(written);
    }
    if (close(file) != 0) file_error_now();
}

struct Export {
    string uid, customer, user_name;
    path inside, database;
    DataKey key;
    vector<StoredFile> files;
    map<string, string> labels;  // of the credit document that a file backs
    path folder = {};

    void run() {
        folder = make_folder(inside, customer);
        try {
            write_files();
            // The user may have gone on to another business, so the entry is written through a connection of its own.
            Database db(database, OpenMode::existing, key.bytes);
            Transaction transaction(db, Transaction::writing);
            append_audit(db, {user_name, "cliente.exportar_carpeta", "cliente", uid, {}, {}, {}});
            transaction.commit();
        } catch (...) {  // half an export must not look complete
            std::error_code ignored;
            std::filesystem::remove_all(folder, ignored);
            throw;
        }
    }

    void write_files() const {
        Vault vault(database.parent_path(), key);
        for (auto& file : files) {
            FileName name = split_name(file.file_name);
            if (auto label = labels.find(file.uid); label != labels.end()) name.stem = label->second + " - " + name.stem;
            name.stem = sanitize_file_name(name.stem);
            write_new(folder, name, vault.read(file.sha256));
        }
    }
};

}  // namespace

Job<ExportedFolder> export_customer_folder(Program& program, const string& uid, const string& folder) {
    auto job = program.view([&](View& view) {
        auto customer = find_customer(view, uid);
        auto work = std::make_shared<Export>(Export{uid, customer.name, view.user().username, folder, view.company.db.file(), view.company.key,
                                                   view.rows<StoredFile>(linked_files, customer.id), {}});
        auto backings = view.rows<Backing>(backing_files, customer.id);
        for (auto& kind : credit_doc_kinds)
            for (auto& backing : backings)
                if (backing.kind == kind.kind) work->labels.emplace(backing.attachment_uid, kind.label);
        return work;
    });
    return {[job] { job->run(); }, [job] { return ExportedFolder{job->folder.string(), int64_t(job->files.size())}; }};
}

}  // namespace orvane
