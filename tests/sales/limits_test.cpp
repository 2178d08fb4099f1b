#include "sales/shop.hpp"

namespace orvane {
namespace {

constexpr int64_t dearest = 10'000'000'000'000;

TEST(Limits, NoDocumentIsAcceptedThatASumCouldNotHold) {
    Shop shop;
    string supplier = at(shop.call("add_supplier", R"({"input":{"name":"Sur"}})"), "/uid");
    auto document = [&](int64_t qty_milli) {
        return fmt::format(
            R"({{"input":{{"doc_type":"VEN","customer_uid":"u-ana","supplier_uid":"{0}","receive_stock":false,)"
            R"("issue_date":"2025-03-10","lines":[{{"description":"Oro","qty_milli":{1},"unit_price_minor":{2},)"
            R"("unit_cost_minor":{2},"discount_ppm":0,"taxable":false}}]}}}})",
            supplier, qty_milli, dearest);
    };
    for (auto command : {"save_quote", "save_sale", "save_purchase_order", "register_purchase"}) {
        EXPECT_EQ(at(shop.call(command, document(100'000)), "/total_minor"), "1000000000000000");
        EXPECT_EQ(shop.refused(command, document(100'001)), "El monto excede el rango permitido") << command;
    }
}

TEST(Limits, TheLargestStockCanStillBeLookedAt) {
    Shop shop;
    for (auto name : {"oro", "platino"}) shop.product(name, dearest, 1'000'000'000, dearest);
    EXPECT_EQ(at(shop.call("inventory_overview"), "/total_value_minor"), std::to_string(INT64_MAX));
    EXPECT_EQ(at(shop.call("warehouses"), "/0/stock_value_minor"), std::to_string(INT64_MAX));
    shop.call("product_inventory", Shop::of("oro"));
    EXPECT_EQ(shop.refused("effect_sale", Shop::effecting(shop.draft(Shop::line("oro", 101, 1)))),
              "El monto excede el rango permitido");
}

}  // namespace
}  // namespace orvane
