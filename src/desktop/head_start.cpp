#include "desktop/head_start.hpp"

#include "desktop/prefs.hpp"

#include <boost/json.hpp>

#include <utility>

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

HeadStart::HeadStart(Program& program) : program_(program) {
    auto call = [](string_view command, json::object args = {}) {
        return json::value{{"call", command}, {"args", std::move(args)}};
    };
    const json::value prefs = {{"shell", "prefs"}};
    for (auto& question : {prefs, call("app_info"), call("launch_company"), prefs}) answer(question);
    auto uid = first_business(program);
    // Not on the worker: the key comes through GLib, which can deadlock when two threads first use its types at once.
    if (uid) answer(call("open_company", {{"uid", *uid}, {"auditLater", true}}));
    auto read_home = [this, call, uid] {
        if (!uid) return;
        answer(call("dashboard"));
        answer(call("business"));
    };
    auto done = [this] {
        ready_ = true;
        for (auto& call : std::exchange(waiting_, {})) call();
    };
    program.shell.run(read_home, done);
}

void HeadStart::answer(const json::value& question) {
    string text = json::serialize(question);
    auto note = [&](string_view answer) {
        answers_ += fmt::format("{}[{},{}]", answers_.empty() ? "" : ",", json::serialize(json::value(text)), answer);
    };
    if (question.as_object().contains("shell")) note(ok_reply(json::serialize(read_prefs(program_.place.data_folder))));
    else dispatch(program_, text, note);
}

void HeadStart::ask(string_view message, const Reply& reply) {
    if (!ready_) return waiting_.push_back([this, message = string(message), reply] { ask(message, reply); });
    if (message != "ahead") return dispatch(program_, message, reply);
    reply(ok_reply("[" + std::exchange(answers_, "") + "]"));  // once: a page that begins later asks anew
}

}  // namespace orvane
