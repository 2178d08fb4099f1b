// One encrypted file with everything that a business is: its database, its key and its documents. Writing and reading
// take the memory of a few pieces, however large the business.
#pragma once

#include "store/data_key.hpp"
#include "store/progress.hpp"

namespace orvane {

struct FileEntry {
    string path, sha256;
    uint64_t size;
    RECORD(path, sha256, size)
    bool operator==(const FileEntry&) const = default;
};

struct Manifest {  // what a backup says about itself
    string format = "orvane-erpbackup";
    uint16_t format_version = 1;
    string app_version;
    int64_t schema_version;
    string company_uid, company_name, created_at;
    map<string, int64_t> counts;  // rows of each table
    vector<FileEntry> files;
    RECORD(format, format_version, app_version, schema_version, company_uid, company_name, created_at, counts, files)
    bool operator==(const Manifest&) const = default;
};

struct BackupSource {
    path database;  // a copy that nobody writes to
    DataKey key;
    path documents;
    Manifest manifest;  // all of it but the files
};

// Writes the file onto the disk, and answers the manifest that is in it.
Manifest write_backup(const BackupSource& source, string_view password, const path& file, Progress& progress);

struct OpenedBackup {
    Manifest manifest;
    DataKey key;
};
enum class Unpack { everything, database };

// Proves the whole file before anything of it is written into the folder. What it refuses half-way, its caller removes.
OpenedBackup read_backup(const path& file, string_view password, const path& folder, Unpack what, Progress& progress);

bool is_safe_entry_path(string_view name);  // relative, and made of plain names only

}  // namespace orvane
