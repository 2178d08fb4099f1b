// Goods that came before anybody told what they cost.
#include "sales/shop.hpp"

#include <sstream>

namespace orvane {
namespace {

struct Parts : Shop {
    string part, purchase, sale_uid;
    string supplier = at(call("add_supplier", R"({"input":{"name":"Sur"}})"), "/uid");
    string warehouse = value<string>("SELECT uid FROM warehouses");

    void take(const string& step, int64_t units, int64_t cost) {
        auto of_part = [&](const string& more) {
            return fmt::format(R"("lines":[{{"product_uid":"{}","qty_milli":{}{}}}])", part, units * 1000, more);
        };
        auto here = fmt::format(R"("warehouse_uid":"{}","date":"2025-03-14",)", warehouse);
        if (step == "open")
            part = at(call("add_product", fmt::format(R"({{"input":{{"name":"Filtro","kind":"producto",)"
                                                      R"("price_minor":5034,"initial_stock_milli":{}}}}})",
                                                      units * 1000)),
                      "/uid");
        if (step == "sell") effect(sale_uid = draft(line(part, units, 5034), "", "2025-03-14"));
        if (step == "unsell") annul(sale_uid);
        if (step == "buy" || step == "rebuy")
            purchase = at(call("register_purchase",
                               fmt::format(R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-14",)"
                                           R"("confirmed":true,"receive_stock":true,"replaces_uid":{},{}}}}})",
                                           supplier, step == "rebuy" ? '"' + purchase + '"' : "null",
                                           of_part(fmt::format(R"(,"description":"x","taxable":true,)"
                                                               R"("unit_cost_minor":{})",
                                                               cost)))),
                          "/uid");
        if (step == "unbuy") call("void_purchase", fmt::format(R"({{"uid":"{}","reason":"Mal digitada"}})", purchase));
        if (step == "add")
            call("add_stock", fmt::format(R"({{"input":{{{}{}}}}})", here,
                                          of_part(cost > 0 ? fmt::format(R"(,"unit_cost_minor":{})", cost) : "")));
        if (step == "find")
            call("adjust_stock",
                 fmt::format(R"({{"input":{{{}"kind":"ajuste","reason":"Aparecieron",{}}}}})", here, of_part("")));
        if (step == "tell")
            call("update_product",
                 fmt::format(R"({{"uid":"{}","patch":{{"name":"Filtro","sku":"F12","unit":"un","price_minor":5034,)"
                             R"("taxable":true,"min_milli":0,"cost_minor":{}}}}})",
                             part, cost));
    }

