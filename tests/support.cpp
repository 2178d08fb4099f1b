#include "support.hpp"

#include <sqlite3.h>

#include <fstream>

namespace orvane {

TemporaryFolder::TemporaryFolder() {
    string name = (std::filesystem::temp_directory_path() / "orvane-test-XXXXXX").string();
    folder = mkdtemp(name.data());
}

json::value TestProgram::reply(string_view name, string_view args) {
    json::value answer;
    dispatch(program, fmt::format(R"({{"call":"{}","args":{}}})", name, args),
             [&](const string& text) { answer = json::parse(text); });
    return answer;
}

json::value TestProgram::call(string_view name, string_view args) {
    auto answer = reply(name, args);
    auto* ok = answer.as_object().if_contains("ok");
    if (!ok) throw std::runtime_error(fmt::format("{} {}: {}", name, args, json::serialize(answer)));
    return *ok;
}

string TestProgram::refused(string_view name, string_view args) {
    auto answer = reply(name, args);
    auto* refusal = answer.as_object().if_contains("refused");
    if (!refusal)
        throw std::runtime_error(fmt::format("{} {} was not refused: {}", name, args, json::serialize(answer)));
    return string(refusal->is_string() ? refusal->get_string() : refusal->at("message").as_string());
}

// All the migrations take a tenth of a second. So a business is created once for each profile, and its tests begin with
// copies.
static TestProgram& created_once(string_view profile) {
    static map<string, unique_ptr<TestProgram>> created;
    auto& program = created[string(profile)];
    if (!program) {
        program = std::make_unique<TestProgram>();
        program->call("create_company", fmt::format(R"({{"name":"Prueba","profile":"{}"}})", profile));
    }
    return *program;
}

TestBusiness::TestBusiness(string_view profile) {
    setenv("TZ", "America/Santiago", 1);
    tzset();
    stop_clock(*parse_time("2025-03-14T18:00:00Z"));
    TestProgram& original = created_once(profile);
    CompanyRef company = original.program.companies().front();
    uid = company.uid;
    UnfinishedFolder folder(program.new_company_folder(uid));
    copy(original.program.company_folder(uid), folder.folder, std::filesystem::copy_options::recursive);
    program.add_company(company, *parse_recovery_key(original.keys.load(uid)), folder);
    call("open_company", fmt::format(R"({{"uid":"{}"}})", uid));
    db().script("PRAGMA synchronous = OFF");  // no test cuts the power
}

// A failing test has said enough.
TestBusiness::~TestBusiness() {
    if (!rules_hold || testing::Test::HasFailure() || std::uncaught_exceptions() > 0) return;
    try {
        for (auto& broken : broken_rules(db())) ADD_FAILURE() << broken;
    } catch (const Error& error) { ADD_FAILURE() << error.text; }
}

string TestBusiness::last_note() {
    return value<string>("SELECT after_json ->> 'texto' FROM audit_log ORDER BY id DESC LIMIT 1");
}

map<string, int64_t> TestBusiness::booked(string_view from, string_view to) {
    map<string, int64_t> balances;
    auto journal = ask("journal", {{"from", from}, {"to", to}});
    for (auto& entry : journal.as_array())
        for (auto& line : entry.at("lines").as_array())
            balances[at(line, "/account_name")] +=
                line.at("debit_minor").as_int64() - line.at("credit_minor").as_int64();
    return balances;
}

void TestBusiness::hold_only(vector<string> rights) {
    std::ranges::sort(rights);
    program.company().user->permissions = rights;
}

void TestBusiness::forbid(string_view right) { std::erase(program.company().user->permissions, right); }

// Each rule is one paragraph of the file: its name and its query. The first one says what the file is.
vector<string> broken_rules(Database& db) {
    static const string rules = file_content(tests_folder() / "invariants.sql");
    auto note = [](void* rows, int count, char** values, char** names) {
        for (int i = 0; i < count; ++i)
            static_cast<string*>(rows)->append(fmt::format(" {}={}", names[i], values[i] ? values[i] : "NULL"));
        return 0;
    };
    vector<string> broken;
    for (size_t end = rules.find("\n\n"); end != string::npos;) {
        size_t begin = end + 2;
        end = rules.find("\n\n", begin);
        string rule = rules.substr(begin, end - begin), rows;
        int code = sqlite3_exec(db.handle(), rule.c_str(), note, &rows, nullptr);
        if (code != SQLITE_OK) database_error(db.handle(), code);
        if (!rows.empty()) broken.push_back(rule.substr(0, rule.find('\n')) + ":" + rows);
    }
    return broken;
}

path tests_folder() { return TESTS_FOLDER; }

json::value shared_cases(string_view name) {
    std::ifstream file(tests_folder() / "cases" / fmt::format("{}.json", name));
    return json::parse(file);
}

string at(const json::value& value, string_view pointer) {
    const json::value& found = value.at_pointer(pointer);
    return found.is_string() ? string(found.get_string()) : json::serialize(found);
}

json::value changed(json::value value, const json::value& changes) {
    if (!value.is_object() || !changes.is_object()) return changes;
    for (auto& [key, change] : changes.get_object()) value.get_object()[key] = changed(value.get_object()[key], change);
    return value;
}

string repeated(string_view text, int times) {
    string all;
    while (times-- > 0) all += text;
    return all;
}

string file_content(const path& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator(stream), {}};
}

}  // namespace orvane
