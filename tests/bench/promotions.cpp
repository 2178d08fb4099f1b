#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section promotions("promotions", [](Bench& bench) {
    BigBusiness business;
    business.fill(20'000,
                  "INSERT INTO products (uid, sku, name, category_id, created_at)"
                  " VALUES (lower(hex(randomblob(16))), 'P-' || ?1, 'Producto ' || ?1, 1 + ?1 % 6, '')");
    business.fill(40,
                  R"(INSERT INTO promotions (uid, name, kind, rule_json, created_at)
           VALUES ('p' || ?1, 'Promo ' || ?1, 'cantidad',
                         json_object('items', json('[{"product_uid":"x"}]'),
                         'category_uid', iif(?1 % 8, NULL, (SELECT uid FROM categories WHERE id = 1 + ?1 % 6))), ''))");
    bench.measure(
        "promotions: 40, five of them for 3,333 products each", 20, [&] { business.call("promotions"); },
        [&] {
            for (int i = 0; i < 5; ++i)
                business.db().rows<string>("SELECT uid FROM products WHERE category_id = ?1 AND archived_at IS NULL",
                                           1 + i);
        });
});

}  // namespace
}  // namespace orvane
