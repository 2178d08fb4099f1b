// One open business, and the two ways to work in it: a View reads one moment of it, a Change is one write to it.
#pragma once

#include "base/clock.hpp"
#include "store/audit.hpp"
#include "store/data_key.hpp"

namespace orvane {

ENUM(CompanyProfile, emprendedor, negocio, empresa)

CompanyProfile stored_profile(Database& db);  // refuses one that this program does not know

struct SignedInUser {
    int64_t id;
    string uid, username, display_name;
    vector<string> roles, permissions;  // the permissions in byte order, each once

    bool can(string_view permission) const;
};

SignedInUser load_user(Database& db, const string& uid);
vector<string> role_codes(Database& db, int64_t user_id);

struct OpenCompany {
    string uid, name;
    CompanyProfile profile;
    path folder;
    DataKey key;
    Database db;
    optional<SignedInUser> user = {};
    AuditWatch audit = {};
    // The user is read again at the start of a transaction when another connection has written since then. Whoever
    // changes users or roles through this one resets it.
    optional<int64_t> user_read_at_version = {};

    const SignedInUser& signed_in() const;                      // refuses when nobody is
    const SignedInUser& require(string_view permission) const;  // and when he may not

    // For another thread: one more connection, or the whole business for long work.
    Database connect() const;
    OpenCompany twin() const { return {uid, name, profile, folder, key, connect(), user}; }
};

class View {
public:
    explicit View(OpenCompany& company) : View(company, Transaction::reading) {}
    View(const View&) = delete;

    OpenCompany& company;

protected:
    View(OpenCompany& company, Transaction::Kind kind);
    Transaction transaction_;

private:
    const Time moment_;  // taken once the transaction has begun, which may have waited for another window

public:
    const string now;    // one moment for the whole operation, UTC
    const string today;  // the local date of that moment

    const SignedInUser& user() const { return company.signed_in(); }
    const SignedInUser& require(string_view permission) const { return company.require(permission); }
    bool can(string_view permission) const { return company.user && company.user->can(permission); }

    template <class T, class... Args>
    vector<T> rows(string_view sql, const Args&... args) const {
        return company.db.rows<T>(sql, args...);
    }
    template <class T, class... Args>
    optional<T> row(string_view sql, const Args&... args) const {
        return company.db.row<T>(sql, args...);
    }
    template <class T, class... Args>
    T value(string_view sql, const Args&... args) const {
        return company.db.value<T>(sql, args...);
    }

    template <class Visit>  // for more rows than are worth keeping
    void each_row(string_view sql, Database::Params params, const Visit& visit) const {
        company.db.select(sql, params, [&](Row& row) { return visit(row), true; });
    }

    optional<json::value> setting(string_view key) const;  // none also when what is stored cannot be read
    template <Record T>
    T setting(string_view key) const {  // or its default
        return stored_or_default<T>(row<string>("SELECT value_json FROM settings WHERE key = ?1", key));
    }
};

class Change : public View {
public:
    explicit Change(OpenCompany& company) : View(company, Transaction::writing) {}

    template <class... Args>
    int64_t run(string_view sql, const Args&... args) {  // how many rows it changed
        return company.db.run(sql, args...);
    }
    template <class... Args>
    int64_t insert(string_view sql, const Args&... args) {  // the new row's id
        company.db.run(sql, args...);
        return company.db.last_id();
    }

    string number(string_view doc_type);  // the next internal number: VEN-000001
    string new_uid();

    // What happened, told to whoever reads the record's history.
    void note(string_view action, string_view entity, const string& uid, const string& text,
              optional<string> reason = {});
    void audit(string_view action, string_view entity, optional<string> entity_id = {},
               optional<string> before_json = {}, optional<string> after_json = {}, optional<string> reason = {});

    void set_setting(string_view key, string_view value_json);
    template <Record T>
    void set_setting(string_view key, const T& value) {
        set_setting(key, to_json(value));
    }

    void after(function<void()> follow) { after_.push_back(std::move(follow)); }  // once it is committed
    void commit();

private:
    vector<function<void()>> after_;
};

}  // namespace orvane
