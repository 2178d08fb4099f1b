#include "bench/years.hpp"

#include "store/cipher.hpp"
#include "store/migrate.hpp"

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/file.h>

#include <fstream>
#include <iostream>
#include <ranges>
#include <set>

namespace orvane {
namespace {

namespace fs = std::filesystem;

map<string, void (*)(Maker&)>& makers() {
    static map<string, void (*)(Maker&)> all;
    return all;
}

path this_program() { return fs::read_symlink("/proc/self/exe"); }
path shelf() { return this_program().parent_path() / "ten-years"; }

string read_text(const path& file) {
    std::ifstream stream(file);
    return {std::istreambuf_iterator<char>(stream), {}};
}

void set_clock(const string& day, string_view time) { stop_clock(*parse_time(fmt::format("{}T{}:00Z", day, time))); }

// Formatting changes nothing that is made. A source newer than this program would give its name to what the old one
// makes.
string hash_with(const string& before, const path& source) {
    if (fs::last_write_time(source) > fs::last_write_time(this_program()))
        throw std::runtime_error(source.string() + " has changed: build bench first");
    string text = read_text(source);
    std::erase_if(text, [](unsigned char byte) { return std::isspace(byte) || byte == '"'; });
    return Sha256().add(before).add(text).hex_digest();
}

string hash_of_schema() {
    fs::directory_iterator files(tests_folder() / "../src/store/migrations");
    string hash = first_day + last_day;
    for (auto& file : std::set<path>(begin(files), end(files)))
        if (file.filename() != "indexes.sql") hash = hash_with(hash, file);
    return hash;
}

// A layer is half a gigabyte, so only those that were last used stay.
void clear_old(const string& name) {
    constexpr size_t kept = 4;
    std::multimap<fs::file_time_type, path, std::greater<>> layers;
    for (auto& entry : fs::directory_iterator(shelf()))
        if (entry.is_directory() && entry.path().filename().string().starts_with(name + "-"))
            layers.emplace(entry.last_write_time(), entry.path());
    for (auto& [used, layer] : layers | std::views::drop(kept)) fs::remove_all(layer);
}

void make_layer(const string& name, const optional<path>& below, const path& layer) {
    struct Lock {
        int file;
        ~Lock() { close(file); }
    } lock{open((shelf() / (name + ".lock")).c_str(), O_RDONLY | O_CREAT | O_CLOEXEC, 0666)};
    std::cerr << "making the layer " << layer.filename().string() << " " << std::flush;
    flock(lock.file, LOCK_EX);
    if (!fs::exists(layer)) {  // else another bench has just made it
        Maker maker(below);
        makers().at(name)(maker);
        maker.save(shelf() / (name + ".new"));
        fs::rename(shelf() / (name + ".new"), layer);
        clear_old(name);
    }
    std::cerr << "\n";
}

path made_up_to(string_view last_layer) {
    fs::create_directories(shelf());
    string hash = hash_of_schema();
    optional<path> below;
    for (auto& name : layer_names) {
        if (makers().contains(name)) {
            hash = hash_with(hash, tests_folder() / "bench/years" / (name + ".cpp"));
            path layer = shelf() / (name + "-" + hash.substr(0, 12));
            if (!fs::exists(layer)) make_layer(name, below, layer);
            fs::last_write_time(layer, fs::file_time_type::clock::now());
            below = layer;
        }
        if (name == last_layer) break;
    }
    return *below;
}

// The layer was made with the indexes of that day. Those that the program no longer has must not help it.
void drop_foreign_indexes(Database& db) {
    Database fresh(":memory:", OpenMode::create);
    migrate(fresh);
    for (auto& name : db.rows<string>("SELECT name FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL")) {
        auto sql = [&](Database& in) { return in.row<string>("SELECT sql FROM sqlite_master WHERE name = ?1", name); };
        if (sql(db) != sql(fresh)) db.script("DROP INDEX " + name);
    }
}

void add_copy(Program& program, const CompanyRef& company, const DataKey& key, const path& from) {
    UnfinishedFolder folder(program.new_company_folder(company.uid));
    fs::copy(from, folder.folder, fs::copy_options::recursive);
    program.add_company(company, key, folder);
}

struct Label {  // what a layer says about the business in it
    CompanyRef company;
    string key;
    RECORD(company, key)
};

int skip_transactions(void*, int action, const char*, const char*, const char*, const char*) {
    return action == SQLITE_TRANSACTION ? SQLITE_IGNORE : SQLITE_OK;
}

}  // namespace

Layer::Layer(const char* name, void (*make)(Maker&)) { makers()[name] = make; }

TenYears::TenYears(string_view last_layer) : TenYears(From{made_up_to(last_layer)}) {}

TenYears::TenYears(const From& from) {
    setenv("TZ", "America/Santiago", 1);
    tzset();
    set_clock(from.layer ? last_day : first_day, from.layer ? "23:00" : "11:00");
    if (from.layer) {
        auto [company, key_text] = from_json<Label>(read_text(*from.layer / "label.json"));
        DataKey key = *parse_recovery_key(key_text);
        add_copy(program, company, key, *from.layer / "business");
        uid = company.uid;
        Database db(program.company_folder(uid) / "company.db", OpenMode::existing, key.bytes);
        drop_foreign_indexes(db);
    } else {
        uid = at(call("create_company", R"({"name":"Ferretería Diez Años","profile":"empresa"})"), "/company/uid");
    }
    call("open_company", fmt::format(R"({{"uid":"{}"}})", uid));
    db().script("PRAGMA wal_checkpoint(TRUNCATE)");
}

void hand_over(TenYears& years, Program& to) {
    add_copy(to, years.program.companies().front(), years.program.company().key, years.program.company().folder);
}

Maker::Maker(const optional<path>& below) : TenYears(From{below}) {
    db().script("PRAGMA synchronous = OFF; PRAGMA cache_size = -1500000");
    set_clock(today, "12:00");
}

// Encrypting the pages of every single commit would take most of the time. So the commands share one transaction, in
// which their own BEGIN and COMMIT do nothing.
void Maker::begin_batch() {
    if (db().in_transaction()) return;
    db().script("BEGIN");
    sqlite3_set_authorizer(db().handle(), skip_transactions, nullptr);
}

void Maker::end_batch() {
    if (!db().in_transaction()) return;
    sqlite3_set_authorizer(db().handle(), nullptr, nullptr);
    // The idle statements that were prepared to do nothing must be prepared again; only setting an authorizer sees to
    // that.
    sqlite3_set_authorizer(
        db().handle(), [](void*, int, const char*, const char*, const char*, const char*) { return SQLITE_OK; },
        nullptr);
    db().script("COMMIT");
}

json::value Maker::call_with(string_view name, string_view args) {
    stop_clock(now() + std::chrono::seconds(10));
    const Command* command = find_command(name);
    if (!command || command->frame == Command::on_program) {  // it may write through a connection of its own
        end_batch();
        return TestProgram::call(name, args);
    }
    begin_batch();
    db().run("SAVEPOINT command");
    try {
        json::value answer = TestProgram::call(name, args);
        db().run("RELEASE command");
        return answer;
    } catch (...) {
        db().script("ROLLBACK TO command; RELEASE command");
        throw;
    }
}

int Maker::weekday() const { return int(std::chrono::weekday(*parse_date(today)).iso_encoding()); }

void Maker::walk(const function<void()>& day) {
    for (today = first_day;; today = add_days(today, 1)) {
        set_clock(today, "12:00");
        day();
        while (!agenda_.empty() && agenda_.begin()->first <= today) agenda_.extract(agenda_.begin()).mapped()();
        if (today.ends_with("-12-31")) std::cerr << "." << std::flush;
        if (today == last_day) break;
    }
    agenda_.clear();
}

void Maker::later(int days, function<void()> work) { agenda_.emplace(add_days(today, days), std::move(work)); }

size_t Maker::favouring_first(size_t count) {
    int64_t draw = between(0, 9'999);
    return size_t(draw * draw * draw * int64_t(count) / 1'000'000'000'000);
}

void Maker::save(const path& layer) {
    end_batch();
    db().script("PRAGMA wal_checkpoint(TRUNCATE)");
    fs::remove_all(layer);
    fs::create_directories(layer);
    fs::copy(program.company().folder, layer / "business", fs::copy_options::recursive);
    std::ofstream(layer / "label.json") << to_json(Label{program.companies().front(), keys.load(uid)});
}

}  // namespace orvane
