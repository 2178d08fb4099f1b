// The one state of a process: the list of businesses, their keys, and the business that is open in this window.
#pragma once

#include "platform/files.hpp"
#include "platform/secrets.hpp"
#include "store/company.hpp"
#include "store/progress.hpp"

namespace orvane {

// What the program asks of its window. Tests and `calls` give one that starts nothing.
struct Shell {
    virtual ~Shell() = default;
    virtual void set_title(const string& title) = 0;
    virtual void open_window(const string& company_uid) = 0;             // another process
    virtual void run(function<void()> work, function<void()> done) = 0;  // on a worker, then on the main thread
};

struct Place {
    path data_folder, documents_folder;
    optional<string> launch_company;  // the business that this process was started for
};

struct CompanyRef {
    string uid, name;
    CompanyProfile profile;
    string created_at;
    RECORD(uid, name, profile, created_at)
};

constexpr string_view unnamed_backup = ".nuevo-";  // and a uid: the folder in which a backup waits for its name

class Program {
public:
    Program(Place place, KeyStore& keys, Shell& shell);

    const Place place;
    KeyStore& keys;
    Shell& shell;
    Database registry;

    path backups_folder() const { return place.documents_folder / "ORVANE ERP Respaldos"; }

    vector<CompanyRef> companies();  // oldest first
    path company_folder(const string& uid);
    path new_company_folder(const string& uid) const;  // refuses when nothing can be written there
    void add_company(const CompanyRef& company, const DataKey& key, UnfinishedFolder& folder);
    void rename_company(const string& uid, const string& name, CompanyProfile profile);

    OpenCompany& company();  // refuses when none is open
    // The business that this window shows, or was started for.
    optional<string> own_company() const { return company_ ? optional(company_->uid) : place.launch_company; }
    void set_company(OpenCompany company) { company_ = std::make_unique<OpenCompany>(std::move(company)); }

    template <class Work>
    auto view(Work work) {
        View view(company());
        return work(view);
    }
    template <class Work>
    auto change(Work work) {  // commits what the work leaves, and nothing when it throws
        Change change(company());
        if constexpr (std::is_void_v<decltype(work(change))>) {
            work(change);
            change.commit();
        } else {
            auto result = work(change);
            change.commit();
            return result;
        }
    }

    std::shared_ptr<Progress> begin_long_work();  // refuses while this window is at another
    optional<WorkStep> long_work() const;

private:
    void remove_abandoned();
    void list_lost();
    void list_company(const CompanyRef& company, const path& folder);

    unique_ptr<OpenCompany> company_;
    std::weak_ptr<Progress> long_work_;
};

struct CompanyCreated {
    CompanyRef company;
    string recovery_key;
    RECORD(company, recovery_key)
};

CompanyCreated create_company(Program& program, const string& name, CompanyProfile profile);
OpenCompany open_company(Program& program, const string& uid);  // nobody is signed in yet
void recover_key(Program& program, const string& uid, const string& recovery);

}  // namespace orvane
