#include "bench/bench.hpp"

namespace orvane {
namespace {

constexpr int bought = 50'000, products = 3'000, suppliers = 500;

// A shop that has bought for ten years, three lines a time. Product 1 comes with every delivery, and one document in
// fifty is unpaid.
struct BusyBuyer : BigBusiness {
    BusyBuyer() {
        fill(suppliers, "INSERT INTO suppliers (uid, name, created_at) VALUES ('s' || ?1, 'Proveedor ' || ?1, '')");
        fill(products,
             "INSERT INTO products (uid, sku, name, avg_cost_e4, created_at)"
             " VALUES ('p' || ?1, 'P-' || ?1, 'Producto ' || ?1, 5000000, '')");
        db().script("INSERT INTO money_accounts (uid, kind, name, created_at) VALUES ('caja', 'caja', 'Caja', '')");
        fill(bought,
             "INSERT INTO purchases (uid, number, supplier_id, supplier_doc_kind, supplier_doc_number, issue_date,"
             " due_date, status, net_minor, total_minor, paid_minor, payment_state, created_at)"
             " VALUES ('c' || ?1, printf('COM-%06d', ?1), 1 + ?1 % 500, 'Factura', ?1,"
             " date('2015-03-10', '+' || (?1 / 14) || ' days'), '2015-04-10', 'registrada', 3000, 3000,"
             " iif(?1 % 50, 3000, 0), iif(?1 % 50, 'pagada', 'sin_pago'), '')");
        for (const char* line : {"1", "2", "3"})
            fill(bought,
                 fmt::format("INSERT INTO purchase_items (purchase_id, line_no, product_id, description, qty_milli,"
                             " unit_price_minor, net_minor)"
                             " VALUES (?1, {0}, iif({0} = 1, 1, 1 + (?1 * {0}) % 3000), 'Producto', 1000, 1000, 1000)",
                             line));
        db().script(
            "INSERT INTO payables (source_type, source_id, supplier_id, due_date, amount_minor)"
            " SELECT 'COM', id, supplier_id, due_date, 3000 FROM purchases;"
            "INSERT INTO payments (uid, doc_type, number, direction, money_account_id, payment_date, method,"
            " amount_minor, created_at)"
            " SELECT 'g' || id, 'EGR', 'EGR-' || id, 'salida', 1, issue_date, 'efectivo', 3000, '' FROM purchases"
            " WHERE payment_state = 'pagada';"
            "INSERT INTO payment_allocations (payment_id, payable_id, amount_minor, created_at)"
            " SELECT p.id, b.id, 3000, ''"
            " FROM payments p JOIN payables b ON b.source_id = CAST(substr(p.uid, 2) AS INTEGER);"
            "UPDATE numbering_sequences SET next_number = 100000 WHERE doc_type IN ('COM', 'EGR')");
    }

    void buy(int number) {
        string lines;
        for (int i = 1; i <= 5; ++i)
            lines += fmt::format(
                R"({}{{"product_uid":"p{}","description":"Producto","qty_milli":2000,"unit_cost_minor":990,)"
                R"("taxable":true}})",
                i > 1 ? "," : "", i * 100);
        call("register_purchase",
             fmt::format(
                 R"({{"input":{{"supplier_uid":"s7","doc_kind":"Factura","doc_number":"n{}","issue_date":"2025-03-14",
             "receive_stock":true,"paid_method":"Efectivo","lines":[{}]}}}})",
                 number, lines));
    }
    void list(string_view filter) { call("list_purchases", fmt::format(R"({{"filter":{}}})", filter)); }
};

const Section purchases("purchases", [](Bench& bench) {
    BusyBuyer shop;
    int number = 0;
    bench.measure(
        "register_purchase, 5 lines, received and paid", 5, [&] { shop.buy(++number); },
        [&] {
            Transaction transaction(shop.db(), Transaction::writing);
            for (int i = 0; i < 5; ++i)
                shop.db().run(
                    "INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli,"
                    " unit_cost_e4, avg_cost_after_e4, source_type, source_id, created_at)"
                    " VALUES (?1, 1, '2025-03-14', 'entrada', 1000, 5000000, 5000000, 'REC', 1, '')",
                    1000 + i);
            transaction.commit();
        });
    bench.measure(
        "purchase", 5, [&] { shop.call("purchase", R"({"uid":"c25000"})"); },
        [&] { shop.db().rows<string>("SELECT description FROM purchase_items WHERE purchase_id = 25000"); });
    bench.measure(
        "list_purchases", 50, [&] { shop.list("{}"); },
        [&] { shop.db().rows<string>("SELECT uid FROM purchases ORDER BY id DESC LIMIT 2000"); });
    bench.measure("list_purchases, searching a supplier", 50, [&] { shop.list(R"({"query":"proveedor 499"})"); });
    bench.measure("list_purchases, searching a document", 50, [&] { shop.list(R"({"query":"COM-000123"})"); });
    bench.measure("list_purchases, what is owed", 50, [&] { shop.list(R"({"view":"por_pagar"})"); });
    bench.measure(
        "price_history of the busiest product", 50, [&] { shop.call("price_history", R"({"productUid":"p1"})"); },
        [&] {
            shop.db().rows<int64_t>("SELECT id FROM purchase_items WHERE product_id = 1 ORDER BY id DESC LIMIT 20");
        });
    bench.measure("supplier", 5, [&] { shop.call("supplier", R"({"uid":"s7"})"); });
});

}  // namespace
}  // namespace orvane
