#include "store/audit.hpp"

#include "base/clock.hpp"
#include "base/money.hpp"
#include "base/random.hpp"
#include "store/company.hpp"
#include "store/damage.hpp"

#include <openssl/evp.h>

#include <future>
#include <thread>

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

// Threads that look the algorithm up for every short text spend their time waiting for each other.
string sha256_of(const string& text) {
    thread_local const auto context = [] {
        unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> made(EVP_MD_CTX_new(), EVP_MD_CTX_free);
        EVP_DigestInit_ex2(made.get(), EVP_sha256(), nullptr);
        return made;
    }();
    unsigned char digest[32];
    if (!EVP_DigestInit_ex2(context.get(), nullptr, nullptr) ||
        !EVP_DigestUpdate(context.get(), text.data(), text.size()) ||
        !EVP_DigestFinal_ex(context.get(), digest, nullptr))
        throw Error("interno", "no se pudo calcular la huella de la auditoría");
    return hex(digest);
}

string hash_of(const StoredEntry& entry) {
    thread_local string text;
    text = '[';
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
    return sha256_of(text);
}

// What a part of the chain, proven by itself, says about its entries up to the first broken one.
struct ProvenPart {
    int64_t entries = 0, first_id = 0;
    string first_link, last_hash;
    optional<int64_t> broken_at;
};

ProvenPart prove(Database& db, int64_t first_id, int64_t last_id) {
    ProvenPart part;
    StoredEntry entry;
    bool reading = false;
    auto add = [&](bool sound) {
        if (part.entries++ == 0) part.first_id = entry.id, part.first_link = entry.prev_hash;
        if (!sound) part.broken_at = entry.id;
        part.last_hash = entry.hash;
    };
    try {
        db.select(
            "SELECT id, prev_hash, ts_utc, user_name, action, entity, entity_id, before_json, after_json, reason, hash"
            " FROM audit_log WHERE id BETWEEN ?1 AND ?2 ORDER BY id",
            {first_id, last_id}, [&](Row& row) {
                reading = true;
                type_of<StoredEntry>().column(row, &entry);
                reading = false;
                bool linked = part.entries == 0 || entry.prev_hash == part.last_hash;
                add(linked && entry.hash == hash_of(entry));
                return !part.broken_at;
            });
    } catch (const Error&) {
        if (!reading) throw;
        add(false);  // it is no valid text, and so not as this program wrote it
    }
    require_undamaged(db);
    return part;
}

// A long chain is proven in several parts at once, each through a connection of its own.
vector<ProvenPart> prove_at_once(OpenCompany& company, Database& db, int64_t first_id, int64_t last_id) {
    constexpr int64_t worth_a_thread = 5'000;
    Wide ids = Wide(last_id) - first_id + 1;  // an entry put in from outside can have any id
    Wide count = std::min<Wide>(ids / worth_a_thread, std::thread::hardware_concurrency());
    if (count <= 1) return {prove(db, first_id, last_id)};
    vector<std::future<ProvenPart>> running;
    for (Wide i = 0; i < count; ++i) {
        auto from = int64_t(first_id + ids * i / count), to = int64_t(first_id + ids * (i + 1) / count - 1);
        running.push_back(std::async(std::launch::async, [&company, from, to] {
            Database own = company.connect();
            return prove(own, from, to);
        }));
    }
    vector<ProvenPart> proven;
    for (auto& part : running) proven.push_back(part.get());
    return proven;
}

}  // namespace

void append_audit(Database& db, const AuditEntry& entry) {
    auto last_hash = db.row<string>("SELECT valid_text(hash) FROM audit_log ORDER BY id DESC LIMIT 1");
    StoredEntry row{0,
                    last_hash.value_or(genesis_hash),
                    now_text(),
                    entry.user_name,
                    entry.action,
                    entry.entity,
                    entry.entity_id,
                    entry.before_json,
                    entry.after_json,
                    entry.reason,
                    ""};
    row.hash = hash_of(row);
    db.run(
        "INSERT INTO audit_log (ts_utc, user_name, action, entity, entity_id, before_json, after_json, reason,"
        " prev_hash, hash) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10)",
        row.ts_utc, row.user_name, row.action, row.entity, row.entity_id, row.before_json, row.after_json, row.reason,
        row.prev_hash, row.hash);
}

AuditWatch::AuditWatch() : last_hash_(genesis_hash) {}

const AuditCheck& AuditWatch::check_new(OpenCompany& company) {
    if (!result_.ok) return result_;
    // The first look reads the whole log. Damage in it must not spoil the connection of the command that asks.
    optional<Database> own = last_id_ ? nullopt : optional(company.connect());
    Database& db = own ? *own : company.db;
    auto id = [&](string_view sql) { return db.value<optional<int64_t>>(sql); };
    auto last_id = id("SELECT max(id) FROM audit_log");
    if (last_id <= last_id_) return result_;
    int64_t first_id = last_id_ ? *last_id_ + 1 : *id("SELECT min(id) FROM audit_log");
    for (auto& part : prove_at_once(company, db, first_id, *last_id)) {
        if (part.entries == 0) continue;
        bool joined = part.first_link == last_hash_;
        result_.entries += joined ? part.entries : 1;
        result_.broken_at = joined ? part.broken_at : part.first_id;
        result_.ok = !result_.broken_at;
        if (!result_.ok) break;
        last_hash_ = std::move(part.last_hash);
    }
    last_id_ = last_id;
    return result_;
}

}  // namespace orvane
