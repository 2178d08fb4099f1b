// What the money is spent on. A category is never deleted: archived, it keeps its expenses and leaves the choice.
#pragma once

#include "areas/expenses/records.hpp"

namespace orvane {

vector<ExpenseCategory> expense_categories(const View& view);  // the active ones, by name
vector<ExpenseCategory> expense_categories_all(View& view);    // by group, the archived ones last

vector<ExpenseCategory> add_expense_category(Change& change, const string& name, bool fixed);
vector<ExpenseCategory> save_expense_category(Change& change, const ExpenseCategoryInput& input);

}  // namespace orvane
