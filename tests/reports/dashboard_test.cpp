#include "reports/trade.hpp"

namespace orvane {
namespace {

TEST(Dashboard, TodayAndThisMonth) {
    Trade shop;
    stop_clock(*parse_time("2025-04-01T01:00:00Z"));  // the evening of 31 March here
    shop.product("mesa", 1000, 50, 700);
    for (auto customer : {"", "", "u-ana", "u-ana"}) shop.sell("2025-03-31", shop.line("mesa", 1, 1000), customer);
    shop.sell("2025-03-01", shop.free_line("Obra", 2000, false));
    shop.sell("2025-02-28", shop.line("mesa", 1, 100));
    shop.annul(shop.sell("2025-03-31", shop.line("mesa", 1, 1000)));
    shop.buy("2025-03-02", "mesa", 10'000);
    shop.spend("2025-03-02", "Agua", 100, 19);

    auto home = shop.call("dashboard");
    EXPECT_EQ(cells(home, {"today_sales_minor", "today_sales_count", "today_profit_minor", "today_customers"}),
              "4760|4|1200|3");
    EXPECT_EQ(cells(home, {"month_sales_minor", "month_net_minor", "month_profit_minor", "month_margin_ppm",
                           "month_purchases_minor", "month_expenses_minor", "tax_estimate_minor"}),
              "6760|6000|3100|533333|10000|100|-1159");
    EXPECT_EQ(cells(home, {"month_prev_sales_minor", "month_prev_same_minor"}), "119|119");
    auto series = each(home.at("series"), {"month", "sales_minor", "margin_minor"});
    EXPECT_EQ((Lines{series.at(0), series.at(10), series.at(11)}),
              (Lines{"2024-04|0|0", "2025-02|119|-600", "2025-03|6760|3200"}));

    stop_clock(*parse_time("2025-03-27T15:00:00Z"));
    shop.call("update_business", R"({"patch":{"tax_enabled":false}})");
    EXPECT_EQ(cells(shop.call("dashboard"), {"month_sales_minor", "month_prev_same_minor", "tax_estimate_minor"}),
              "6760|0|-");

    // Of a service counts what was bought for it, and not what its card says.
    shop.product("Instalar", 1000, 0, 300);
    shop.db().script("UPDATE products SET kind = 'servicio', track_stock = 0 WHERE uid = 'Instalar'");
    shop.sell("2025-03-03", shop.line("Instalar", 1, 1000));
    shop.buy("2025-03-03", "Cable", 500, "2025-12-31", false);
    EXPECT_EQ(cells(shop.call("dashboard"), {"month_profit_minor", "month_margin_ppm"}), "3600|557142");
    EXPECT_EQ(table(shop.report("utilidad", "2025-03-01", "2025-03-31")).back(),
              "Total|7000|2800|4200|500|100|0|3600|514286");
    EXPECT_EQ(shop.report("ventas_periodo", "2025-03-01", "2025-03-31").at("notes").as_array().size(), 1u);
    EXPECT_EQ(at(shop.report("ventas_periodo", "2025-02-01", "2025-02-28"), "/notes"), "[]");

    // What the profit leaves out is counted. A screw of $0,33 is not.
    shop.product("banca", 700, 0, 0);
    shop.sell("2025-03-04", shop.line("banca", 1, 700) + "," + shop.line("banca", 1, 700));
    shop.product("tornillo", 9, 0, 0);
    shop.db().run("UPDATE products SET avg_cost_e4 = 3300 WHERE uid = 'tornillo'");
    shop.sell("2025-03-04", shop.line("tornillo", 1, 9));
    for (auto [date, lost] : {std::pair{"2025-03-05", -1000}, {"2025-03-06", 1000}, {"2025-02-27", -1000}})
        shop.call("adjust_stock",
                  fmt::format(R"({{"input":{{"warehouse_uid":"{}","date":"{}","kind":"ajuste",)"
                              R"("reason":"rota","lines":[{{"product_uid":"mesa","qty_milli":{}}}]}}}})",
                              shop.value<string>("SELECT uid FROM warehouses"), date, lost));
    EXPECT_EQ(cells(shop.call("dashboard"), {"month_uncosted_sales", "month_stock_losses"}), "1|1");
}

TEST(Dashboard, WhatComesNextAndWhoSeesIt) {
    Trade shop;
    shop.product("mesa", 1000, 2, 700);
    shop.db().script("UPDATE products SET min_stock_milli = 2000");
    for (int late : {1, 0, -2, -9}) {
        shop.buy(ago(20), "mesa", 100, ago(late));
        shop.sell(ago(2), shop.free_line("Obra", 50, false), shop.customer, ago(late));
    }
    shop.buy(ago(20), "mesa", 100, ago(-1));
    auto home = shop.call("dashboard");
    EXPECT_EQ(cells(home, {"receivable_minor", "receivable_overdue_minor", "payable_minor"}), "200|50|595");
    EXPECT_EQ(each(home.at("upcoming_payments"), {"date", "kind"}),
              (Lines{"2025-03-14|cobro", "2025-03-14|pago", "2025-03-15|pago", "2025-03-16|cobro", "2025-03-16|pago",
                     "2025-03-23|cobro"}));

    shop.hold_only({"inventario.ver"});
    home = shop.call("dashboard");
    EXPECT_EQ(each(home.at("low_stock"), {"name", "on_hand_milli"}), Lines{"mesa|2000"});
    EXPECT_EQ(at(home, "/series/11/sales_minor") + at(home, "/upcoming_payments"), "0[]");
    for (auto& [name, figure] : home.as_object())
        EXPECT_TRUE(figure.is_array() || figure.is_null() || figure == 0) << name;
}

TEST(Dashboard, TheLargestAmountsRefuseNoView) {
    Trade shop;
    constexpr int64_t most = 10'000'000'000'000;
    for (auto name : {"oro", "plata"}) shop.old_product(name, 1'000'000'000, most);
    shop.old_product("regalado", 9, most);
    shop.old_product("aire", 9, 1);
    shop.sell(ago(0), shop.line("regalado", 9, 1), shop.customer);
    shop.sell(ago(40), shop.line("aire", 1, 1));
    shop.buy(ago(9), "aire", 1);
    shop.buy(ago(0), "aire", most);
    shop.spend(ago(0), "Agua", most);
    EXPECT_EQ(at(shop.call("dashboard"), "/month_margin_ppm"), fmt::to_string(-INT64_MAX));
    shop.sell(ago(0), shop.line("aire", 8, most));

    EXPECT_EQ(at(shop.call("product_insights", R"({"windowDays":30})"), "/idle_value_minor"),
              fmt::to_string(INT64_MAX));
    EXPECT_EQ(kpis(shop.report("inventario")).back(), fmt::format("Capital inmovilizado|{}|warning", INT64_MAX));
    shop.call("customer_insights");
    for (auto catalogue = shop.call("report_catalog"); auto& entry : catalogue.as_array())
        shop.report(at(entry, "/id"));
}

// Two shops that differ in nothing but what their goods cost them.
TEST(Dashboard, WithoutTheRightNoAnswerDependsOnACost) {
    auto answers = [](int64_t table_cost, int64_t chair_cost, bool may_see) {
        Trade shop;
        for (auto [name, cost] : {std::pair{"mesa", table_cost}, {"silla", chair_cost}}) {
            shop.old_product(name, 9, cost);
            shop.old_product(name + string(" quieta"), 9, cost);
            shop.sell(ago(0), shop.line(name, 1, 1000), shop.customer);
        }
        shop.import("IMP-1", "embarcada");
        shop.db().run("UPDATE imports SET landed_total_clp = ?1", table_cost);
        if (!may_see) shop.forbid("costos.ver");

        map<string, json::value> all = {{"dashboard", shop.call("dashboard")},
                                        {"products", shop.call("product_insights", R"({"windowDays":30})")},
                                        {"trend", shop.call("product_trend", shop.of("mesa"))},
                                        {"customers", shop.call("customer_insights")}};
        for (auto catalogue = shop.call("report_catalog"); auto& entry : catalogue.as_array())
            if (entry.at("available").as_bool() && at(entry, "/group") != "Contabilidad")
                all[at(entry, "/id")] = shop.report(at(entry, "/id"));
        return all;
    };
    EXPECT_EQ(answers(100, 2000, false), answers(950, 300, false));
    EXPECT_NE(answers(100, 2000, true), answers(950, 300, true));
}

}  // namespace
}  // namespace orvane
