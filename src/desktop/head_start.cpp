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

}  // namespace

// Not on a thread: the key comes through GLib, which can deadlock when two threads first use its types at once.
HeadStart::HeadStart(Program& program) : program_(program) {
    auto uid = first_business(program);
    if (!uid) return;
    answer_ahead("app_info");
    answer_ahead("launch_company");
    answer_ahead("open_company", {{"uid", *uid}, {"auditLater", true}});
    answer_ahead("dashboard");
}

void HeadStart::answer_ahead(string_view command, json::object args) {
    json::value call = {{"call", command}, {"args", std::move(args)}};
    orvane::dispatch(program_, json::serialize(call), [&](string answer) { ahead_.push_back({call, answer}); });
}

void HeadStart::dispatch(string_view message, const Reply& reply) {
    boost::system::error_code unreadable;
    if (!ahead_.empty() && json::parse(message, unreadable) == ahead_.front().call) {
        reply(std::move(ahead_.front().answer));
        return ahead_.pop_front();
    }
    ahead_.clear();  // any other call could make the remaining answers old ones
    orvane::dispatch(program_, message, reply);
}

}  // namespace orvane
