#include "bench/bench.hpp"

namespace orvane {
namespace {

void measure_many_customers(Bench& bench) {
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
    for (auto typed : {"maria", "ma", ""})
        bench.measure(fmt::format("search_customers «{}» of 20,000", typed), *typed ? 20 : 300,
                      [&] { ask(business, "search_customers", fmt::format(R"({{"query":"{}"}})", typed)); });
}

const Section customers("customers", [](Bench& bench) {
    for (auto query : {"munoz", "ma"}) bench.read("search_customers", {{"query", query}});
    bench.read("search_customers", {{"query", ""}}, whole_list_ms);
    for (auto query : {"", "ma"}) bench.read("count_customers", {{"query", query}});
    string busiest = bench.years().value("SELECT uid FROM customers WHERE id = 1");
    for (auto command : {"customer", "customer_credit"}) bench.read(command, {{"uid", busiest}});
    for (auto query : {"ma", "ven-012345", "123"}) bench.read("global_search", {{"query", query}});
    measure_many_customers(bench);
});

}  // namespace
}  // namespace orvane
