#include "bench/bench.hpp"

namespace orvane {
namespace {

void measure_selling(Bench& bench) {
    auto& shop = bench.years();
    json::array lines;
    for (auto& uid : shop.db().rows<string>("SELECT uid FROM products ORDER BY id LIMIT 5"))
        lines.push_back({{"product_uid", uid},
                         {"description", "Producto"},
                         {"qty_milli", 2000},
                         {"unit_price_minor", 990},
                         {"discount_ppm", 0},
                         {"taxable", true}});
    string draft = json::serialize(
        json::object{{"input", json::object{{"doc_type", "VEN"}, {"issue_date", last_day}, {"lines", lines}}}});
    bench.measure("save_sale and effect_sale, 5 lines", 10, [&] {
        ask(shop, "effect_sale",
            fmt::format(R"({{"uid":"{}","input":{{"mode":"contado","method":"Efectivo"}}}})",
                        at(shop.call("save_sale", draft), "/uid")));
    });
}

const Section sales("sales", [](Bench& bench) {
    auto& shop = bench.years();
    for (auto view : {"todas", "por_cobrar", "pendientes_doc", "borradores", "anuladas"})
        for (auto command : {"list_sales", "count_sales"})
            bench.read(command, {{"filter", json::object{{"view", view}}}}, whole_list_ms);
    for (auto query : {"munoz", "VEN-12", "FV-000123", "nada de nada"})
        for (auto command : {"list_sales", "count_sales"})
            bench.read(command, {{"filter", json::object{{"query", query}}}}, whole_list_ms);
    bench.read("sale", {{"uid", shop.value("SELECT uid FROM sales WHERE id = 50000")}});
    for (auto query : {"", "munoz", "nada de nada"}) {
        bench.read("list_quotes", {{"query", query}}, whole_list_ms);
        bench.read("count_quotes", {{"query", query}});
    }
    bench.read("quote", {{"uid", shop.value("SELECT uid FROM quotes WHERE status = 'convertida' AND id > 3000")}});
    bench.read("pending_dispatches");
    bench.read("shipments", {}, whole_list_ms);
    for (auto query : {"", "munoz"}) bench.read("count_shipments", {{"filter", json::object{{"query", query}}}});
    bench.read("shipment", {{"uid", bench.years().value("SELECT uid FROM shipments WHERE id = 1")}});
    bench.read("shipments",
               {{"saleUid", shop.value("SELECT s.uid FROM shipments e JOIN sales s ON s.id = e.sale_id")}});
    bench.read("promotions");
    measure_selling(bench);
});

}  // namespace
}  // namespace orvane
