#include "areas/expenses/analysis.hpp"
#include "base/date.hpp"
#include "base/month.hpp"
#include "drawn.hpp"

namespace orvane {
namespace {

struct DrawnSale {
    string date;
    int64_t net, cost;
    RECORD(date, net, cost)
};

struct DrawnExpense {
    string date;
    int64_t category_id, net, total;
    RECORD(date, category_id, net, total)
};

struct DrawnMaterial {
    string date;
    int64_t net;
    RECORD(date, net)
};

struct DrawnPayslip {
    string period;
    int64_t cost;
    RECORD(period, cost)
};

// Single documents, as the page has them.
struct DrawnBusiness {
    string today;
    int64_t months;
    bool sees_sales, sees_payroll;
    vector<DrawnSale> sales;
    vector<DrawnExpense> expenses;
    vector<DrawnMaterial> materials;
    vector<DrawnPayslip> payroll;
    vector<ExpenseCategory> categories;
    vector<RecurringItem> recurring;
    RECORD(today, months, sees_sales, sees_payroll, sales, expenses, materials, payroll, categories, recurring)
};

DrawnBusiness draw_business(Draw& draw) {
    DrawnBusiness business{add_days("2025-01-01", int(draw.between(0, 365))), draw.between(-1, 26), draw.chance(80),
                           draw.chance(70)};
    int64_t age = draw.one_of<int64_t>({3, 70, 900}), most = draw.one_of<int64_t>({9, 5'000'000, 10'000'000'000'000});
    auto some_day = [&] { return add_days(business.today, -int(draw.between(-3, age))); };
    for (int64_t id = 1; auto name : {"Remuneraciones", "Zapatos", "agua", "Útiles"})
        business.categories.push_back({id++, name, ExpenseBehavior(draw.between(0, 1)), "Otros",
                                       draw.maybe(40, draw.between(1, most)), draw.chance(30)});
    for (auto left = draw.between(0, 12); left > 0; --left)
        business.sales.push_back({some_day(), draw.between(0, most), draw.between(0, most * 2 / 3)});
    for (auto left = draw.between(0, 12); left > 0; --left)
        business.expenses.push_back({some_day(), draw.between(1, 4), draw.between(1, most), draw.between(1, most)});
    for (auto left = draw.between(0, 4); left > 0; --left)
        business.materials.push_back({some_day(), draw.between(1, most)});
    for (auto left = draw.between(0, 3); left > 0; --left)
        business.payroll.push_back({period_of(some_day()), draw.between(1, most)});
    for (auto left = draw.between(0, 4); left > 0; --left)
        business.recurring.push_back({.direction = RecurringDirection(draw.chance(20)),
                                      .amount_minor = draw.between(1, most),
                                      .frequency = Frequency(draw.between(0, 4)),
                                      .ends_on = draw.maybe(40, add_days(business.today, int(draw.between(-1, 1)))),
                                      .active = draw.chance(80)});
    return business;
}

// What the queries would find of it.
ExpenseFacts facts_of(const DrawnBusiness& business) {
    ExpenseFacts facts{.today = business.today, .categories = business.categories, .recurring = business.recurring};
    optional<string> first;
    auto counts = [&](const string& date) {
        first = std::min(first.value_or(date), date);
        return date <= business.today;
    };
    if (business.sees_sales) facts.sales.emplace();
    for (auto& [date, net, cost] : business.sales)
        if (counts(date) && facts.sales) facts.sales->push_back({period_of(date), 1, net, cost});
    for (auto& [date, category_id, net, total] : business.expenses)
        if (counts(date)) facts.expenses.push_back({period_of(date), category_id, net, total});
    for (auto& [date, net] : business.materials)
        if (date <= business.today && facts.sales) facts.materials.push_back({period_of(date), net});
    if (business.sees_payroll) facts.payroll.emplace();
    for (auto& [period, cost] : business.payroll)
        if (facts.payroll) facts.payroll->push_back({period, cost});
    facts.first_month = first_month_averaged(business.today, business.months, first);
    return facts;
}

const DrawnCases cases("expense_analysis", 200, [](Draw& draw) {
    DrawnBusiness business = draw_business(draw);
    return drawn(business, expense_analysis(facts_of(business)));
});

}  // namespace
}  // namespace orvane
