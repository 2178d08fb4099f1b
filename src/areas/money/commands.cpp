#include "areas/commands.hpp"
#include "areas/money/accounts.hpp"
#include "areas/money/overview.hpp"
#include "areas/money/recurring.hpp"

namespace orvane {

vector<Command> money_commands() {
    return {
        command("money_accounts", "dinero.ver", money_accounts),
        command("create_money_account", "dinero.registrar", create_money_account, "input"),
        command("update_money_account", "dinero.registrar", update_money_account, "uid", "input"),
        command("archive_money_account", "dinero.registrar", archive_money_account, "uid"),
        command("account_ledger", "dinero.ver", account_ledger, "uid"),
        command("transfer_money", "dinero.registrar", transfer_money, "input"),

        command("money_overview", "dinero.ver", cash_overview),
        command("money_calendar", "dinero.ver", money_calendar, "days"),
        command("recurring", "dinero.ver", list_recurring),
        command("save_recurring", "dinero.registrar", save_recurring, "input"),
    };
}

}  // namespace orvane
