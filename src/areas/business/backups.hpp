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
    vector<string> lost_documents;  // file names of those that are missing or damaged, here and so in the backup
    RECORD(path, file_name, size_bytes, manifest, verified, lost_documents)
};

struct RestoredCompany {
    CompanyRef company;
    vector<string> lost_documents;  // file names of those that the backup did not bring back
    RECORD((flat, company), lost_documents)
};

Job<BackupResult> create_backup(Program& program, const string& password);
// As a new business beside the others.
Job<RestoredCompany> restore_backup(Program& program, const string& file, const string& password);

}  // namespace orvane
