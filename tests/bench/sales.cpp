#include "bench/bench.hpp"

namespace orvane {
namespace {

constexpr int sold = 100'000, products = 3'000, customers = 5'000;

// Ten years of a busy shop: every sale has three lines, its payment and its history, and one in fifty still owes.
struct BusyShop : BigBusiness {
    BusyShop() {
        db().script(
            "INSERT INTO settings (key, value_json, updated_at)"
            " VALUES ('negocio', '{\"tax_rate_user_ppm\":190000}', '')");
        fill(products,
             "INSERT INTO products (uid, sku, name, price_minor, avg_cost_e4, created_at)"
             " VALUES ('p' || ?1, 'P-' || ?1, 'Producto ' || ?1, 1000, 5000000, '')");
        fill(products,
             "INSERT INTO stock_balances (product_id, warehouse_id, on_hand_milli, avg_cost_e4)"
             " VALUES (?1, 1, 90000000, 5000000)");
        fill(customers, "INSERT INTO customers (uid, name, created_at) VALUES ('c' || ?1, 'Cliente ' || ?1, '')");
        db().script("INSERT INTO money_accounts (uid, kind, name, created_at) VALUES ('caja', 'caja', 'Caja', '')");
        fill(sold,
             "INSERT INTO sales (uid, doc_type, number, customer_id, issue_date, net_minor, tax_minor,"
             " total_minor, created_at)"
             " VALUES ('s' || ?1, 'VEN', printf('VEN-%06d', ?1), 1 + ?1 % 5000,"
             " date('2015-03-10', '+' || (?1 / 28) || ' days'), 3000, 570, 3570, '2015-03-10T12:00:00Z')");
        for (const char* line : {"1", "2", "3"})
            fill(sold,
                 fmt::format(
                     "INSERT INTO sale_items (sale_id, line_no, product_id, description, qty_milli, list_price_minor,"
                     " unit_price_minor, net_minor, unit_cost_e4, cost_minor)"
                     " VALUES (?1, {0}, 1 + (?1 * {0}) % 3000, 'Producto', 1000, 1000, 1000, 1000, 5000000, 500)",
                     line));
        db().script(
            "UPDATE sales SET commercial_state = 'efectuada', cost_minor = 1500, warehouse_id = 1,"
            " due_date = issue_date;"
            "UPDATE sales SET commercial_state = 'cerrada', payment_state = 'pagada', paid_minor = 3570"
            " WHERE id % 50 > 0;"
            "INSERT INTO receivables (sale_id, customer_id, due_date, amount_minor)"
            " SELECT id, customer_id, issue_date, 3570 FROM sales;"
            "INSERT INTO payments (uid, doc_type, number, direction, money_account_id, payment_date, method,"
            " amount_minor, created_at)"
            " SELECT 'g' || id, 'PAG', 'PAG-' || id, 'entrada', 1, issue_date, 'efectivo', 3570, '' FROM sales"
            " WHERE payment_state = 'pagada';"
            "INSERT INTO payment_allocations (payment_id, receivable_id, amount_minor, created_at)"
            " SELECT p.id, r.id, 3570, ''"
            " FROM payments p JOIN receivables r ON r.sale_id = CAST(substr(p.uid, 2) AS INTEGER);"
            "INSERT INTO document_links (source_type, source_id, target_type, target_id, relation, created_at)"
            " SELECT 'PAG', id, 'VEN', CAST(substr(uid, 2) AS INTEGER), 'paga', '' FROM payments;"
            "INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4,"
            " avg_cost_after_e4, source_type, source_id, source_line_id, created_at)"
            " SELECT i.product_id, 1, s.issue_date, 'salida', -1000, 5000000, 5000000, 'VEN', s.id, i.id, ''"
            " FROM sale_items i JOIN sales s ON s.id = i.sale_id;"
            "UPDATE numbering_sequences SET next_number = 200000 WHERE doc_type IN ('VEN', 'PAG')");
        for (int note = 0; note < 3; ++note)
            fill(
                sold,
                fmt::format(
                    R"(INSERT INTO audit_log (ts_utc, user_name, action, entity, entity_id, after_json, prev_hash, hash)
                                      VALUES ('2015-03-10T12:00:00Z', 'dueno', 'venta.efectuar', 'venta', 's' || ?1,
                                              '{{"texto":"Venta efectuada"}}', '', '{} ' || ?1))",
                    note));
    }

    string draft() {
        string lines;
        for (int i = 1; i <= 5; ++i)
            lines += fmt::format(
                R"({}{{"product_uid":"p{}","description":"Producto","qty_milli":2000,"unit_price_minor":990,)"
                R"("discount_ppm":50000,"taxable":true}})",
                i > 1 ? "," : "", i * 100);
        return at(
            call("save_sale",
                 fmt::format(
                     R"({{"input":{{"doc_type":"VEN","customer_uid":"c7","issue_date":"2025-03-14","lines":[{}]}},)"
                     R"("uid":null}})",
                     lines)),
            "/uid");
    }
    void list(string_view filter) { call("list_sales", fmt::format(R"({{"filter":{}}})", filter)); }
};

const Section sales("sales", [](Bench& bench) {
    BusyShop shop;
    int64_t line = 0;
    auto write_lines = [&] {
        Transaction transaction(shop.db(), Transaction::writing);
        for (int i = 0; i < 5; ++i)
            shop.db().run(
                "INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4,"
                " avg_cost_after_e4, source_type, source_id, created_at)"
                " VALUES (?1, 1, '2025-03-14', 'salida', -1000, 5000000, 5000000, 'VEN', ?2, '')",
                1 + ++line % products, line);
        transaction.commit();
    };
    bench.measure(
        "save_sale, 5 lines", 5, [&] { shop.draft(); }, write_lines);
    vector<string> drafts(1000);
    for (auto& uid : drafts) uid = shop.draft();
    bench.measure(
        "effect_sale, 5 lines", 5,
        [&] {
            shop.call("effect_sale",
                      fmt::format(R"({{"uid":"{}","input":{{"mode":"contado","method":"Efectivo"}}}})", drafts.back()));
            drafts.pop_back();
        },
        write_lines);
    bench.measure(
        "sale", 5, [&] { shop.call("sale", R"({"uid":"s50000"})"); },
        [&] { shop.db().rows<string>("SELECT description FROM sale_items WHERE sale_id = 50000"); });
    bench.measure(
        "list_sales", 50, [&] { shop.list("{}"); },
        [&] { shop.db().rows<string>("SELECT uid FROM sales ORDER BY id DESC LIMIT 2000"); });
    bench.measure("list_sales, searching a customer", 50, [&] { shop.list(R"({"query":"cliente 4999"})"); });
    bench.measure("list_sales, searching a number", 50, [&] { shop.list(R"({"query":"VEN-000123"})"); });
    bench.measure("list_sales, what is owed", 50, [&] { shop.list(R"({"view":"por_cobrar"})"); });
    bench.measure("list_sales, drafts", 50, [&] { shop.list(R"({"view":"borradores"})"); });
});

}  // namespace
}  // namespace orvane
