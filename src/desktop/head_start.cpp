#include "desktop/head_start.hpp"

#include "desktop/prefs.hpp"

#include <boost/json.hpp>

namespace orvane {
namespace {

// As the page chooses: the one that this window was started for, else the last one, else the oldest.
optional<string> first_business(Program& program) {
    auto companies = program.companies();
    if (companies.empty()) return nullopt;
    json::value last = read_prefs(program.place.data_folder)["lastCompany"];
    for (auto& company : companies)
        if (program.place.launch_company == company.uid) return company.uid;
    for (auto& company : companies)
        if (last == company.uid.c_str()) return company.uid;
    return companies.front().uid;
}

json::value opening(const string& uid) { return {{"call", "open_company"}, {"args", json::object{{"uid", uid}}}}; }

}  // namespace

HeadStart::HeadStart(Program& program) : program_(program), uid_(first_business(program)) {
    if (!uid_) return;
    answer_ = std::async(std::launch::async, [&program, message = json::serialize(opening(*uid_))] {
        string answer;
        orvane::dispatch(program, message, [&](string text) { answer = std::move(text); });
        return answer;
    });
}

void HeadStart::dispatch(string_view message, const Reply& reply) {
    if (uid_) {
        answer_.wait();
        boost::system::error_code unreadable;
        json::value call = json::parse(message, unreadable);
        if (call == opening(*uid_)) return uid_.reset(), reply(answer_.get());
        // Anything but the questions that lead to the opening could make its answer an old one.
        auto* name = call.find_pointer("/call", unreadable);
        if (!name || (*name != "app_info" && *name != "launch_company" && *name != "set_window_title")) uid_.reset();
    }
    orvane::dispatch(program_, message, reply);
}

}  // namespace orvane
