#include "store/integrity.hpp"
#include "support.hpp"

namespace orvane {
namespace {

TEST(Integrity, NamesEveryProblemAndCountsEveryTable) {
    TestBusiness business;
    Database& db = business.db();
    EXPECT_EQ(refusal([&] { check_integrity(db); }), "");
    business.make_up(
        R"(CREATE TABLE "a""b" (user_id INTEGER REFERENCES users (id)); PRAGMA foreign_keys = OFF;
           INSERT INTO "a""b" VALUES (99))");
    EXPECT_EQ(refusal([&] { check_integrity(db); }),
              R"(la verificación de integridad encontró problemas: ["clave foránea rota en a\"b"])");
    auto counts = count_rows(db);
    EXPECT_EQ(counts["a\"b"], 1);
    EXPECT_EQ(counts["roles"], 8);
    EXPECT_FALSE(counts.contains("sqlite_schema") || counts.contains("products_fts"));
}

}  // namespace
}  // namespace orvane
