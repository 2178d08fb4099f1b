// Money spent on what does not enter the stock. An expense is never edited: a mistake is voided and registered again.
#pragma once

#include "areas/expenses/records.hpp"
#include "base/stretch.hpp"

namespace orvane {

vector<ExpenseSummary> list_expenses(View& view, const ExpenseFilter& filter, const optional<Stretch>& stretch);
vector<CategorySum> expense_sums(View& view, const ExpenseFilter& filter);  // the largest first
ExpenseDetail expense_detail(View& view, const string& uid);

ExpenseDetail register_expense(Change& change, const ExpenseInput& input);
ExpenseDetail pay_expense(Change& change, const string& uid, int64_t amount_minor, const string& method,
                          const string& date, const optional<string>& account_uid);
ExpenseDetail void_expense(Change& change, const string& uid, const string& reason);

// The same for the bank, which links its line to the payment.
struct RecordedExpense {
    string uid;
    optional<int64_t> payment_id;
};
RecordedExpense record_expense(Change& change, const ExpenseInput& input);
int64_t record_expense_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                               const string& date, const optional<string>& account_uid);

ExpenseDetail find_expense(const View& view, const string& uid);  // without its payments and history

}  // namespace orvane
