// Writes the page's types and its table of commands: page_types FILE. An unchanged file keeps its time.
#include "desktop/dispatch.hpp"
#include "store/migrate.hpp"

#include <fstream>
#include <iostream>
#include <sstream>

using namespace orvane;

static string rights_type() {
    Database db(":memory:", OpenMode::create);
    migrate(db);
    string text = "export type Right =";
    for (auto& code : db.rows<string>("SELECT code FROM permissions ORDER BY code"))
        text += fmt::format("\n    | \"{}\"", code);
    return text + ";\n";
}

int main(int count, char** arguments) {
    if (count != 2) return std::cerr << "page_types FILE\n", 2;
    Describer page;
    string table = "export type Commands = {\n";
    for (auto& command : all_commands()) {
        string args;
        page.argument = true;
        for (auto& argument : command.arguments) {
            argument.type->describe(page);
            args += fmt::format("{}{}{}: {}", args.empty() ? " " : "; ", argument.name,
                                argument.type->optional ? "?" : "", page.text);
        }
        page.argument = false;
        page.text = "null";
        if (command.answer) command.answer->describe(page);
        table += fmt::format("    {}: {{ args: {{{}{}}}; answer: {} }};\n", command.name, args, args.empty() ? "" : " ",
                             page.text);
    }
    string text = "// Written by the C++ build from its records and commands.\n\n" + rights_type();
    for (auto& [name, declaration] : page.declared) text += "\n" + declaration;
    text += "\n" + table + "};\n";

    std::stringstream before;
    before << std::ifstream(arguments[1]).rdbuf();
    if (before.str() == text) return 0;
    std::ofstream file(arguments[1]);
    file << text;
    return file.flush() ? 0 : 1;
}
