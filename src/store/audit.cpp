#include "store/audit.hpp"

#include "base/clock.hpp"
#include "base/random.hpp"

#include <openssl/sha.h>

namespace orvane {
namespace {

const string genesis_hash(64, '0');

struct StoredEntry {
    int64_t id;
    string prev_hash, ts_utc, user_name, action, entity;
    optional<string> entity_id, before_json, after_json, reason;
    string hash;
    RECORD(id, prev_hash, ts_utc, user_name, action, entity, entity_id, before_json, after_json, reason, hash)
};

string hash_of(const StoredEntry& entry) {
    string text = "[";
    for (auto* field : {&entry.prev_hash, &entry.ts_utc, &entry.user_name, &entry.action, &entry.entity}) {
        write_text(*field, text);
        text += ',';
    }
    for (auto* field : {&entry.entity_id, &entry.before_json, &entry.after_json, &entry.reason}) {
        if (*field) write_text(**field, text);
        else text += "null";
        text += ',';
    }
    text.back() = ']';
    unsigned char digest[SHA256_DIGEST_LENGTH];
    SHA256(reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest);
    return hex(digest);
}

}  // namespace

void append_audit(Database& db, const AuditEntry& entry) {
    StoredEntry row{0, db.row<string>("SELECT hash FROM audit_log ORDER BY id DESC LIMIT 1").value_or(genesis_hash),
                    now_text(), entry.user_name, entry.action, entry.entity,
                    entry.entity_id, entry.before_json, entry.after_json, entry.reason, ""};
    row.hash = hash_of(row);
    db.run("INSERT INTO audit_log (ts_utc, user_name, action, entity, entity_id, before_json, after_json, reason, prev_hash, hash)"
           " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10)",
           row.ts_utc, row.user_name, row.action, row.entity, row.entity_id, row.before_json, row.after_json, row.reason,
           row.prev_hash, row.hash);
}

const AuditCheck& AuditWatch::check_all(Database& db) {
    result_ = {};
    last_id_ = 0;
    last_hash_ = genesis_hash;
    return check_new(db);
}

const AuditCheck& AuditWatch::check_new(Database& db) {
    if (last_hash_.empty()) last_hash_ = genesis_hash;
    if (!result_.ok) return result_;
    db.select("SELECT id, prev_hash, ts_utc, user_name, action, entity, entity_id, before_json, after_json, reason, hash"
              " FROM audit_log WHERE id > ?1 ORDER BY id",
              {last_id_}, [&](Row& row) {
                  StoredEntry entry;
                  type_of<StoredEntry>().column(row, &entry);
                  ++result_.entries;
                  result_.ok = entry.prev_hash == last_hash_ && entry.hash == hash_of(entry);
                  if (!result_.ok) result_.broken_at = entry.id;
                  last_id_ = entry.id;
                  last_hash_ = entry.hash;
                  return result_.ok;
              });
    return result_;
}

}  // namespace orvane
