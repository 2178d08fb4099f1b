#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section inventory("inventory", [](Bench& bench) {
    BigBusiness business;
    business.fill(20'000,
                  "INSERT INTO products (uid, sku, name, price_minor, min_stock_milli, created_at)"
                  " VALUES ('p' || ?1, 'P-' || ?1, 'Producto ' || (?1 * 7919 % 20011), 1000 + ?1,"
                  " iif(?1 % 5 = 0, 5000, NULL), '2025')");
    // Three years of them; one product has a twentieth.
    business.fill(
        1'000'000,
        "INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4,"
        " avg_cost_after_e4,"
        " source_type, source_id, source_line_id, created_at) SELECT iif(?1 % 20 = 0, 1, 1 + ?1 * 7919 % 20000), 1,"
        " date('2025-03-14', (?1 / 914 - 1094) || ' days'), iif(?1 % 6 = 0, 'entrada', 'salida'), iif(?1 % 6 = 0,"
        " 6000, -1000), 10000000, 10000000, iif(?1 % 6 = 0, 'ING', 'VEN'), ?1 / 3, 1, '2025'");
    bench.measure(
        "inventory_overview", 200, [&] { business.ask("inventory_overview"); },
        [&] { business.db().rows<int64_t>("SELECT on_hand_milli FROM v_stock_position"); });
    bench.measure(
        "product_inventory of the busiest product", 20,
        [&] { business.ask("product_inventory", R"({"uid":"p1","warehouseUid":null})"); },
        [&] {
            business.db().rows<int64_t>(
                "SELECT qty_milli FROM stock_movements WHERE product_id = 1"
                " ORDER BY movement_date DESC, id DESC LIMIT 300");
        });
});

}  // namespace
}  // namespace orvane
