// A throw-away business that tests use through the same door as the page: commands in, answers out.
#pragma once

#include "base/clock.hpp"
#include "desktop/dispatch.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <boost/json.hpp>

namespace orvane {

struct MemoryKeys : KeyStore {
    map<string, string> keys;
    void store(const string& uid, const string& key) override { keys[uid] = key; }
    string load(const string& uid) override {
        if (!keys.contains(uid)) key_store_error(no_key_stored);
        return keys[uid];
    }
    void remove(const string& uid) override { keys.erase(uid); }
};

struct SilentShell : Shell {
    vector<string> titles, windows;
    void set_title(const string& title) override { titles.push_back(title); }
    void open_window(const string& company_uid) override { windows.push_back(company_uid); }
    void run(function<void()> work, function<void()> done) override { work(), done(); }
};

struct TemporaryFolder {
    path folder;
    TemporaryFolder();
    ~TemporaryFolder() { std::filesystem::remove_all(folder); }
};

// A program without any business yet.
struct TestProgram {
    TemporaryFolder temporary;
    MemoryKeys keys;
    SilentShell shell;
    Program program;

    TestProgram() : program({temporary.folder / "OrvaneERP", temporary.folder / "Documentos", {}}, keys, shell) {}

    json::value call(string_view name, string_view args = "{}");   // the answer; a refusal fails the test
    string refused(string_view name, string_view args = "{}");     // the refusal's message; an answer fails the test
    json::value reply(string_view name, string_view args = "{}");  // {"ok": …} or {"refused": …}
    json::value ask(string_view name, const json::object& args = {}) { return call(name, json::serialize(args)); }
    string denied(string_view name, const json::object& args) { return refused(name, json::serialize(args)); }
};

// One with a business open, its clock standing at 2025-03-14 15:00 in Santiago. When it ends, it must have kept the
// rules.
struct TestBusiness : TestProgram {
    string uid;
    bool rules_hold = true;

    explicit TestBusiness(string_view profile = "negocio");
    ~TestBusiness();
    Database& db() { return program.company().db; }
    template <class T, class... Args>
    T value(string_view sql, const Args&... args) {
        return db().value<T>(sql, args...);
    }

    // Writes rows as no command would leave them, so that the rules need not hold.
    template <class... Args>
    void make_up(const string& sql, const Args&... args) {
        rules_hold = false;
        if constexpr (sizeof...(args) > 0) db().run(sql, args...);
        else db().script(sql);
    }

    string last_note();                                             // of the audit log
    map<string, int64_t> booked(string_view from, string_view to);  // debits less credits in the journal, by account
    void hold_only(vector<string> rights);                          // the signed-in user
    void forbid(string_view right);
};

vector<string> broken_rules(Database& db);  // of invariants.sql

path tests_folder();
json::value shared_cases(string_view name);  // tests/cases/NAME.json, which the page's tests run through as well

template <class Work>
string refusal(const Work& work) {  // what it refuses with, or nothing
    try {
        work();
    } catch (const Error& error) { return error.text; }
    return "";
}

// "/lines/0/total_minor" as text: numbers in digits, texts as they are.
string at(const json::value& value, string_view pointer);
json::value changed(json::value value, const json::value& changes);  // the changes laid over it, object within object
string repeated(string_view text, int times);
string file_content(const path& file);

}  // namespace orvane
