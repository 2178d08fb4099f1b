#include "support.hpp"

namespace orvane {
namespace {

struct PromotionsTest : testing::Test {
    TestBusiness business;

    PromotionsTest() {
        business.db().script(
            "INSERT INTO products (uid, sku, name, price_minor, avg_cost_e4, created_at)"
            " VALUES ('a', 'A-1', 'Taladro', 1000, 6000000, ''), ('b', NULL, 'Broca', 500, 3000000, '');"
            "INSERT INTO customers (uid, name, created_at) VALUES ('ana', 'Ana', '');"
            "INSERT INTO categories (uid, name) VALUES ('k', 'Herramientas');"
            "UPDATE products SET category_id = (SELECT id FROM categories WHERE uid = 'k') WHERE uid = 'b';"
            "INSERT INTO product_extra_categories SELECT 1, id FROM categories WHERE uid = 'k';");
    }
    static string input(string_view kind, string_view rule, string_view more = "") {
        return fmt::format(R"({{"input":{{"name":"Promo","kind":"{}","rule":{{{}}}{}}}}})", kind, rule, more);
    }
    string status(string_view more) {  // of a promotion with these dates
        return at(business.call("save_promotion", input("preferencial", R"("pct_ppm":50000)", more)), "/0/status");
    }
};

TEST_F(PromotionsTest, RefusesRulesThatSayNothing) {
    string tier = R"({"min_milli":12000,"pct_ppm":100000})";
    string eleven = tier;
    for (int i = 0; i < 10; ++i) eleven += "," + tier;
    const char* pack_size = "Un pack necesita al menos dos productos o dos unidades";
    const char* pack_price = "Indica el precio del pack o el porcentaje de descuento (uno de los dos)";
    const char* take_pay = "En «lleva X paga Y», Y debe ser menor que X (ej. lleva 3 paga 2)";
    string two = R"("items":[{"product_uid":"a","qty_milli":2000}])", all = R"("all_products":true)";
    struct Case {
        string kind, rule, refusal;
    };
    for (auto& [kind, rule, refusal] : vector<Case>{
             {"Pack", "", "Tipo de promoción no válido"},
             {"pack", "", pack_size},
             {"pack", R"("items":[{"product_uid":"a","qty_milli":1000}],"pct_ppm":1)", pack_size},
             {"pack", R"("items":[{"product_uid":"a","qty_milli":1000},{"product_uid":"b"}],"pct_ppm":1)",
              "Cada producto del pack necesita una cantidad"},
             {"pack", two, pack_price},
             {"pack", two + R"(,"pct_ppm":100000,"pack_price_minor":10)", pack_price},
             {"pack", two + R"(,"pack_price_minor":0)", pack_price},
             {"pack", two + R"(,"pct_ppm":1000000)", "El pack: el porcentaje debe ser mayor que 0 y menor que 100"},
             {"cantidad", R"("category_uid":" ","tiers":[])",
              "Elige los productos, una categoría o todos los productos"},
             {"cantidad", all, "Agrega entre 1 y 10 tramos de cantidad"},
             {"cantidad", all + R"(,"tiers":[)" + eleven + "]", "Agrega entre 1 y 10 tramos de cantidad"},
             {"cantidad", all + R"(,"tiers":[{"pct_ppm":1}])", "Cada tramo necesita una cantidad mínima"},
             {"cantidad", all + R"(,"tiers":[{"min_milli":1,"pct_ppm":1000000}])",
              "El tramo: el porcentaje debe ser mayor que 0 y menor que 100"},
             {"cantidad", all + R"(,"tiers":[)" + tier + R"(,{"min_milli":1,"pct_ppm":1},)" + tier + "]",
              "Hay dos tramos con la misma cantidad"},
             {"lleva_paga", all + R"(,"buy":2,"pay":2)", take_pay},
             {"lleva_paga", all + R"(,"buy":1,"pay":0)", take_pay},
             {"lleva_paga", all + R"(,"buy":3,"pay":0)", take_pay},
             {"cliente", R"("customer_uids":["ana"])",
              "El descuento: el porcentaje debe ser mayor que 0 y menor que 100"},
             {"cliente", R"("pct_ppm":1)", "Elige al menos un cliente"},
             {"preferencial", R"("pct_ppm":1,"items":[{"product_uid":"z"}])",
              "No se encontró un producto de la promoción"},
             {"preferencial", R"("pct_ppm":1,"category_uid":"z")", "No se encontró la categoría"},
             {"preferencial", R"("pct_ppm":1,"customer_uids":["ana","z"])",
              "No se encontró un cliente de la promoción"},
         })
        EXPECT_EQ(business.refused("save_promotion", input(kind, rule)), refusal) << kind << " " << rule;
    EXPECT_EQ(business.refused("save_promotion", input("preferencial", R"("pct_ppm":1)",
                                                       R"(,"starts_on":"2025-03-02","ends_on":"2025-03-01")")),
              "La promoción termina antes de empezar");
}

TEST_F(PromotionsTest, ListsWhatTheirRulesReach) {
    business.call(
        "save_promotion",
        input("pack", R"("items":[{"product_uid":"b","qty_milli":2000},{"product_uid":"a","qty_milli":1000}],)"
                      R"("pack_price_minor":1800)"));
    business.call(
        "save_promotion",
        input("cantidad", R"("category_uid":"k","tiers":[{"min_milli":24000,"pct_ppm":150000},{"min_milli":12000,)"
                          R"("pct_ppm":100000}])"));
    auto all = business.call("save_promotion", input("cliente", R"("pct_ppm":50000,"customer_uids":["ana"])"));
    EXPECT_EQ(at(all, "/0/customers/0/name") + " " + at(all, "/0/rule/all_products"), "Ana true");
    EXPECT_EQ(at(all, "/1/category") + at(all, "/1/category_product_uids"), R"(Herramientas["a","b"])");
    EXPECT_EQ(at(all, "/1/rule/tiers/0/min_milli"), "12000");
    EXPECT_EQ(at(all, "/2/products/0/name") + " " + at(all, "/2/products/0/qty_milli") + " " +
                  at(all, "/2/products/0/cost_e4"),
              "Broca 2000 3000000");

    business.forbid("costos.ver");
    EXPECT_EQ(at(business.call("promotions"), "/2/products/0/cost_e4"), "0");
}

TEST_F(PromotionsTest, RunFromTheirFirstDayToTheirLast) {
    EXPECT_EQ(status(""), "activa");
    EXPECT_EQ(status(R"(,"starts_on":"2025-03-14","ends_on":"2025-03-14")"), "activa");
    EXPECT_EQ(status(R"(,"starts_on":"2025-03-15")"), "programada");
    EXPECT_EQ(status(R"(,"ends_on":"2025-03-13")"), "vencida");
    EXPECT_EQ(status(R"(,"ends_on":"2025-03-13","active":false)"), "pausada");

    auto all = business.call("promotions");
    string uid = at(all, "/0/uid"), args = fmt::format(R"({{"uid":"{}","active":true}})", uid);
    EXPECT_EQ(at(business.call("set_promotion_active", args), "/0/status"), "vencida");
    EXPECT_EQ(business.call("delete_promotion", args).as_array().size(), all.as_array().size() - 1);
    EXPECT_EQ(business.refused("set_promotion_active", args), "No se encontró la promoción");
}

}  // namespace
}  // namespace orvane
