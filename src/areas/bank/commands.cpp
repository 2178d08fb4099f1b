#include "areas/commands.hpp"
#include "areas/bank/bank.hpp"

namespace orvane {

vector<Command> bank_commands() {
    return {
        command("import_bank_statement", "dinero.registrar", import_bank_statement, "input"),
        command("delete_bank_statement", "dinero.registrar", delete_bank_statement, "statementUid"),

        command("bank_reconciliation", "dinero.ver", bank_reconciliation_view, "accountUid", "shown"),
        command("reconcile_bank_line", "dinero.registrar", reconcile_bank_line, "lineUid", "action", "shown"),
        command("auto_reconcile_bank", "dinero.registrar", auto_reconcile_bank, "accountUid", "shown"),
    };
}

}  // namespace orvane
