// A command is a function, and its signature says everything: what it takes is read from the page's JSON, what it
// returns is written back, and its first parameter is its frame. View& reads one moment of the open business, Change&
// is one write to it, and Program& is for the few that reach beyond it.
//
//     vector<Command> sales_commands() {
//         return {command("list_sales",  "ventas.ver",      list_sales,  "filter"),
//                 command("effect_sale", "ventas.efectuar", effect_sale, "uid", "input")};
//     }
//
// Beside the right that it needs stands `signed_in` for whoever is signed in, or `anyone`.
#pragma once

#include "store/program.hpp"

#include <exception>
#include <tuple>

namespace orvane {

constexpr const char* anyone = "";
constexpr const char* signed_in = "*";

// Long work on files: `work` runs on a worker with connections of its own, `finish` answers on the main thread.
template <class T>
struct Job {
    function<void()> work;
    function<T()> finish;
};

// A job in the open business. What the user does meanwhile, even going on to another business, doesn't touch it.
template <class Work>
auto in_background(Program& program, Work work) {
    using T = std::invoke_result_t<Work, OpenCompany&>;
    auto company = std::make_shared<OpenCompany>(program.company().twin());
    if constexpr (std::is_void_v<T>) {
        return Job<void>{[=] { work(*company); }, [] {}};
    } else {
        auto result = std::make_shared<optional<T>>();
        return Job<T>{[=] { *result = work(*company); }, [=] { return std::move(**result); }};
    }
}

// Takes {"ok": …} or {"refused": …}, once.
using Reply = function<void(string)>;
string ok_reply(string result);
string refused_reply(const std::exception_ptr& error);

struct Argument {
    const char* name;
    const Type* type;
};

struct Command {
    const char* name;
    const char* right;
    enum Frame { on_view, on_change, on_program } frame;
    vector<Argument> arguments;
    const Type* answer;  // none for a command that answers null
    function<void(const Command&, Program&, const json::object& given, const Reply&)> run;

    void read(const json::object& given, void* const* into) const;
};

// Begins the frame, checks the right in it, runs the work and, for a change, commits once the answer is written.
string in_view(const Command& command, Program& program, const function<string(View&)>& work);
string in_change(const Command& command, Program& program, const function<string(Change&)>& work);
void check_right(const Command& command, Program& program);
void run_job(Program& program, function<void()> work, function<string()> finish, const Reply& reply);

template <class T>
struct JobAnswer {
    using type = T;
    static constexpr bool later = false;
};
template <class T>
struct JobAnswer<Job<T>> {
    using type = T;
    static constexpr bool later = true;
};

template <class Result, class Frame, class... Args, class... Names>
Command command(const char* name, const char* right, Result (*operation)(Frame&, Args...), Names... names) {
    static_assert(sizeof...(Args) == sizeof...(Names), "name each argument after the frame");
    using Written = typename JobAnswer<Result>::type;
    constexpr auto kind = std::is_same_v<Frame, Change>    ? Command::on_change
                          : std::is_base_of_v<View, Frame> ? Command::on_view
                                                           : Command::on_program;
    const Type* answer = nullptr;
    if constexpr (!std::is_void_v<Written>) answer = &type_of<Written>();
    auto run = [operation](const Command& command, Program& program, const json::object& given, const Reply& reply) {
        std::tuple<std::decay_t<Args>...> args;
        std::apply(
            [&](auto&... arg) {
                void* const into[] = {&arg..., nullptr};
                command.read(given, into);
            },
            args);
        auto work = [&](auto& frame) -> string {
            return std::apply(
                [&](auto&... arg) -> string {
                    if constexpr (std::is_void_v<Result>) return operation(frame, arg...), "null";
                    else return to_json(operation(frame, arg...));
                },
                args);
        };
        if constexpr (kind == Command::on_change) {
            reply(ok_reply(in_change(command, program, work)));
        } else if constexpr (kind == Command::on_view) {
            reply(ok_reply(in_view(command, program, work)));
        } else {
            check_right(command, program);
            if constexpr (JobAnswer<Result>::later) {
                auto job = std::apply([&](auto&... arg) { return operation(program, arg...); }, args);
                run_job(
                    program, std::move(job.work),
                    [finish = std::move(job.finish)] {
                        if constexpr (std::is_void_v<Written>) return finish(), string("null");
                        else return to_json(finish());
                    },
                    reply);
            } else {
                reply(ok_reply(work(program)));
            }
        }
    };
    return {name, right, kind, {Argument{names, &type_of<std::decay_t<Args>>()}...}, answer, run};
}

}  // namespace orvane
