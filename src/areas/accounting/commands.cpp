#include "areas/commands.hpp"
#include "areas/accounting/journal.hpp"

namespace orvane {

vector<Command> accounting_commands() {
    return {
        command("ledger_accounts", "contabilidad.ver", ledger_accounts),
        command("save_ledger_account", "contabilidad.editar", save_ledger_account, "input"),
        command("accounting_map", "contabilidad.ver", accounting_map),
        command("update_accounting_map", "contabilidad.editar", update_accounting_map, "map"),

        command("journal", "contabilidad.ver", journal, "from", "to"),
        command("add_manual_entry", "contabilidad.editar", add_manual_entry, "input"),
        command("reverse_manual_entry", "contabilidad.editar", reverse_manual_entry, "uid", "reason"),

        command("accounting_periods", "contabilidad.ver", accounting_periods),
        command("close_period", "contabilidad.editar", close_period, "period"),
        command("reopen_period", "contabilidad.editar", reopen_period, "period", "reason"),
    };
}

}  // namespace orvane