    int64_t stock_value() { return call("inventory_overview").at("total_value_minor").as_int64(); }
    int64_t in_books() {
        for (auto report = call("report", R"({"params":{"id":"balance_general"}})");
             auto& row : report.at("rows").as_array())
            if (at(row, "/1") == "1.1.05 Mercaderías") return row.at(2).as_int64();
        return 0;
    }
};

TEST(UnknownCost, IsTheFirstThatSomebodyTells) {
    struct {
        const char *steps, *cost_and_value;
        int64_t sold_at = -1;
    } cases[] = {
        {"open 25, sell 1", "0 0"},
        {"open 25, sell 1, buy 7 2745, sell 10", "2745 57645"},
        {"open 25, sell 1, tell 0 2745, buy 6 3745", "2945 88350"},
        {"open 25, add 5, find 3, buy 7 2745", "2745 109800"},
        {"open 0, add 5, buy 5 1000", "1000 10000"},
        // What comes for nothing costs nothing, but says nothing of the rest.
        {"open 0, buy 5 0, buy 5 1000", "500 5000"},
        {"open 25, buy 5 0, buy 10 1000", "1000 40000"},
        {"open 25, buy 15 1000, buy 10 0", "800 40000"},
        // A purchase that was written by mistake has told nothing, unless another one came since.
        {"open 25, buy 7 27450, sell 2, unbuy", "0 0"},
        {"open 25, buy 7 27450, unbuy, buy 7 27450, unbuy, buy 7 2745", "2745 87840"},
        {"open 25, tell 0 1000, buy 5 2000, unbuy", "1000 25000"},
        // What came for nothing takes along what was told for it.
        {"open 0, buy 5 0, tell 0 3000, unbuy, buy 5 3000", "3000 15000"},
        {"open 10, buy 5 0, tell 0 0, tell 0 1000, unbuy", "1000 10000"},
        // What was sold at an unknown cost comes back at today's.
        {"open 25, sell 5, buy 10 1000, unsell", "1000 35000"},
        {"open 5, sell 5, buy 10 1000, unsell", "1000 15000"},
        // A purchase with a wrong cost, corrected after some of its goods were sold.
        {"open 0, buy 10 50000, sell 3", "50000 350000", 150000},
        {"open 0, buy 10 50000, sell 3, unbuy, buy 10 500", "500 3500", 1500},
        {"open 0, buy 10 50000, sell 3, unbuy, buy 10 500, unsell", "500 5000", 0},
        {"open 0, buy 10 50000, sell 3, unbuy", "0 0", 0},
        {"open 0, buy 20 300, buy 10 5000, sell 3, unbuy", "300 5100", 900},
        {"open 0, buy 20 300, buy 10 5000, sell 25, sell 2, unbuy, buy 10 500", "500 1500", 6000 + 7 * 500},
        {"open 0, buy 2 300, sell 5, buy 10 500", "500 3500", 600 + 1500},
        {"open 25, sell 1, tell 0 2745", "2745 65880", 2745},
        // The corrected one stands where the mistake did: what was sold since is made of both.
        {"open 0, buy 10 10000, buy 30 20000, sell 8, unbuy, rebuy 30 21000", "18250 584000", 146000},
        {"open 0, buy 10 10000, buy 30 20000, sell 8, unbuy, rebuy 30 2, unbuy, rebuy 30 21000", "18250 584000",
         146000},
        // What was typed still holds for the rest when a purchase before it is corrected.
        {"open 2, buy 1 0, tell 0 250, unbuy, rebuy 1 777", "425 1277"},
        {"open 2, sell 1, buy 1 0, tell 0 250, unbuy, rebuy 1 777", "513 1027", 250},
        // What was typed wrong can be corrected, until a purchase tells another cost.
        {"open 8, tell 0 62300, sell 3, tell 0 6230", "6230 31150", 18690},
        {"open 8, tell 0 62300, sell 3, buy 5 100, unbuy, tell 0 6230, buy 5 100", "3165 31650", 18690},
        {"open 25, buy 7 500, sell 1, unbuy, buy 6 1000", "1000 30000", 1000},
        {"open 0, buy 20 300, buy 10 600, add 10 400, unbuy", "333 10000"},
    };
    for (auto& c : cases) {
        Parts shop;
        std::istringstream steps(c.steps);
        for (string one; std::getline(steps >> std::ws, one, ',');) {
            std::istringstream words(one);
            string step;
            int64_t units = 0, cost = 0;
            words >> step >> units >> cost;
            shop.take(step, units, cost);
            // What was sold before it came is owed to the stock.
            if (!shop.value<bool>("SELECT EXISTS (SELECT 1 FROM stock_balances WHERE on_hand_milli < 0)")) {
                EXPECT_EQ(shop.in_books(), shop.stock_value()) << c.steps << ", after " << one;
            }
        }
        EXPECT_EQ(
            fmt::format("{} {}", shop.value<int64_t>("SELECT avg_cost_e4 / 10000 FROM products"), shop.stock_value()),
            c.cost_and_value)
            << c.steps;
        if (c.sold_at >= 0) {
            EXPECT_EQ(shop.value<int64_t>("SELECT ifnull(sum(cost_minor), 0) FROM counted_sales"), c.sold_at)
                << c.steps;
        }
    }
}

TEST(UnknownCost, IsNotACostOfNothing) {
    for (auto [steps, known] : {std::pair("open", false), {"buy", true}}) {
        Parts shop;
        shop.take("open", *steps == 'o' ? 5 : 0, 0);
        if (known) shop.take("buy", 5, 0);
        shop.take("sell", 1, 0);
        EXPECT_EQ(at(shop.sale(shop.sale_uid), "/lines/0/unit_cost_e4"), known ? "0" : "null");
        for (auto home = shop.call("dashboard"); auto period : {"/month_uncosted_sales", "/today_uncosted_sales"})
            EXPECT_EQ(at(home, period), known ? "0" : "1");
        EXPECT_EQ(shop.call("report", R"({"params":{"id":"utilidad"}})").at("notes").as_array().size(), known ? 2 : 3);
    }
}

// One sale of $1.000 that cost $600, and of $500 that cost nobody knows what.
TEST(UnknownCost, IsInNoMarginInPercent) {
    Shop shop;
    shop.product("mesa", 1000, 9, 600);
    shop.product("empanada", 500, 0, 0);
    for (bool all_unknown : {true, false}) {
        shop.effect(shop.draft(shop.line("empanada", 1, 500) + (all_unknown ? "" : "," + shop.line("mesa", 1, 1000)),
                               "", "2025-03-14"));
        const string share = all_unknown ? "null" : "400000", sales = all_unknown ? "1" : "2";
        auto home = shop.call("dashboard"), expenses = shop.call("expense_insights", R"({"months":3})"),
             products = shop.call("product_insights", R"({"windowDays":30})");
        for (auto& [answer, margin, count] : {std::tuple(home, "/month_margin_ppm", "/month_uncosted_sales"),
                                              {expenses, "/margin_ppm", "/uncosted_sales"},
                                              {products, "/total_margin_ppm", "/uncosted_sales"}})
            EXPECT_EQ(at(answer, margin) + " " + at(answer, count), share + " " + sales) << margin;
        const int64_t margin = all_unknown ? 500 : 1400;  // at most, and so in every row
        for (auto [id, pesos, percent] : {std::tuple("ventas_periodo", "margen", "margen_pct"),
                                          {"ventas_cliente", "margen", "margen_pct"},
                                          {"ventas_producto", "margen", "margen_pct"},
                                          {"ventas_categoria", "margen", "margen_pct"},
                                          {"utilidad", "utilidad", "pct"}}) {
            auto report = shop.call("report", fmt::format(R"({{"params":{{"id":"{}"}}}})", id));
            auto& columns = report.at("columns").as_array();
            auto place = [&](const char* key) {
                return std::ranges::find(columns, key, [](auto& one) { return one.at("key"); }) - columns.begin();
            };
            EXPECT_EQ(json::serialize(report.at("totals").at(place(percent))), share) << id;
            int64_t sum = 0;
            for (auto& row : report.at("rows").as_array()) sum += row.at(place(pesos)).as_int64();
            EXPECT_EQ(std::pair(sum, report.at("totals").at(place(pesos)).as_int64()), std::pair(margin, margin)) << id;
        }
        auto statement = shop.call("report", R"({"params":{"id":"estado_resultados"}})").at("rows").as_array();
        EXPECT_EQ(at(statement.back(), "/1") + " " + at(statement.back(), "/2"), fmt::format("{} {}", margin, share));
        auto break_even = shop.call("report", R"({"params":{"id":"punto_equilibrio"}})");
        EXPECT_EQ(at(break_even.at("kpis").as_array().back(), "/value"), all_unknown ? "0" : share);
    }
}

}  // namespace
}  // namespace orvane
