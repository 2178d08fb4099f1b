#include "sales/shop.hpp"

namespace orvane {
namespace {

TEST(StockValue, TheWarehousesAddUpToItAlsoBelowZero) {
    Shop shop;
    shop.product("pan", 1000, 0, 0);
    string second = at(shop.call("create_warehouse", R"({"name":"Patio"})"), "/1/uid");
    shop.call("add_stock",
              fmt::format(R"({{"input":{{"warehouse_uid":"{}","date":"2025-03-10",)"
                          R"("lines":[{{"product_uid":"pan","qty_milli":10000,"unit_cost_minor":400}}]}}}})",
                          second));
    auto after_selling = [&](int64_t units) {
        shop.effect(shop.draft(Shop::line("pan", units, 1000)));
        auto warehouses = shop.call("warehouses");
        return fmt::format("{} = {} + {}", at(shop.call("inventory_overview"), "/total_value_minor"),
                           at(warehouses, "/0/stock_value_minor"), at(warehouses, "/1/stock_value_minor"));
    };
    EXPECT_EQ(after_selling(9), "400 = -3600 + 4000");
    EXPECT_EQ(after_selling(2), "0 = 0 + 0");
}

}  // namespace
}  // namespace orvane
