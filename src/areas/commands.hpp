// What each area answers, in the order in which they build on each other. Every area has its table in its own
// commands.cpp.
#pragma once

#include "store/command.hpp"

namespace orvane {

vector<Command> program_commands();
vector<Command> security_commands();
vector<Command> business_commands();
vector<Command> documents_commands();
vector<Command> catalog_commands();
vector<Command> customers_commands();
vector<Command> inventory_commands();
vector<Command> money_commands();
vector<Command> purchases_commands();
vector<Command> sales_commands();
vector<Command> expenses_commands();
vector<Command> imports_commands();
vector<Command> bank_commands();
vector<Command> payroll_commands();
vector<Command> accounting_commands();
vector<Command> tax_commands();
vector<Command> reports_commands();

inline vector<vector<Command>> area_commands() {
    return {
        program_commands(),   security_commands(),  business_commands(), documents_commands(), catalog_commands(),
        customers_commands(), inventory_commands(), money_commands(),    purchases_commands(), sales_commands(),
        expenses_commands(),  imports_commands(),   bank_commands(),     payroll_commands(),   accounting_commands(),
        tax_commands(),       reports_commands(),
    };
}

}  // namespace orvane
