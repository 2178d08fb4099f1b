// The program without its window: calls FOLDER [--empresa UID]. One JSON object a line in, one line out.
// FOLDER holds the data, the documents and, here only, the keys, so that two of these on one folder are two windows.
#include "desktop/dispatch.hpp"

#include "base/random.hpp"
#include "base/text.hpp"
#include "store/database.hpp"

#include <sqlite3.h>
#include <boost/json.hpp>

#include <fstream>
#include <iostream>

using namespace orvane;

namespace {

struct FolderKeys : KeyStore {
    path folder;

    explicit FolderKeys(path folder) : folder(std::move(folder)) { std::filesystem::create_directories(this->folder); }
    void store(const string& uid, const string& key) override {
        if ((std::ofstream(folder / uid) << key).flush()) return;
        if (errno == EACCES || errno == EROFS) throw Error("archivo", "no se puede escribir en la carpeta de datos");
        file_error_now();
    }
    string load(const string& uid) override {
        string key;
        if (!(std::ifstream(folder / uid) >> key)) key_store_error(no_key_stored);
        return key;
    }
    void remove(const string& uid) override { std::filesystem::remove(folder / uid); }
};

struct NoWindow : Shell {
    void set_title(const string&) override {}
    void open_window(const string&) override {}
    void run(function<void()> work, function<void()> done) override { work(), done(); }
};

json::value value_of(sqlite3_stmt* statement, int column) {
    switch (sqlite3_column_type(statement, column)) {
        case SQLITE_NULL:
            return nullptr;
        case SQLITE_INTEGER:
            return sqlite3_column_int64(statement, column);
        case SQLITE_FLOAT:
            return sqlite3_column_double(statement, column);
    }
    auto* bytes = static_cast<const unsigned char*>(sqlite3_column_blob(statement, column));
    span<const unsigned char> all(bytes, size_t(sqlite3_column_bytes(statement, column)));
    if (sqlite3_column_type(statement, column) == SQLITE_BLOB) return json::value(hex(all));
    return json::value(string(all.begin(), all.end()));
}

string run_sql(Program& program, string_view sql) {
    sqlite3* db = program.company().db.handle();
    sqlite3_stmt* prepared = nullptr;
    const char* rest = nullptr;
    int code = sqlite3_prepare_v2(db, sql.data(), int(sql.size()), &prepared, &rest);
    unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)> statement(prepared, sqlite3_finalize);
    if (code != SQLITE_OK) database_error(db, code);
    if (!prepared || !trim(string_view(rest, sql.data() + sql.size())).empty())
        throw Unreadable{"one statement at a time"};
    json::array rows;
    while ((code = sqlite3_step(prepared)) == SQLITE_ROW) {
        json::array row;
        for (int i = 0; i < sqlite3_column_count(prepared); ++i) row.push_back(value_of(prepared, i));
        rows.push_back(std::move(row));
    }
    if (code != SQLITE_DONE) database_error(db, code);
    return json::serialize(rows);
}

void answer_line(Program& program, const string& line, const Reply& answer) {
    boost::system::error_code error;
    json::value message = json::parse(line, error);
    auto text = [&](const char* kind) {
        auto* object = message.if_object();
        auto* value = object ? object->if_contains(kind) : nullptr;
        return value ? value->if_string() : nullptr;
    };
    if (text("call")) return dispatch(program, line, answer);
    if (auto* sql = text("sql")) return answer(ok_reply(run_sql(program, *sql)));
    auto* clock = text("clock");
    if (!clock) throw Unreadable{"a line is a JSON object with the text call, sql or clock"};
    auto time = parse_time(*clock);
    if (!time) throw Unreadable{"the clock is set like this: 2025-03-14T18:00:00Z"};
    stop_clock(*time);
    answer(ok_reply("null"));
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2 && !(count == 4 && string_view(arguments[2]) == "--empresa"))
        return std::cerr << "calls FOLDER [--empresa UID]\n", 2;
    path folder = std::filesystem::absolute(arguments[1]);
    NoWindow shell;
    try {
        FolderKeys keys(folder / "keys");
        Program program({folder / "OrvaneERP", folder, count == 4 ? optional<string>(arguments[3]) : nullopt}, keys,
                        shell);
        auto answer = [](const string& text) { std::cout << text << std::endl; };
        for (string line; std::getline(std::cin, line);) {
            try {
                answer_line(program, line, answer);
            } catch (...) { answer(refused_reply(std::current_exception())); }
        }
    } catch (const std::exception& error) { return std::cerr << error.what() << "\n", 1; }
}
