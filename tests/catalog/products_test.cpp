#include "areas/catalog/cost_sheet.hpp"
#include "support.hpp"

namespace orvane {
namespace {

struct Catalog : testing::Test, TestBusiness {
    json::value add(string_view members) {
        return call("add_product",
                    fmt::format(R"({{"input":{{"name":"Silla","kind":"producto","price_minor":0,{}}}}})", members));
    }
    static string patch(const json::value& product, string_view members) {  // the product as it is, but for these
        auto text = [&](const char* name) { return json::serialize(product.at(name)); };
        return fmt::format(
            R"({{"uid":{},"patch":{{"name":{},"sku":{},"unit":{},"price_minor":{},"taxable":{},"min_milli":{},)"
            R"("category_uid":{},{}}}}})",
            text("uid"), text("name"), text("sku"), text("unit"), text("price_minor"), text("taxable"),
            text("min_milli"), text("category_uid"), members);
    }
    string category(string_view name) { return value<string>("SELECT uid FROM categories WHERE name = ?1", name); }
};

TEST_F(Catalog, OpeningStockIsTheFirstMovementAndFixesTheCost) {
    auto silla = add(R"("cost_minor":1000,"initial_stock_milli":10000)");
    EXPECT_EQ(at(silla, "/sku"), "P-00001");
    EXPECT_EQ(at(silla, "/unit"), "un");
    EXPECT_EQ(at(silla, "/cost_e4"), "10000000");
    EXPECT_EQ(at(silla, "/on_hand_milli"), "10000");
    EXPECT_EQ(value<string>(
                  "SELECT kind || ' ' || reason || ' ' || movement_date || ' ' || unit_cost_e4 FROM stock_movements"),
              "inicial Stock inicial 2025-03-14 10000000");

    EXPECT_EQ(refused("update_product", patch(silla, R"("name":"Mesa","cost_minor":1200)")),
              "El producto ya tiene movimientos de stock: su costo promedio lo mueven las compras y los ajustes");
    EXPECT_EQ(value<string>("SELECT name FROM products"), "Silla");
    auto sheet = call("update_product", patch(silla, R"("cost_sheet":{"purchase_minor":9000})"));
    EXPECT_EQ(at(sheet, "/cost_e4"), "10000000");
    EXPECT_EQ(at(sheet, "/cost_sheet/purchase_minor"), "9000");
}

TEST_F(Catalog, ACostSheetMakesTheCost) {
    db().run(
        "INSERT INTO settings (key, value_json, updated_at) VALUES ('negocio', '{\"tax_rate_user_ppm\":190000}', 'x')");
    auto silla = add(R"("cost_minor":7,"cost_sheet":{"purchase_minor":11900,"currency":" clp ","currency_digits":9,)"
                     R"("units_milli":4000,"pesos_include_tax":true})");
    EXPECT_EQ(at(silla, "/cost_e4"), "25000000");
    EXPECT_EQ(at(silla, "/cost_sheet/currency"), "CLP");
    EXPECT_EQ(at(silla, "/cost_sheet/currency_digits"), "0");

    EXPECT_EQ(
        at(call("update_product", patch(silla, R"("cost_sheet":null,"cost_minor":null)")), "/cost_sheet/units_milli"),
        "4000");
    auto cleared = call("update_product", patch(silla, R"("cost_sheet":{})"));
    EXPECT_EQ(at(cleared, "/cost_sheet"), "null");
    EXPECT_EQ(at(cleared, "/cost_e4"), "25000000");

    forbid("costos.ver");
    EXPECT_EQ(refused("update_product", patch(silla, R"("cost_minor":0)")),
              "No tienes permiso para ver costos y márgenes");
    call("update_product", patch(silla, R"("cost_minor":null)"));
    for (auto& hidden : {call("search_products", R"({"query":""})").at(0), add(R"("cost_sheet":{"labor_minor":5})")}) {
        EXPECT_EQ(at(hidden, "/cost_e4"), "0");
        EXPECT_EQ(at(hidden, "/cost_sheet"), "null");
    }
}

TEST(CostSheet, TotalsAreThoseThatThePageShows) {
    json::value cases = shared_cases("cost_sheet");
    for (auto& one : cases.as_array()) {
        auto totals = cost_sheet_totals(from_json<CostSheet>(json::serialize(one.at("sheet"))),
                                        from_json<optional<int64_t>>(json::serialize(one.at("rate_ppm"))));
        EXPECT_EQ(json::parse(to_json(totals)), one.at("totals")) << one.at("why");
    }
}

TEST_F(Catalog, RefusesWhatCannotBeRight) {
    add(R"("sku":"abc")");
    string many = json::serialize(json::array(21, ""));
    struct {
        string members, refusal;
    } cases[] = {
        {R"("name":" ")", "El nombre del producto es obligatorio"},
        {R"("sku":"ABC","initial_stock_milli":1000)", "Ya existe un registro con el mismo código de producto"},
        {R"("unit":" saco ")", "La unidad «SACO» no existe"},
        {R"("price_minor":-1)", "El precio no es válido"},
        {R"("cost_minor":10000000000001)", "El costo no es válido"},
        {R"("kind":"servicio","initial_stock_milli":1)",
         "El stock inicial no es válido (los servicios no llevan stock)"},
        {R"("initial_stock_milli":-1)", "El stock inicial no es válido (los servicios no llevan stock)"},
        {R"("kind":"kit")", "Tipo de producto no válido"},
        {R"("category_uid":"x")", "No se encontró la categoría"},
        {R"("extra_category_uids":)" + many, "Un producto puede tener hasta 20 categorías"},
        {R"("stock_policy":"Vender")", "Regla de stock no válida"},
        {R"("cost_sheet":{"freight_minor":-1})", "Revisa los montos del costo avanzado"},
        {R"("cost_sheet":{"purchase_minor":10000000000000,"currency":"USD","fx_rate_e6":10000000000000})",
         "Revisa los montos del costo avanzado"},
        {R"("cost_sheet":{"labor_minor":10000000000000,"units_milli":1})", "Revisa los montos del costo avanzado"},
        {R"("cost_sheet":{"purchase_minor":1,"currency":"gbp"})",
         "La moneda GBP no está configurada (Configuración → Monedas)"},
        {R"("cost_sheet":{"purchase_minor":100,"currency":"usd"})",
         "Falta el tipo de cambio de USD: la compra no se sumó."},
    };
    for (auto& one : cases)
        EXPECT_EQ(
            refused("add_product",
                    fmt::format(R"({{"input":{{"name":"Silla","kind":"producto","price_minor":0,{}}}}})", one.members)),
            one.refusal);
    EXPECT_EQ(value<int64_t>("SELECT count(*) FROM products"), 1);
    EXPECT_EQ(value<int64_t>("SELECT count(*) FROM stock_movements"), 0);
}

TEST_F(Catalog, AGeneratedCodeCountsOnUntilItIsFree) {
    add(R"("sku":"p-00002")");
    EXPECT_EQ(at(add(R"("sku":" ")"), "/sku"), "P-00003");
    EXPECT_EQ(at(add(R"("kind":"servicio","initial_stock_milli":0,"stock_policy":"bloquear")"), "/stock_policy"),
              "general");
}

TEST_F(Catalog, AnEmptySearchAnswersEverything) {
    for (int i = 1; i <= 301; ++i) add(fmt::format(R"("name":"Clavo {}")", i));
    add(R"("name":"Ñandú café","sku":"ZZ-9")");
    auto found = [&](string_view query) {
        return call("search_products", fmt::format(R"({{"query":"{}"}})", query)).as_array();
    };
    EXPECT_EQ(found(" ").size(), 302u);
    EXPECT_EQ(found("clavo").size(), 300u);
    EXPECT_EQ(at(found("cafe nandu"), "/0/name"), "Ñandú café");
    EXPECT_EQ(found("zz-").size(), 1u);
    EXPECT_EQ(call("search_products", R"({"query":"clavo","limit":10})").as_array().size(), 10u);
    EXPECT_EQ(at(call("search_products", R"({"query":"","limit":1})"), "/0/name"), "Clavo 1");

    EXPECT_EQ(call("search_products", R"({"query":"clavo","stretch":{"from":299,"count":10}})").as_array().size(), 2u);

    db().run("UPDATE products SET cost_sheet_json = '5'");
    EXPECT_EQ(at(found("zz-"), "/0/cost_sheet"), "null");
}

TEST_F(Catalog, CategoriesMoveUpWhenTheMainOneGoes) {
    string otros = category("Otros"), servicios = category("Servicios"), propia = category("Fabricación propia");
    auto list = call("product_categories");
    EXPECT_EQ(at(list, "/0/name"), "Fabricación propia");
    EXPECT_EQ(list.as_array().size(), 6u);

    auto silla = add(fmt::format(R"("category_uid":"{}","extra_category_uids":["{}","{}","{}",""])", otros, servicios,
                                 propia, otros));
    EXPECT_EQ(at(silla, "/extra_categories"), R"(["Fabricación propia","Servicios"])");
    call("delete_category", fmt::format(R"({{"uid":"{}"}})", otros));
    auto now = [&] { return call("search_products", R"({"query":""})").at(0); };
    EXPECT_EQ(at(now(), "/category"), "Fabricación propia");
    EXPECT_EQ(at(now(), "/extra_categories"), R"(["Servicios"])");

    auto changed = call("update_product", patch(now(), fmt::format(R"("category_uid":"{}")", servicios)));
    EXPECT_EQ(at(changed, "/category"), "Servicios");
    EXPECT_EQ(at(changed, "/extra_categories"), "[]");
    call("remove_product_category",
         fmt::format(R"({{"productUid":{},"categoryUid":"{}"}})", json::serialize(changed.at("uid")), servicios));
    EXPECT_EQ(at(now(), "/category"), "null");
}

TEST_F(Catalog, CategoriesAreAssignedToManyAtOnce) {
    string otros = category("Otros"), servicios = category("Servicios");
    auto none = add(R"("sku":"a")"), other = add(fmt::format(R"("sku":"b","category_uid":"{}")", otros)),
         inside = add(fmt::format(R"("sku":"c","category_uid":"{}")", servicios));
    auto assign = [&](const vector<string>& uids, const string& category) {
        return reply("assign_category",
                     fmt::format(R"({{"productUids":{},"categoryUid":{}}})", to_json(uids), category));
    };
    vector<string> all = {at(none, "/uid"), at(other, "/uid"), at(inside, "/uid")}, with_unknown = all;
    with_unknown.push_back("x");
    EXPECT_EQ(at(assign(with_unknown, "null"), "/refused/message"), "No se encontró el producto");
    EXPECT_EQ(at(assign(vector<string>(10'001, all[0]), "null"), "/refused/message"),
              "Elige hasta 10.000 productos a la vez");
    EXPECT_EQ(at(assign({}, "null"), "/refused/code"), "validacion");

    auto list = assign(vector<string>(10'000, all[0]), to_json(servicios));
    list = assign(all, to_json(servicios));
    EXPECT_EQ(at(list, "/ok/5/product_count"), "3");
    EXPECT_EQ(value<string>("SELECT group_concat(c.name, ', ' ORDER BY p.id)"
                            " FROM products p JOIN categories c ON c.id = p.category_id"),
              "Servicios, Otros, Servicios");
    EXPECT_EQ(value<int64_t>("SELECT count(*) FROM product_extra_categories"), 1);
    assign(all, "null");
    EXPECT_EQ(value<int64_t>("SELECT count(category_id) FROM products"), 0);
    assign(all, to_json(servicios));  // an extra one of the second product until now
    EXPECT_EQ(value<int64_t>("SELECT count(*) FROM product_extra_categories"), 0);
}

TEST_F(Catalog, ACategoryNameIsFreeAgainOnceDeleted) {
    auto save = [&](string_view uid, string_view name) {
        auto answer = reply("save_category", fmt::format(R"({{"uid":{},"name":"{}"}})", uid, name));
        return answer.as_object().contains("ok") ? "ok" : at(answer, "/refused/message");
    };
    string otros = to_json(category("Otros"));
    EXPECT_EQ(save("null", " otros "), "Ya existe un registro con el mismo nombre de categoría");
    EXPECT_EQ(save(otros, "servicios"), "Ya existe un registro con el mismo nombre de categoría");
    EXPECT_EQ(save(otros, "OTROS"), "ok");
    EXPECT_EQ(save(otros, " "), "El nombre de la categoría es obligatorio (hasta 80 caracteres)");
    call("delete_category", fmt::format(R"({{"uid":{}}})", otros));
    EXPECT_EQ(save("\" \"", "otros"), "ok");
    EXPECT_EQ(save(otros, "Más"), "No se encontró la categoría");
}

TEST_F(Catalog, ReferenceKindsKeepOtherAtTheEnd) {
    EXPECT_EQ(call("reference_kinds").as_array().size(), 13u);
    auto add_kind = [&](string_view label) {
        return reply("add_reference_kind", fmt::format(R"({{"label":"{}"}})", label));
    };
    auto list = add_kind(" Feria ").at("ok");
    EXPECT_EQ(json::serialize(list.at(12)), R"({"code":"C:Feria","label":"Feria","custom_id":1})");
    EXPECT_EQ(at(list, "/13/code"), "OTRO");
    for (auto taken : {"FERIA", "féria", "guia de despacho", "otro"})
        EXPECT_EQ(at(add_kind(taken), "/refused/message"), "Ese tipo ya existe");

    string enough;
    for (int i = 0; i < 40; ++i) enough += "ñ";
    EXPECT_EQ(at(add_kind(enough + "ñ"), "/refused/message"), "Escribe el nombre del tipo (hasta 40 caracteres)");
    EXPECT_TRUE(add_kind(enough).as_object().contains("ok"));

    EXPECT_EQ(call("archive_reference_kind", R"({"id":1})").as_array().size(), 14u);
    EXPECT_EQ(refused("archive_reference_kind", R"({"id":1})"), "No se encontró ese tipo de referencia");
    EXPECT_TRUE(add_kind("Feria").as_object().contains("ok"));
    forbid("ventas.ver");
    EXPECT_EQ(at(add_kind("Otra"), "/refused/code"), "sin_permiso");
    EXPECT_EQ(value<int64_t>("SELECT count(*) FROM reference_kinds"), 3);
}

}  // namespace
}  // namespace orvane
