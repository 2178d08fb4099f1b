// Writes the page's types with its table of commands, and the tables that both sides need: page_types API TABLES.
#include "areas/imports/imports.hpp"
#include "areas/security/roles.hpp"
#include "desktop/dispatch.hpp"
#include "store/migrate.hpp"
#include "store/page_table.hpp"

#include <fstream>
#include <iostream>
#include <sstream>

using namespace orvane;

namespace {

// What a new business holds before anybody has touched it.
template <auto read>
auto as_new() {
    OpenCompany empty{.key = DataKey(), .db = Database(":memory:", OpenMode::create)};
    migrate(empty.db);
    View view(empty);
    return read(view);
}
const PageTable role_catalog_for_page("ROLE_CATALOG", as_new<roles>);
const PageTable incoterms_for_page("INCOTERMS", as_new<incoterms>);

const PageTable command_rights_for_page("COMMAND_RIGHTS", [] {
    map<string, string> rights;
    for (auto& command : all_commands()) rights[command.name] = command.right;
    return rights;
});

string rights() {
    string text = "\nexport type Right =";
    for (auto& right : as_new<roles>().permissions) text += fmt::format("\n    | \"{}\"", right.code);
    return text + ";\n";
}

string commands(Describer& page) {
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
    return table + "};\n";
}

// The tables' types stand among the others, so that this file needs no list of their names.
string tables(Describer& page, string& types) {
    string text = "import type { Tables } from \"./api\";\n";
    types += "\nexport type Tables = {\n";
    for (auto& [name, table] : PageTable::all()) {
        table->type->describe(page);
        types += fmt::format("    {}: {};\n", name, page.text);
        text += fmt::format("\nexport const {0}: Tables[\"{0}\"] = {1};\n", name, table->json());
    }
    types += "};\n";
    return text;
}

// An unchanged file keeps its time.
bool write(const char* name, const string& body) {
    string text = "// Written by the C++ build from its records, commands and tables.\n" + body;
    std::stringstream before;
    before << std::ifstream(name).rdbuf();
    return before.str() == text || (std::ofstream(name) << text).flush();
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) return std::cerr << "page_types API TABLES\n", 2;
    Describer page;
    string lists = commands(page), values = tables(page, lists), types = rights();
    for (auto& [name, declaration] : page.declared) types += "\n" + declaration;
    return write(arguments[1], types + "\n" + lists) && write(arguments[2], values) ? 0 : 1;
}
