// What the program does under load, beside a plain statement of the same work. An area adds a file with its section:
//
//     const Section catalog("catalog", [](Bench& bench) {
//         BigBusiness business;
//         business.fill(20'000, "INSERT INTO products (uid, sku, …) VALUES ('p' || ?1, 'P-' || ?1, …)");
//         bench.measure("search_products", 20, [&] { business.call("search_products", R"({"query":"silla"})"); },
//                       [&] { business.db().rows<string>("SELECT uid FROM products_fts WHERE products_fts MATCH
//                       'silla*' LIMIT 300"); });
//     });
#pragma once

#include "support.hpp"

namespace orvane {

class Bench {
public:
    // Prints the median time of the work, its goal in milliseconds, and the time of the plain statement where there is
    // one.
    void measure(const string& name, double goal_ms, const function<void()>& work, const function<void()>& plain = {});
    // The goal is so many times the plain statement.
    void compare(const string& name, double goal_times, const function<void()>& work, const function<void()>& plain);
};

struct Section {
    const char* name;
    void (*run)(Bench&);
    bool only_named;

    Section(const char* name, void (*run)(Bench&),
            bool only_named = false);  // takes its place in the program by itself
};

struct BigBusiness : TestBusiness {
    void ask(string_view name,
             string_view args = "{}");          // as the window does, which does not read the answer in the program
    void fill(int64_t count, string_view sql);  // the statement for each ?1 from 1 to count, all in one transaction
};

}  // namespace orvane
