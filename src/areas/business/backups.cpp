#include "areas/business/backups.hpp"

#include "base/random.hpp"
#include "base/text.hpp"
#include "platform/files.hpp"
#include "store/integrity.hpp"
#include "store/migrate.hpp"

#include <sqlite3.h>

namespace orvane {
namespace {

// One moment of the business, under its own key. In one step, since a copy in several starts again whenever somebody
// writes.
void copy_database(OpenCompany& company, const path& file) {
    Database copy(file, OpenMode::create, company.key.bytes);
    copy.script("PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF");  // a broken copy is thrown away
    sqlite3_backup* backup = sqlite3_backup_init(copy.handle(), "main", company.db.handle(), "main");
    int code = backup ? sqlite3_backup_step(backup, -1) : sqlite3_errcode(copy.handle());
    sqlite3_backup_finish(backup);
    if (code != SQLITE_DONE) database_error(copy.handle(), code);
}

string slug(const string& name) {
    string text;
    for (char c : normalize_match_text(name)) {
        bool plain = ('a' <= c && c <= 'z') || ('0' <= c && c <= '9');
        if (plain) text += c;
        else if (!text.empty() && text.back() != '-') text += '-';
    }
    if (text.ends_with('-')) text.pop_back();
    return text.empty() ? "empresa" : text.substr(0, 40);
}

// Gives the finished file its name: the day, where that is taken also the time, and then a number.
path move_into_place(const path& file, const path& folder, const string& company, const string& now) {
    string start = slug(company) + "_" + now.substr(0, 10), minute = "_" + now.substr(11, 2) + now.substr(14, 2),
           second = minute + now.substr(17, 2);
    for (int copy = -1;; ++copy) {
        string end = copy == -1 ? "" : copy == 0 ? minute : copy == 1 ? second : fmt::format("{}-{}", second, copy);
        path place = folder / (start + end + ".erpbackup");
        if (move_if_free(file, place)) return place;
    }
}

// Reads the backup as a restore would.
void prove_backup(const path& file, const string& password, const Manifest& written, const path& scratch,
                  Progress& progress) {
    OpenedBackup opened = read_backup(file, password, scratch, Unpack::database, progress);
    Database db(scratch / "company.db", OpenMode::existing, opened.key.bytes);
    check_integrity(db);
    if (opened.manifest != written || count_rows(db) != written.counts)
        refuse("el respaldo se creó pero no pasó la verificación");
}

BackupResult make_backup(OpenCompany& company, const path& scratch, const path& backups_folder, const string& password,
                         Progress& progress) {
    UnfinishedFolder snapshot(scratch), unnamed(backups_folder / (string(unnamed_backup) + new_uid()));
    progress.begin("Copiando la base de datos", 0);
    BackupSource source{snapshot.folder / "company.db", company.key, company.folder / "documents", {}};
    copy_database(company, source.database);
    string now = now_text();
    {
        Database db(source.database, OpenMode::existing, company.key.bytes);
        check_integrity(db);
        source.manifest.app_version = ORVANE_VERSION;
        source.manifest.schema_version = db.value<int64_t>("PRAGMA user_version");
        source.manifest.company_uid = company.uid;
        source.manifest.company_name = company.name;
        source.manifest.created_at = now;
        source.manifest.counts = count_rows(db);
    }
    Manifest manifest = write_backup(source, password, unnamed.folder / "backup", progress);
    path file = move_into_place(unnamed.folder / "backup", backups_folder, company.name, now);
    prove_backup(file, password, manifest, snapshot.folder, progress);

    BackupResult result{file.string(), file.filename().string(), File(file, File::read_only).size(),
                        std::move(manifest), true};
    Change change(company);
    change.audit("respaldo.crear", "respaldo", result.file_name, {},
                 fmt::format(R"({{"bytes":{},"verificado":true}})", result.size_bytes));
    change.commit();
    return result;
}

struct RestoredCompany {
    UnfinishedFolder folder;
    DataKey key;
    CompanyRef ref;
};

struct Origin {
    string creado, desde_respaldo, empresa_original;
    RECORD(creado, desde_respaldo, empresa_original)
};

void check_counts(Database& db, const Manifest& manifest) {
    if (db.value<int64_t>("PRAGMA user_version") != manifest.schema_version) return;
    auto counts = count_rows(db);
    for (auto& [table, count] : manifest.counts)
        if (table != "audit_log" && (!counts.contains(table) || counts[table] != count))
            refuse("el respaldo no coincide con su manifiesto en la tabla {}", table);
}

// Gives the restored business an identity of its own.
CompanyRef adopt(Database& db, const string& uid, const Manifest& manifest, const string& file_name,
                 const string& user_name) {
    string now = now_text(), name = fmt::format("{} (restaurada {})", manifest.company_name, now.substr(0, 10));
    string profile = db.row<string>("SELECT value FROM app_meta WHERE key = 'profile'").value_or("emprendedor");
    auto known = find_text<CompanyProfile>(profile);
    if (!known) refuse("perfil desconocido: {}", profile);
    Transaction transaction(db, Transaction::writing);
    for (auto& [key, value] : map<string, string>{{"company_uid", uid}, {"company_name", name}})
        db.run(
            "INSERT INTO app_meta (key, value) VALUES (?1, ?2) ON CONFLICT(key) DO UPDATE SET value = excluded.value",
            key, value);
    append_audit(db, {user_name,
                      "empresa.restaurar",
                      "empresa",
                      uid,
                      {},
                      to_json(Origin{manifest.created_at, file_name, manifest.company_uid}),
                      {}});
    transaction.commit();
    return {uid, name, *known, now};
}

RestoredCompany restore(const path& place, const path& file, const string& password, const string& user_name,
                        Progress& progress) {
    UnfinishedFolder folder(place);
    string uid = place.filename().string();
    OpenedBackup opened = read_backup(file, password, folder.folder, Unpack::everything, progress);
    make_folders(folder.folder / "documents");
    progress.begin("Revisando el negocio", 0);
    CompanyRef ref = [&] {
        Database db(folder.folder / "company.db", OpenMode::existing, opened.key.bytes);
        check_integrity(db);
        check_counts(db, opened.manifest);
        migrate(db);
        return adopt(db, uid, opened.manifest, valid_text(file.filename().string()), user_name);
    }();
    folder.flush();
    return {std::move(folder), opened.key, std::move(ref)};
}

}  // namespace

Job<BackupResult> create_backup(Program& program, const string& password) {
    return in_background(program,
                         [=, scratch = program.new_company_folder(new_uid()), backups_folder = program.backups_folder(),
                          progress = program.begin_long_work()](OpenCompany& company) {
                             return make_backup(company, scratch, backups_folder, password, *progress);
                         });
}

Job<CompanyRef> restore_backup(Program& program, const string& file, const string& password) {
    if (!program.company().user) throw Error("sin_permiso", "no tienes permiso para restaurar respaldos");
    string user_name = program.company().require("respaldos.restaurar").username;
    auto restored = std::make_shared<optional<RestoredCompany>>();
    return {[=, place = program.new_company_folder(new_uid()), progress = program.begin_long_work()] {
                restored->emplace(restore(place, file, password, user_name, *progress));
            },
            [=, &program] {
                auto& [folder, key, company] = **restored;
                program.add_company(company, key, folder);
                return company;
            }};
}

}  // namespace orvane
