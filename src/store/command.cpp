#include "store/command.hpp"

#include "base/text.hpp"
#include "store/damage.hpp"

#include <boost/json.hpp>

namespace orvane {
namespace {

// What holds for the texts of every command. The system and the engine would take a NUL for the end of the text.
void check_texts(string_view name, const json::value& value) {
    constexpr size_t longest_search = 300;
    if (auto* members = value.if_object())
        for (auto& [key, member] : *members) check_texts(key, member);
    if (auto* elements = value.if_array())
        for (auto& element : *elements) check_texts(name, element);
    if (!value.is_string()) return;
    string_view text = value.get_string();
    if (text.contains('\0')) refuse("el texto contiene un carácter no permitido");
    if (name == "query" && count_chars(text) > longest_search)
        refuse("la búsqueda no puede superar {} caracteres", longest_search);
}

void check_right(const Command& command, const View& view) {
    string_view right = command.right;
    if (right == signed_in) view.user();
    else if (right != anyone) view.require(right);
}

}  // namespace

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
    for (auto& [key, value] : given) check_texts(key, value);
}

void check_right(const Command& command, Program& program) {
    if (string_view(command.right) != anyone) check_right(command, View(program.company()));
}

string in_view(const Command& command, Program& program, const function<string(View&)>& work) {
    View view(program.company());
    check_right(command, view);
    string answer = work(view);
    require_undamaged(view.company.db);
    return answer;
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
