#include "areas/commands.hpp"
#include "areas/expenses/categories.hpp"
#include "areas/expenses/expenses.hpp"
#include "areas/expenses/insights.hpp"

namespace orvane {

vector<Command> expenses_commands() {
    return {
        command("list_expenses", "dinero.ver", list_expenses, "filter", "stretch"),
        command("expense_sums", "dinero.ver", expense_sums, "filter"),
        command("expense", "dinero.ver", expense_detail, "uid"),
        command("register_expense", "dinero.registrar", register_expense, "input"),
        command("pay_expense", "dinero.registrar", pay_expense, "uid", "amountMinor", "method", "date", "accountUid"),
        command("void_expense", "dinero.registrar", void_expense, "uid", "reason"),

        command("expense_categories", signed_in, expense_categories),
        command("expense_categories_all", "dinero.ver", expense_categories_all),
        command("add_expense_category", "dinero.registrar", add_expense_category, "name", "fixed"),
        command("save_expense_category", "dinero.registrar", save_expense_category, "input"),

        command("expense_insights", "dinero.ver", expense_insights, "months"),
    };
}

}  // namespace orvane
