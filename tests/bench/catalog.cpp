#include "bench/bench.hpp"

namespace orvane {
namespace {

void measure_a_wholesaler(Bench& bench) {
    BigBusiness business;
    auto word = [](string_view words, int of) {
        return fmt::format("json_extract('{}', '$[' || (?1 % {}) || ']')", words, of);
    };
    business.fill(
        20'000,
        "INSERT INTO products (uid, sku, name, price_minor, avg_cost_e4, category_id, created_at)"
        " VALUES (printf('0196%08x-0000-7000-8000-%012x', ?1, ?1), printf('P-%05d', ?1), " +
            word(R"(["Taladro","Silla","Tornillo","Cable","Sensor","Pintura","Martillo","Ampolleta","Broca","Mesa"])",
                 10) +
            " || ' ' || " + word(R"(["rojo","azul","grande","chico","18v","industrial","plegable"])", 7) +
            " || ' ' || ?1, 1000 + ?1, 5000000 + ?1, 1 + ?1 % 6, '')");
    business.fill(20'000,
                  "INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4,"
                  " avg_cost_after_e4, source_type, source_id, created_at)"
                  " VALUES (?1, 1, '2025-03-01', 'inicial', 1000, 5000000, 5000000, 'AJU', ?1, '')");
    business.fill(
        5'000, "INSERT INTO product_extra_categories (product_id, category_id) VALUES (?1 * 3, 1 + (?1 * 3 + 1) % 6)");

    for (auto typed : {"silla", "ta", ""})
        bench.measure(fmt::format("search_products «{}» of 20,000", typed), *typed ? 20 : whole_list_ms,
                      [&] { ask(business, "search_products", fmt::format(R"({{"query":"{}"}})", typed)); });
    bench.measure("search_products, the first 10 of 20,000", 20,
                  [&] { ask(business, "search_products", R"({"query":"","limit":10})"); });
    bench.measure("product_categories of 20,000", 20, [&] { ask(business, "product_categories"); });
}

const Section catalog("catalog", [](Bench& bench) {
    for (auto query : {"silla", "ta", "15"}) bench.read("search_products", {{"query", query}});
    bench.read("search_products", {{"query", ""}}, whole_list_ms);
    for (auto view : {"", "bajo"}) {
        json::object low{{"query", ""}, {"filter", json::object{{"view", view}}}};
        bench.read("count_products", low);
        low["stretch"] = {{"from", 0}, {"count", 100}};
        bench.read("search_products", low);
    }
    bench.read("product", {{"uid", bench.years().value("SELECT uid FROM products WHERE id = 1")}});
    for (auto command : {"product_categories", "reference_kinds"}) bench.read(command);
    measure_a_wholesaler(bench);
});

}  // namespace
}  // namespace orvane
