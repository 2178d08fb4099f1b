// The facts of the expense analysis, as far as the user may see them.
#pragma once

#include "areas/expenses/analysis.hpp"

namespace orvane {

// Between two dates, both included. Whoever calls has checked the right to see them.
vector<MonthExpenses> expenses_by_month_category(const View& view, const string& from, const string& to);
vector<MonthCost> payroll_cost_by_month(const View& view, const string& from, const string& to);
// As in the books, what is bought without entering the stock is a cost at once, and what a sold service cost by its
// own card is none: that was such a purchase, an expense or a wage.
vector<MonthCost> materials_by_month(const View& view, const string& from, const string& to);
vector<MonthCost> service_cost_by_month(const View& view, const string& from, const string& to);

ExpenseInsights expense_insights(View& view, int64_t months);

}  // namespace orvane
