#include "desktop/dispatch.hpp"

#include "areas/commands.hpp"

#include <boost/json.hpp>

#include <unordered_map>

namespace orvane {

const Command* find_command(string_view name) {
    static const auto by_name = [] {
        std::unordered_map<string_view, const Command*> found;
        for (auto& command : all_commands()) found.emplace(command.name, &command);
        return found;
    }();
    auto at = by_name.find(name);
    return at == by_name.end() ? nullptr : at->second;
}

const vector<Command>& all_commands() {
    static const vector<Command> all = [] {
        vector<Command> commands;
        for (auto& area : area_commands()) std::ranges::move(area, std::back_inserter(commands));
        return commands;
    }();
    return all;
}

void dispatch(Program& program, string_view message, const Reply& reply) {
    try {
        json::value call = json::parse(message);
        string_view name = call.at("call").as_string();
        const Command* command = find_command(name);
        if (!command) throw Unreadable{fmt::format("Command {} not found", name)};
        auto* args = call.as_object().if_contains("args");
        command->run(*command, program, args && args->is_object() ? args->get_object() : json::object(), reply);
    } catch (...) { reply(refused_reply(std::current_exception())); }
}

}  // namespace orvane
