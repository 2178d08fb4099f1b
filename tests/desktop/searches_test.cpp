#include "base/stretch.hpp"
#include "support.hpp"

#include <fstream>
#include <ranges>

namespace orvane {
namespace {

TEST(Searches, EveryListIgnoresCaseAccentsAndZeros) {
    TestBusiness business;
    auto make = [&](string_view command, json::object input) {
        input["issue_date"] = "2025-03-14";
        input["lines"] =
            json::parse(R"([{"description":"Flete","qty_milli":1000,"unit_price_minor":1,"unit_cost_minor":1,)"
                        R"("discount_ppm":0,"taxable":true}])");
        return at(business.call(command, json::serialize(json::object{{"input", input}})), "/uid");
    };
    string customer = make("add_customer", {{"name", "José MUÑOZ"}}),
           supplier = make("add_supplier", {{"name", "José MUÑOZ"}});
    business.call("update_sequence", R"({"docType":"VEN","prefix":"VEN","nextNumber":12,"width":6})");
    string sale = make("save_sale", {{"doc_type", "VEN"}, {"customer_uid", customer}});
    make("save_quote", {{"customer_uid", customer}});
    make("save_purchase_order", {{"supplier_uid", supplier}});
    make("register_purchase",
         {{"supplier_uid", supplier}, {"receive_stock", false}, {"doc_kind", "Factura"}, {"doc_number", "8841"}});
    path file = business.temporary.folder / "Muñoz.txt";
    std::ofstream(file) << "hola";
    business.call("add_attachment", fmt::format(R"({{"path":"{}"}})", file.string()));

    auto search = [](string_view query) {
        return fmt::format(R"({{"query":"{0}","filter":{{"query":"{0}"}}}})", query);
    };
    auto hits = [&](string_view list, string_view query) {
        return business.call(list, search(query)).as_array().size();
    };
    for (auto [list, number] : {std::pair{"list_sales", "ven-12"},
                                {"list_quotes", "COT-1"},
                                {"list_purchase_orders", "OC-000001"},
                                {"list_purchases", "com-1"},
                                {"list_attachments", ".TXT"}}) {
        for (auto query : {"", " munoz ", number}) EXPECT_EQ(hits(list, query), 1u) << list << " " << query;
        for (auto query : {"%", "m_noz"}) EXPECT_EQ(hits(list, query), 0u) << list << " " << query;
        EXPECT_EQ(business.refused(list, search(string(60'000, 'a'))), "La búsqueda no puede superar 300 caracteres");
    }
    EXPECT_EQ(hits("list_purchases", "factura 8841"), 1u);  // as the list shows it
    EXPECT_EQ(at(business.call("global_search", search("VEN-12")), "/0/uid"), sale);
    for (auto query : {"VEN-000012", "VENTA.crear"}) {
        EXPECT_EQ(hits("audit_log", query), 1u) << query;
        EXPECT_EQ(at(business.call("audit_log", search(query)), "/0/entity_id"), sale);
    }
    auto called = business.call("audit_log", R"({"query":"Creó una venta","actions":["venta.crear"]})");
    EXPECT_EQ(called, business.call("audit_log", search("venta.crear")));
}

TEST(Searches, AnEqualCodeComesFirst) {
    TestBusiness business;
    auto add = [&](string_view sku, string_view name) {
        business.call("add_product", fmt::format(R"({{"input":{{"sku":"{}","name":"{}","kind":"producto",)"
                                                 R"("price_minor":1}}}})",
                                                 sku, name));
    };
    auto expect_first = [&](string_view typed, string_view sku) {
        EXPECT_EQ(at(business.call("search_products", fmt::format(R"({{"query":"{}","limit":1}})", typed)), "/0/sku"),
                  sku);
        EXPECT_EQ(at(business.call("global_search", fmt::format(R"({{"query":"{}"}})", typed)), "/0/subtitle"), sku);
    };
    add("151", "Café 150 g");
    add("15", "Azúcar granulada blanca de un kilo");
    add("152", "Té 15");
    expect_first("15 ", "15");

    add("A-10", "Perno");
    add("A-1", "Tornillo para madera con cabeza plana de una pulgada");
    expect_first("a'1", "A-1");  // a reader's hyphen on a Spanish keyboard
    add("A'1", "Tuerca de bronce con arandela de una pulgada y media");
    for (auto code : {"A'1", "A-1"}) expect_first(code, code);
}

TEST(Lists, StandInTheOrderOfTheSpanishAlphabet) {
    TestBusiness business;
    const vector<string> in_order = {"Ácido", "azúcar", "Éter", "Nuez", "Ñandú", "oliva", "Zinc"};
    for (auto& name : in_order | std::views::reverse) {
        json::object input{{"name", name}, {"kind", "producto"}, {"price_minor", 1}};
        string args = json::serialize(json::object{{"input", input}, {"name", name}, {"label", name}, {"fixed", true}});
        for (auto command : {"add_product", "add_supplier", "add_customer", "save_category", "add_expense_category",
                             "create_warehouse", "add_reference_kind"})
            business.call(command, args);
    }
    for (auto list : {"search_products", "search_suppliers", "product_categories", "expense_categories", "warehouses",
                      "reference_kinds", "inventory_overview", "product_insights", "customer_insights"}) {
        json::value answer = business.call(list, R"({"query":"","windowDays":30})");
        vector<string> names;
        for (auto& row : (answer.is_array() ? answer : answer.at("rows")).as_array()) {
            string name = at(row, row.as_object().contains("name") ? "/name" : "/label");
            if (std::ranges::count(in_order, name)) names.push_back(name);  // not what a business begins with
        }
        EXPECT_EQ(names, in_order) << list;
    }
    EXPECT_EQ(at(business.call("search_products", R"({"query":"","limit":1})"), "/0/name"), "Ácido");
}

// What is counted comes alone, with its sums, or with those of each group.
size_t counted(const json::value& answer) {
    if (!answer.is_array()) return (answer.is_object() ? answer.at("count") : answer).to_number<size_t>();
    size_t all = 0;
    for (auto& group : answer.as_array()) all += counted(group);
    return all;
}

// However few rows a screen asks for at a time, it shows the whole list, each row once.
TEST(Lists, AnswerTheSameInStretches) {
    TestBusiness business;
    string category = at(business.call("save_category", R"({"name":"Ácidos"})"), "/0/uid");
    for (int i = 0; i < 12; ++i) {
        string input = fmt::format(
            R"({{"input":{{"name":"{}","kind":"{}","price_minor":1,"initial_stock_milli":{},"category_uid":"{}",)"
            R"("first_name":"Ana","commune":"{}","status":"{}"}}}})",
            i % 3 ? "Clavo" : "Tornillo", i % 4 ? "producto" : "servicio", i % 2 * 1000, i % 5 ? category : "",
            i % 3 ? "Ñuñoa" : "Arica", i % 2 ? "en_camino" : "entregado");
        for (auto add : {"add_product", "add_customer", "add_supplier", "save_shipment"}) business.call(add, input);
        business.call("save_import",
                      R"({"input":{"currency_code":"USD","allocation_basis":"valor","vat_recoverable":true,)"
                      R"("items":[{"description":"Clavo","qty_milli":1000,"unit_price_minor":1}]}})");
    }
    auto uid_of = [&](string_view list) { return at(business.call(list, R"({"query":"tornillo"})"), "/0/uid"); };
    for (int i = 0; i < 12; ++i) {
        string document = fmt::format(
            R"({{"input":{{"issue_date":"2025-03-{:02}","doc_type":"VEN","customer_uid":"{}","supplier_uid":"{}",)"
            R"("receive_stock":false,"lines":[{{"description":"Flete","qty_milli":1000,"unit_price_minor":100,)"
            R"("unit_cost_minor":100,"discount_ppm":0,"taxable":true}}]}}}})",
            10 + i % 3, i % 4 ? uid_of("search_customers") : "", uid_of("search_suppliers"));
        string sale = at(business.call("save_sale", document), "/uid");
        if (i % 4) business.call("save_quote", document);
        if (i % 4 && i % 3)
            business.ask("effect_sale",
                         {{"uid", sale}, {"input", {{"mode", "credito"}, {"method", ""}, {"due_date", "2025-04-01"}}}});
        business.call("save_purchase_order", document);
        string purchase = at(business.call("register_purchase", document), "/uid");
        if (i % 6 == 0) business.ask("void_purchase", {{"uid", purchase}, {"reason", "repetida"}});
        business.call("register_expense",
                      fmt::format(R"({{"input":{{"category_id":{},"date":"2025-03-{:02}","description":"Peaje",)"
                                  R"("total_minor":100,"tax_included":true}}}})",
                                  1 + i % 2, 10 + i % 3));
        path file = business.temporary.folder / fmt::format("{}.txt", i % 3 ? "Contrato" : "Factura");
        std::ofstream(file) << i;
        business.call("add_attachment", fmt::format(R"({{"path":"{}"}})", file.string()));
    }

    string warehouse =
        fmt::format(R"("warehouseUid":"{}","query":)", business.value<string>("SELECT uid FROM warehouses"));

    struct Case {
        const char *list, *count;
        string question;
        size_t rows;
    };
    for (auto& [list, count, text, rows] : {
             Case{"search_customers", "count_customers", R"("query":"")", 12},
             Case{"search_customers", "count_customers", R"("query":"clavo")", 8},
             Case{"search_products", "count_products", R"("query":"")", 12},
             Case{"search_products", "count_products", R"("query":"clavo")", 8},
             Case{"search_products", "count_products", R"("query":"","filter":{"view":"servicios"})", 3},
             Case{"search_products", "count_products", R"("query":"","filter":{"view":"bajo"})", 3},
             Case{"search_products", "count_products", R"("query":"","filter":{"category":"sin"})", 3},
             Case{"search_products", "count_products",
                  fmt::format(R"("query":"clavo","filter":{{"category":"{}"}})", category), 6},
             Case{"search_suppliers", "count_suppliers", R"("query":"")", 12},
             Case{"search_suppliers", "count_suppliers", R"("query":"clavo")", 8},
             Case{"list_sales", "count_sales", R"("filter":{})", 12},
             Case{"list_sales", "count_sales", R"("filter":{"query":"tornillo"})", 9},
             Case{"list_sales", "count_sales", R"("filter":{"view":"por_cobrar"})", 6},
             Case{"list_sales", "count_sales", R"("filter":{"view":"pendientes_doc"})", 6},
             Case{"list_sales", "count_sales", R"("filter":{"view":"borradores","query":"ocasional"})", 3},
             Case{"list_quotes", "count_quotes", R"("query":"")", 9},
             Case{"list_quotes", "count_quotes", R"("query":"cot-1")", 1},
             Case{"list_purchase_orders", "count_purchase_orders", R"("query":"tornillo")", 12},
             Case{"list_purchases", "purchase_sums", R"("filter":{"query":"tornillo"})", 10},
             Case{"list_purchases", "purchase_sums", R"("filter":{"view":"por_pagar"})", 10},
             Case{"list_purchases", "purchase_sums", R"("filter":{"view":"anuladas"})", 2},
             Case{"list_imports", "count_imports", R"("view":"todas","query":"")", 12},
             Case{"list_imports", "count_imports", R"("view":"cotizaciones","query":"imp-1")", 4},
             Case{"list_expenses", "expense_sums", R"("filter":{})", 12},
             Case{"list_expenses", "expense_sums", R"("filter":{"category_id":1,"to":"2025-03-11"})", 4},
             Case{"list_attachments", "count_attachments", R"("query":"")", 12},
             Case{"list_attachments", "count_attachments", R"("query":"contrato")", 8},
             Case{"shipments", "count_shipments", R"("filter":{})", 12},
             Case{"shipments", "count_shipments", R"("filter":{"query":"nunoa ana","status":"en_camino"})", 4},
             Case{"inventory_overview", "inventory_overview", R"("filter":{})", 9},
             Case{"inventory_overview", "inventory_overview", R"("filter":{"query":"clavo","status":"sin_stock"})", 2},
             Case{"warehouse_stock", "count_goods", warehouse + R"("")", 9},
             Case{"warehouse_stock", "count_goods", warehouse + R"("acidos clavo")", 4},
             Case{"product_insights", "product_insights", R"("windowDays":30)", 12},
             Case{"product_insights", "product_insights",
                  R"("windowDays":30,"filter":{"situation":"sin_ventas","query":"clavo"})", 6},
             Case{"customer_insights", "customer_insights", R"("filter":{"order":"compras","query":"tornillo"})", 4},
         }) {
        json::object question = json::parse('{' + text + '}').as_object();
        auto rows_of = [](const json::value& answer) {
            return (answer.is_array() ? answer : answer.at("rows")).as_array();
        };
        auto whole = rows_of(business.ask(list, question));
        string asked = list + text;
        EXPECT_EQ(whole.size(), rows) << asked;
        EXPECT_EQ(counted(business.ask(count, question)), rows) << asked;
        json::array parts;
        for (size_t from = 0; from <= rows; from += 5) {
            json::object part = question;
            part["stretch"] = {{"from", from}, {"count", 5}};
            for (auto& row : rows_of(business.ask(list, part))) parts.push_back(row);
        }
        EXPECT_EQ(parts, whole) << asked;
    }
}

TEST(Lists, ThatAreWorkedOutWholeKeepTheStretch) {
    auto kept = [](int64_t from, int64_t count) {
        vector<int> rows = {1, 2, 3, 4, 5};
        keep_stretch(rows, Stretch{from, count});
        return rows;
    };
    EXPECT_EQ(kept(1, 3), (vector<int>{2, 3, 4}));
    EXPECT_EQ(kept(4, 100), vector<int>{5});
    EXPECT_EQ(kept(9, 2), vector<int>{});
    EXPECT_EQ(kept(-1, -1), vector<int>{});
}

}  // namespace
}  // namespace orvane
