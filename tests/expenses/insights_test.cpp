#include "expenses/spender.hpp"
#include "payroll/employer.hpp"

namespace orvane {
namespace {

json::value insights(Spender& shop, int64_t months = 6) { return shop.ask("expense_insights", {{"months", months}}); }

void sell(Spender& shop, const string& date, int64_t net, int64_t cost) {
    shop.product(date, net, 1, cost);
    shop.effect(shop.draft(shop.line(date, 1, net), "", date));
}

TEST(ExpenseInsights, TellHowMuchMustBeSold) {
    Spender shop;
    sell(shop, "2025-01-31", 400'000, 250'000);
    sell(shop, "2025-02-01", 600'000, 350'000);
    sell(shop, "2025-03-14", 70'000, 10'000);
    shop.spend({{"category_id", rent}, {"date", "2025-01-05"}, {"total_minor", 200'000}});
    shop.spend({{"category_id", power}, {"date", "2025-02-28"}, {"total_minor", 100'002}, {"due_date", "2025-04-13"}});
    shop.spend({{"total_minor", 11'900}, {"tax_included", true}, {"due_date", "2025-04-14"}});
    shop.spend({{"date", "2025-03-15"}, {"paid_method", "Cheque"}});  // tomorrow
    shop.annul_expense(shop.spend({{"date", "2024-11-01"}}));
    for (int id : {power, wages})
        shop.ask(
            "save_expense_category",
            {{"input", {{"id", id}, {"name", fmt::format("Antigua {}", id)}, {"fixed", false}, {"archived", true}}}});
    shop.schedule({{"frequency", "semanal"}, {"amount_minor", 10'000}, {"ends_on", "2025-03-14"}});
    shop.schedule({{"frequency", "anual"}, {"amount_minor", 120'000}});
    shop.schedule({{"ends_on", "2025-03-13"}});
    shop.schedule({{"active", false}});
    shop.schedule({{"direction", "ingreso"}});

    auto all = insights(shop, 12);
    EXPECT_EQ(show(all.at("months"), {"month", "fixed_minor", "variable_minor", "profit_minor"}),
              "2025-01 200000 0 -50000 | 2025-02 0 100002 149998");
    EXPECT_EQ(show(all.at("current"), {"sales_net_minor", "variable_minor", "profit_minor"}), "70000 10000 50000");
    EXPECT_EQ(show(all, {"margin_ppm", "avg_expenses_minor", "break_even_minor", "coverage_ppm", "avg_profit_minor"}),
              "400000 150001 375003 1333323 49999");
    EXPECT_EQ(show(all, {"recurring_month_minor", "payables_30d_minor", "cash_minor", "tax_ppm", "notes"}),
              "53333 300002 2263300 190000 []");
    auto categories = all.at("categories").as_array();
    EXPECT_EQ(categories.size(), 31u);
    categories.resize(4);
    EXPECT_EQ(show(categories, {"name", "avg_month_minor", "this_month_minor"}),
              "Arriendo 100000 0 | Antigua 2 50001 0 | Otros 0 11900 | Agua 0 0");
    EXPECT_EQ(show(insights(shop, -5).at("months"), {"month"}), "2025-02");

    shop.hold_only({"dinero.ver", "ventas.ver"});
    EXPECT_EQ(
        show(insights(shop), {"sales_visible", "avg_sales_minor", "break_even_minor", "avg_profit_minor", "notes/0"}),
        "false 0 null -150001 Para calcular el margen y la venta necesaria se requiere ver ventas y costos.");
}

TEST(ExpenseInsights, AYoungBusinessIsJudgedByItsFirstMonth) {
    Spender shop;
    vector<string> figures = {"months_used", "partial", "avg_expenses_minor", "margin_ppm", "avg_ticket_minor"};
    EXPECT_EQ(show(insights(shop, 100), figures), "24 false 0 null null");
    shop.spend({{"date", "9999-12-31"}});
    EXPECT_EQ(show(insights(shop), figures), "1 true 0 null null");
    shop.spend({{"total_minor", 10'000'000'000'000}});
    sell(shop, "2025-03-01", 1'000'000, 999'999);  // what covers that is more than any number holds
    auto young = insights(shop);
    EXPECT_EQ(show(young, figures), "1 true 10000000000000 1 1000000");
    EXPECT_EQ(at(young, "/break_even_minor"), "9007199254740991");
    EXPECT_EQ(at(young, "/notes/0"), "Todavía no hay un mes completo: los promedios son lo que va del mes en curso.");
}

TEST(ExpenseInsights, WarnOfWagesThatCountTwice) {
    Employer business;
    business.indicators();
    business.emit(business.hire());
    business.call("register_expense", json::serialize(Spender::spending({{"category_id", wages}})));
    auto seen = [&] { return business.call("expense_insights", R"({"months":6})"); };
    EXPECT_EQ(at(seen(), "/avg_payroll_minor"),
              business.value<string>("SELECT '' || employer_cost_minor FROM payslips"));
    EXPECT_THAT(at(seen(), "/notes"), testing::HasSubstr("no se cuenten dos veces"));

    business.forbid("remuneraciones.ver");
    EXPECT_EQ(show(seen(), {"payroll_included", "avg_payroll_minor", "avg_expenses_minor"}), "false 0 10000");
    EXPECT_THAT(at(seen(), "/notes"), testing::Not(testing::HasSubstr("dos veces")));
}

}  // namespace
}  // namespace orvane
