// The program without its window: calls FOLDER [--empresa UID]. One JSON object a line in, one line out.
// FOLDER holds the data, the documents and, here only, the keys, so that two of these on one folder are two windows.
#include "desktop/dispatch.hpp"

#include "store/database.hpp"

#include <boost/json.hpp>
#include <sqlite3.h>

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

string run_sql(Program& program, const string& sql) {
    sqlite3* db = program.company().db.handle();
    sqlite3_stmt* statement = nullptr;
    if (int code = sqlite3_prepare_v2(db, sql.c_str(), -1, &statement, nullptr); code != SQLITE_OK) database_error(db, code);
    json::array rows;
    int code;
    while ((code = sqlite3_step(statement)) == SQLITE_ROW) {
        json::array row;
        for (int i = 0; i < sqlite3_column_count(statement); ++i) {
            auto text = [&] { return reinterpret_cast<const char*>(sqlite3_column_text(statement, i)); };
            switch (sqlite3_column_type(statement, i)) {
                case SQLITE_NULL: row.emplace_back(nullptr); break;
                case SQLITE_INTEGER: row.emplace_back(sqlite3_column_int64(statement, i)); break;
                case SQLITE_FLOAT: row.emplace_back(sqlite3_column_double(statement, i)); break;
                default: row.emplace_back(text());
            }
        }
        rows.push_back(std::move(row));
    }
    sqlite3_finalize(statement);
    if (code != SQLITE_DONE) database_error(db, code);
    return json::serialize(rows);
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2 && !(count == 4 && string_view(arguments[2]) == "--empresa"))
        return std::cerr << "calls FOLDER [--empresa UID]\n", 2;
    path folder = std::filesystem::absolute(arguments[1]);
    FolderKeys keys(folder / "keys");
    NoWindow shell;
    try {
        Program program({folder / "OrvaneERP", folder / "Documentos", count == 4 ? optional<string>(arguments[3]) : nullopt}, keys, shell);
        auto answer = [](const string& text) { std::cout << text << std::endl; };
        for (string line; std::getline(std::cin, line);) {
            try {
                json::value message = json::parse(line);
                if (auto* sql = message.as_object().if_contains("sql")) {
                    answer(ok_reply(run_sql(program, string(sql->as_string()))));
                } else if (auto* clock = message.as_object().if_contains("clock")) {
                    stop_clock(found(parse_time(string_view(clock->as_string())), "la hora"));
                    answer(ok_reply("null"));
                } else {
                    dispatch(program, line, answer);
                }
            } catch (...) {
                answer(refused_reply(std::current_exception()));
            }
        }
    } catch (const std::exception& error) {
        return std::cerr << error.what() << "\n", 1;
    }
}
