// What the business spends in an average month, and how much it must sell to cover that. It knows no database.
#pragma once

#include "areas/expenses/records.hpp"
#include "areas/money/recurring.hpp"

namespace orvane {

struct MonthSales {
    string month;
    int64_t count, net_minor, cost_minor;
    RECORD(month, count, net_minor, cost_minor)
};

struct MonthExpenses {
    string month;
    int64_t category_id, net_minor, total_minor;
    RECORD(month, category_id, net_minor, total_minor)
};

struct MonthCost {
    string month;
    int64_t cost_minor;
    RECORD(month, cost_minor)
};

struct ExpenseFacts {
    string today;
    string first_month;  // of those that are averaged
    vector<ExpenseCategory> categories;
    vector<MonthExpenses> expenses;
    optional<vector<MonthSales>> sales;   // none for whoever may not see sales and costs
    vector<MonthCost> materials;          // bought without entering the stock; empty without the sales
    optional<vector<MonthCost>> payroll;  // none for whoever may not see wages
    vector<RecurringItem> recurring;
    int64_t cash_minor, payables_30d_minor;
    optional<int64_t> tax_ppm;
};

struct MonthResult {  // without VAT
    string month;
    int64_t sales_net_minor, sales_count, cost_minor, fixed_minor, variable_minor, payroll_minor, profit_minor;
    int64_t materials_minor;  // not taken from the profit
    RECORD(month, sales_net_minor, sales_count, cost_minor, fixed_minor, variable_minor, payroll_minor, profit_minor,
           materials_minor)
};

struct CategorySpend {
    int64_t id;
    string name, group_name;
    ExpenseBehavior behavior;
    int64_t avg_month_minor;   // without VAT
    int64_t this_month_minor;  // with it, as a budget is meant
    optional<int64_t> budget_minor;
    RECORD(id, name, group_name, behavior, avg_month_minor, this_month_minor, budget_minor)
};

struct ExpenseInsights {
    string today;
    vector<MonthResult> months;
    int64_t months_used;
    bool partial;  // no month is complete yet, so the current one stands in
    MonthResult current;
    int64_t avg_sales_minor, avg_sales_count;
    optional<int64_t> avg_ticket_minor;
    int64_t avg_cost_minor;
    optional<int64_t> margin_ppm;
    int64_t avg_fixed_minor, avg_variable_minor, avg_payroll_minor, avg_expenses_minor;
    optional<int64_t> break_even_minor, coverage_ppm;
    int64_t avg_profit_minor, avg_materials_minor, recurring_month_minor, cash_minor, payables_30d_minor;
    optional<int64_t> tax_ppm;
    vector<CategorySpend> categories;
    bool sales_visible, payroll_included;
    vector<string> notes;
    RECORD(today, months, months_used, partial, current, avg_sales_minor, avg_sales_count, avg_ticket_minor,
           avg_cost_minor, margin_ppm, avg_fixed_minor, avg_variable_minor, avg_payroll_minor, avg_expenses_minor,
           break_even_minor, coverage_ppm, avg_profit_minor, avg_materials_minor, recurring_month_minor, cash_minor,
           payables_30d_minor, tax_ppm, categories, sales_visible, payroll_included, notes)
};

// Up to 24 months back, but not before the business's first sale or expense.
string first_month_averaged(const string& today, int64_t months, const optional<string>& first_activity);

ExpenseInsights expense_analysis(const ExpenseFacts& facts);

// The sales whose margin covers the expenses; none without a margin above zero.
optional<int64_t> break_even_sales(int64_t expenses_minor, optional<int64_t> margin_ppm);

}  // namespace orvane
