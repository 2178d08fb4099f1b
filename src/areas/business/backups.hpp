// Backups of the open business, and businesses made from backups.
#pragma once

#include "store/backup.hpp"
#include "store/command.hpp"

namespace orvane {

struct BackupResult {
    string path, file_name;
    uint64_t size_bytes;
    Manifest manifest;
    bool verified;
    RECORD(path, file_name, size_bytes, manifest, verified)
};

Job<BackupResult> create_backup(Program& program, const string& password);
Job<CompanyRef> restore_backup(Program& program, const string& file,
                               const string& password);  // as a new business beside the others

}  // namespace orvane
