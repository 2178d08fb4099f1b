#include "store/command.hpp"

#include "base/text.hpp"

#include <boost/json.hpp>

namespace orvane {

string ok_reply(string result) { return std::move(result.insert(0, "{\"ok\":") += '}'); }

string refused_reply(const std::exception_ptr& error) {
    auto object = [](const string& code, const string& message) {
        string text = "{\"refused\":{\"code\":";
        write_text(code, text);
        text += ",\"message\":";
        write_text(message, text);
        return text + "}}";
    };
    try {
        std::rethrow_exception(error);
    } catch (const Error& failure) {
        return object(failure.code, failure.code == "interno" ? failure.text : upper_first(failure.text));
    } catch (const Unreadable& unreadable) {
        string text = "{\"refused\":";
        write_text(unreadable.detail, text);
        return text + "}";
    } catch (const std::exception& failure) { return object("interno", failure.what()); }
}

void Command::read(const json::object& given, void* const* into) const {
    for (auto& argument : arguments) {
        try {
            if (auto* value = given.if_contains(argument.name)) argument.type->read(*value, *into);
            else if (!argument.type->optional)
                throw Unreadable{fmt::format("command {} missing required key {}", name, argument.name)};
        } catch (const Unreadable& unreadable) {
            throw Unreadable{
                fmt::format("invalid args `{}` for command `{}`: {}", argument.name, name, unreadable.detail)};
        }
        ++into;
    }
}

static void check_right(const Command& command, const View& view) {
    string_view right = command.right;
    if (right == signed_in) view.user();
    else if (right != anyone) view.require(right);
}

void check_right(const Command& command, Program& program) {
    if (string_view(command.right) != anyone) check_right(command, View(program.company()));
}

string in_view(const Command& command, Program& program, const function<string(View&)>& work) {
    View view(program.company());
    check_right(command, view);
    return work(view);
}

string in_change(const Command& command, Program& program, const function<string(Change&)>& work) {
    Change change(program.company());
    check_right(command, change);
    string answer = work(change);
    change.commit();
    return answer;
}

void run_job(Program& program, function<void()> work, function<string()> finish, const Reply& reply) {
    auto failure = std::make_shared<std::exception_ptr>();
    program.shell.run(
        [work = std::move(work), failure] {
            try {
                work();
            } catch (...) { *failure = std::current_exception(); }
        },
        [finish = std::move(finish), failure, reply] {
            string answer;
            try {
                if (*failure) std::rethrow_exception(*failure);
                answer = ok_reply(finish());
            } catch (...) { answer = refused_reply(std::current_exception()); }
            reply(std::move(answer));
        });
}

}  // namespace orvane
