// What the program answers before any business is open, and the window's own commands.
#include "areas/commands.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

struct AppInfo {
    string version, data_dir, backups_dir;
    vector<CompanyRef> companies;
    RECORD(version, data_dir, backups_dir, companies)
};

AppInfo app_info(Program& program) {
    return {ORVANE_VERSION, program.place.data_folder.string(), program.backups_folder().string(), program.companies()};
}

void set_window_title(Program& program, const string& title) { program.shell.set_title(first_chars(title, 120)); }

void open_new_window(Program& program, const string& uid) {
    auto companies = program.companies();
    if (std::ranges::find(companies, uid, &CompanyRef::uid) == companies.end())
        throw Error("interno", "no encontramos esa empresa");
    program.shell.open_window(uid);
}

optional<WorkStep> work_progress(Program& program) { return program.long_work(); }

optional<string> launch_company(Program& program) { return program.own_company(); }

}  // namespace

vector<Command> program_commands() {
    return {
        command("app_info", anyone, app_info),
        command("create_company", anyone, create_company, "name", "profile"),
        command("recover_key", anyone, recover_key, "uid", "recovery"),
        command("set_window_title", anyone, set_window_title, "title"),
        command("open_new_window", anyone, open_new_window, "uid"),
        command("work_progress", signed_in, work_progress),
        command("launch_company", anyone, launch_company),
    };
}

}  // namespace orvane
