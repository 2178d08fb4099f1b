#include "areas/commands.hpp"
#include "areas/imports/imports.hpp"

namespace orvane {

vector<Command> imports_commands() {
    return {
        command("list_imports", "comex.ver", list_imports, "view", "query", "stretch"),
        command("count_imports", "comex.ver", count_imports, "view", "query"),
        command("import", "comex.ver", import_detail, "uid"),
        command("incoterms", "comex.ver", incoterms),

        command("save_import", "comex.editar", save_import, "input", "uid"),
        command("set_import_stage", "comex.editar", set_import_stage, "uid", "stage", "note"),
        command("change_import_eta", "comex.editar", change_import_eta, "uid", "eta", "reason"),
        command("receive_import", "comex.editar", receive_import, "uid", "lines", "date"),
        command("close_import", "comex.editar", close_import, "uid"),
        command("void_import", "comex.editar", void_import, "uid", "reason"),

        command("add_import_cost", "comex.editar", add_import_cost, "uid", "input"),
        command("update_import_cost", "comex.editar", update_import_cost, "uid", "costId", "input"),
        command("remove_import_cost", "comex.editar", remove_import_cost, "uid", "costId", "reason"),
        command("pay_import_cost", "dinero.registrar", pay_import_cost, "uid", "costId", "amountMinor", "method",
                "date", "accountUid"),
    };
}

}  // namespace orvane
