// Every command, called by each role and with nobody signed in: who is refused? What is expected stands in
// tests/<area>/rights.txt.
#include "areas/security/sessions.hpp"
#include "support.hpp"

#include <fstream>
#include <set>
#include <sstream>

namespace orvane {
namespace {

struct Line {
    string command, right;
    string args;  // the emptiest that can be read, unless the line gives some
};

vector<Line> written_lines() {
    vector<Line> lines;
    for (auto& area : std::filesystem::directory_iterator(tests_folder())) {
        std::ifstream file(area.path() / "rights.txt");
        for (string text; std::getline(file, text);) {
            Line line;
            std::istringstream words(text);
            if (words >> line.command >> line.right && line.command[0] != '#') {
                std::getline(words >> std::ws, line.args);
                lines.push_back(line);
            }
        }
    }
    return lines;
}

// The smallest value of a type of the page: "", 0, the first of several texts, an object with only the members that it
// needs.
string smallest(const Describer& page, const string& type) {
    static const map<string, string> plain = {
        {"string", "\"\""}, {"number", "0"}, {"boolean", "false"}, {"unknown", "null"}};
    if (plain.contains(type)) return plain.at(type);
    if (type.ends_with("[]")) return "[]";
    if (type.ends_with("| null")) return "null";
    if (type.starts_with("Record<")) return "{}";
    const string& text =
        page.declared.at(type);  // export type Name = "a" | "b";   or   = {\n    member: Type;\n    other?: Type;\n};
    if (size_t quote = text.find("= \""); quote != string::npos)
        return text.substr(quote + 2, text.find('"', quote + 3) - quote - 1);
    string members;
    std::istringstream lines(text);
    for (string line; std::getline(lines, line);) {
        size_t colon = line.find(": ");
        if (!line.starts_with("    ") || line[colon - 1] == '?') continue;
        members += fmt::format(R"({}"{}":{})", members.empty() ? "" : ",", line.substr(4, colon - 4),
                               smallest(page, line.substr(colon + 2, line.rfind(';') - colon - 2)));
    }
    return "{" + members + "}";
}

string smallest_args(const Command& command) {
    Describer page;
    page.argument = true;
    string args;
    for (auto& argument : command.arguments) {
        if (argument.type->optional) continue;
        argument.type->describe(page);
        args += fmt::format(R"({}"{}":{})", args.empty() ? "" : ",", argument.name, smallest(page, page.text));
    }
    return "{" + args + "}";
}

struct Caller {
    string role;
    optional<SignedInUser> user;

    bool may(const string& right) const {
        return right == "anyone" || (user && (right == "signed_in" || user->can(right)));
    }
};

vector<Caller> every_role(TestBusiness& business) {
    vector<Caller> callers = {{"nobody", {}}};
    for (auto& role : business.db().rows<string>("SELECT code FROM roles")) {
        auto user = business.call(
            "create_user",
            fmt::format(R"({{"input":{{"username":"u-{0}","display_name":"{0}","roles":["{0}"]}}}})", role));
        callers.push_back({role, load_user(business.db(), at(user, "/uid"))});
    }
    return callers;
}

TEST(Rights, EveryCommandKnowsWhoMayCallIt) {
    TestBusiness business;
    const auto callers = every_role(business);
    ASSERT_EQ(callers.size(), 9u);

    map<string, const Command*> missing;
    for (auto& command : all_commands()) missing[command.name] = &command;
    const auto known = missing;
    for (auto& line : written_lines()) {
        missing.erase(line.command);
        if (!known.contains(line.command)) {
            ADD_FAILURE() << "no such command: " << line.command;
            continue;
        }
        const string args = line.args.empty() ? smallest_args(*known.at(line.command)) : line.args;
        string wrongly_refused, wrongly_let_in;
        for (auto& caller : callers) {
            business.program.company().user = caller.user;
            auto reply = business.reply(line.command, args).as_object();
            auto* refusal = reply.if_contains("refused");
            if (refusal && refusal->is_string()) {
                ADD_FAILURE() << line.command << " needs arguments in its line: " << *refusal;
                break;
            }
            string code = refusal ? at(*refusal, "/code") : "";
            bool let_in = code != "sin_permiso" && code != "inicio_sesion";
            if (let_in != caller.may(line.right)) (let_in ? wrongly_let_in : wrongly_refused) += " " + caller.role;
        }
        EXPECT_EQ(wrongly_refused, "") << line.command << " " << line.right;
        EXPECT_EQ(wrongly_let_in, "") << line.command << " " << line.right;
    }

    string lines;
    for (auto& [name, command] : missing) {
        string_view right = command->right;
        lines += fmt::format("{:<27} {}\n", name,
                             right == anyone      ? "anyone"
                             : right == signed_in ? "signed_in"
                                                  : right);
    }
    if (!lines.empty())
        ADD_FAILURE() << "Commands without a line."
                         " Check that these say what should hold, and put them into tests/<area>/rights.txt:\n\n"
                      << lines;
}

}  // namespace
}  // namespace orvane
