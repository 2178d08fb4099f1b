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
    bench.change(
        "void_sale_payment",
        shop.db().rows<string>(
            "SELECT json_object('uid', s.uid, 'number', p.number, 'reason', 'Rebotó') FROM payments p"
            " JOIN payment_allocations a ON a.payment_id = p.id JOIN receivables r ON r.id = a.receivable_id"
            " JOIN counted_sales s ON s.id = r.sale_id WHERE p.status = 'vigente' ORDER BY p.id DESC LIMIT 500"));
    bench.change("void_sale",
                 shop.db().rows<string>(
                     "SELECT json_object('uid', uid, 'reason', 'Error', 'countHolds', json('true')) FROM counted_sales"
                     " ORDER BY id DESC LIMIT 500 OFFSET 500"));
}

const Section sales("sales", [](Bench& bench) {
    auto& shop = bench.years();
    for (auto view : {"todas", "por_cobrar", "pendientes_doc", "borradores", "anuladas"})
        for (auto command : {"list_sales", "count_sales"})
            bench.read(command, {{"filter", json::object{{"view", view}}}}, whole_list_ms);
    for (auto query : {"munoz", "VEN-12", "FV-000123", "nada de nada"})
        for (auto command : {"list_sales", "count_sales"})
            bench.read(command, {{"filter", json::object{{"query", query}}}}, whole_list_ms);
    bench.read("prices_without_vat");
    bench.read("boletas_to_document");
    bench.read("sale", {{"uid", shop.value("SELECT uid FROM sales WHERE id = 50000")}});
    bench.read("voided_sales_alike",
               {{"customerUid", shop.value("SELECT uid FROM customers WHERE id = 1")},
                {"date", shop.value("SELECT issue_date FROM sales WHERE customer_id = 1")},
                {"totalMinor", 1000},
                {"productUids", json::array{shop.value("SELECT uid FROM products WHERE id = 1")}}});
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
