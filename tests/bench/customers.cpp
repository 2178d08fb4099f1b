#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section customers("customers", [](Bench& bench) {
    BigBusiness business;
    auto word = [](string_view words, string_view of) {
        return fmt::format("json_extract('{}', '$[' || ({}) || ']')", words, of);
    };
    string first = word(R"(["Ana","María","José","Juan","Carla","Luis","Marta","Diego","Elena","Hugo"])", "?1 % 10");
    string last = word(R"(["Pérez","González","Muñoz","Rojas","Díaz","Soto","Silva","Tapia","Reyes","Castro","Núñez"])",
                       "?1 % 11");
    business.fill(20'000,
                  "INSERT INTO customers (uid, rut, name, email, business_activity, commune, created_at)"
                  " VALUES ('c' || ?1, (5000000 + ?1 * 7) || '-0', " +
                      first + " || ' ' || " + last +
                      " || ' ' || ?1, 'c' || ?1 || '@correo.cl', 'Almacén de barrio', 'Ñuñoa', '')");
    business.fill(20'000,
                  "INSERT INTO products (uid, sku, name, created_at) VALUES ('p' || ?1, 'P-' || ?1, 'Martillo ' || " +
                      last + " || ?1, '')");
    business.fill(100'000,
                  "INSERT INTO sales (uid, doc_type, number, customer_id, issue_date, created_at)"
                  " VALUES ('v' || ?1, 'VEN', printf('VEN-%06d', ?1), 1 + ?1 % 20000, '2025-03-01', '')");

    auto plain = [&](string_view table, string_view terms, int limit) {
        business.db().rows<int64_t>(
            fmt::format("SELECT rowid FROM {0} WHERE {0} MATCH ?1 ORDER BY rank LIMIT {1}", table, limit), terms);
    };
    for (auto typed : {"maria", "ma"}) {
        string terms = fmt::format("\"{}\"*", typed), args = fmt::format(R"({{"query":"{}"}})", typed);
        bench.measure(
            fmt::format("search_customers: {}", typed), 20, [&] { business.call("search_customers", args); },
            [&] { plain("customers_fts", terms, 200); });
        bench.measure(
            fmt::format("global_search: {}", typed), 20, [&] { business.call("global_search", args); },
            [&] { plain("customers_fts", terms, 8), plain("products_fts", terms, 8); });
    }
    bench.measure(
        "global_search: a sale's number", 20, [&] { business.call("global_search", R"({"query":"ven-012345"})"); },
        [&] { business.db().rows<int64_t>("SELECT id FROM sales WHERE number LIKE '%VEN-012345%' LIMIT 8"); });
    bench.measure(
        "search_customers: all 20,000", 300, [&] { business.call("search_customers", R"({"query":""})"); },
        [&] {
            business.db().rows<string>(
                "SELECT json_array(id, uid, rut, name, email, business_activity, commune) FROM customers");
        });
});

}  // namespace
}  // namespace orvane
