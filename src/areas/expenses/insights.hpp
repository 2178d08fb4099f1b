// The facts of the expense analysis, as far as the user may see them.
#pragma once

#include "areas/expenses/analysis.hpp"

namespace orvane {

// Between two dates, both included. Whoever calls has checked the right to see them.
vector<MonthExpenses> expenses_by_month_category(const View& view, const string& from, const string& to);
vector<MonthPayroll> payroll_cost_by_month(const View& view, const string& from, const string& to);

ExpenseInsights expense_insights(View& view, int64_t months);

}  // namespace orvane
