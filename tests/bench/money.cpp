#include "bench/bench.hpp"

namespace orvane {
namespace {

// Ten years of a busy shop.
const Section money("money", [](Bench& bench) {
    BigBusiness business;
    business.fill(4,
                  "INSERT INTO money_accounts (uid, kind, name, created_at)"
                  " VALUES ('a' || ?1, iif(?1 = 1, 'caja', 'banco'), 'Cuenta ' || ?1, '')");
    business.fill(100'000,
                  "INSERT INTO sales (uid, doc_type, number, issue_date, created_at)"
                  " VALUES ('v' || ?1, 'VEN', printf('VEN-%06d', ?1), date('2015-01-01', (?1 / 30) || ' days'), '')");
    business.fill(100'000,
                  "INSERT INTO receivables (sale_id, due_date, amount_minor)"
                  " VALUES (?1, date('2015-01-01', (?1 / 30) || ' days'), 10000 + ?1)");
    business.fill(100'000,
                  "INSERT INTO payments (uid, doc_type, number, direction, money_account_id, payment_date, method,"
                  " amount_minor, created_at)"
                  " VALUES ('p' || ?1, 'PAG', printf('PAG-%06d', ?1), 'entrada', 1 + (?1 % 10 > 5),"
                  " date('2015-01-01', (?1 / 30) || ' days'), 'efectivo', 10000 + ?1, '')");
    business.fill(100'000,
                  "INSERT INTO payment_allocations (payment_id, receivable_id, amount_minor, created_at)"
                  " VALUES (?1, ?1, 10000 + ?1, '')");
    business.fill(
        3'000,
        "INSERT INTO money_transfers (uid, from_account_id, to_account_id, transfer_date, amount_minor, created_at)"
        " VALUES ('t' || ?1, 1, 2 + ?1 % 3, date('2015-01-01', ?1 || ' days'), 300000, '')");

    bench.measure(
        "money_accounts: 100,000 payments", 20, [&] { business.call("money_accounts"); },
        [&] {
            business.db().rows<int64_t>(
                "SELECT sum(amount_minor) FROM payments WHERE status = 'vigente' GROUP BY money_account_id, direction");
        });
    bench.measure(
        "account_ledger", 20, [&] { business.call("account_ledger", R"({"uid":"a1"})"); },
        [&] {
            business.db().rows<int64_t>(
                "SELECT id FROM payments WHERE money_account_id = 1 ORDER BY payment_date DESC, id DESC LIMIT 500");
        });
});

}  // namespace
}  // namespace orvane
