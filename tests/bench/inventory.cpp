#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section inventory("inventory", [](Bench& bench) {
    string busiest = bench.years().value("SELECT uid FROM products WHERE id = 1");
    json::object begin{{"from", 0}, {"count", 100}};
    bench.read("inventory_overview", {}, 100);
    bench.read("inventory_overview", {{"filter", {{"query", "silla"}}}, {"stretch", begin}});
    bench.read("count_goods");
    bench.read("product_inventory", {{"uid", busiest}});
    for (auto& warehouse : bench.years().db().rows<string>("SELECT uid FROM warehouses ORDER BY id")) {
        bench.read("product_inventory", {{"uid", busiest}, {"warehouseUid", warehouse}});
        bench.read("warehouse_stock", {{"warehouseUid", warehouse}}, whole_list_ms);
        bench.read("warehouse_stock", {{"warehouseUid", warehouse}, {"stretch", begin}});
    }
    for (auto command : {"stock_documents", "warehouses", "inventory_settings"}) bench.read(command);
});

}  // namespace
}  // namespace orvane
