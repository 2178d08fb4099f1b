// Two windows on one business sell, collect, dispatch, void, buy and move goods at random, and one of them is killed
// now and then. Whatever they did, the books agree. Longer and otherwise: ROUNDS=2000 SEED=7 build/tests
// --gtest_filter='TwoShops.*'
#include "other_window.hpp"

#include <random>
#include <set>

namespace orvane {
namespace {

// What a command leaves behind, one text for each time that it was done.
const map<string, string> deeds = {
    {"save_quote", "SELECT uid FROM quotes"},
    {"convert_quote",
     "SELECT s.uid FROM document_links l JOIN sales s ON s.id = l.target_id WHERE l.relation = 'convertido'"},
    {"save_sale",
     "SELECT uid FROM sales WHERE id NOT IN (SELECT target_id FROM document_links WHERE relation = 'convertido')"},
    {"effect_sale", "SELECT uid FROM sales WHERE issued_at IS NOT NULL"},
    {"register_payment",
     "SELECT s.uid || ' ' || p.amount_minor FROM payments p JOIN payment_allocations a ON a.payment_id = p.id"
     " JOIN receivables r ON r.id = a.receivable_id JOIN sales s ON s.id = r.sale_id WHERE p.method = 'transferencia'"},
    {"mark_documented", "SELECT entity_id FROM audit_log WHERE action = 'venta.documentar'"},
    {"void_sale", "SELECT uid FROM sales WHERE commercial_state = 'anulada'"},
    {"dispatch_items",
     "SELECT s.uid || ' ' || -m.qty_milli FROM stock_movements m JOIN sales s ON s.id = m.source_id"
     " WHERE m.source_type = s.doc_type AND m.reason = 'Despacho'"},
    {"add_stock", "SELECT number FROM stock_entries"},
    {"transfer_stock", "SELECT number FROM stock_transfers"},
    {"adjust_stock", "SELECT number FROM stock_adjustments"},
    {"receive_purchase_order", "SELECT qty_milli FROM receipt_items WHERE purchase_order_item_id IS NOT NULL"},
    {"register_purchase", "SELECT uid FROM purchases"},
    {"pay_purchase",
     "SELECT c.uid || ' ' || p.amount_minor FROM payments p JOIN payment_allocations a ON a.payment_id = p.id"
     " JOIN payables o ON o.id = a.payable_id JOIN purchases c ON c.id = o.source_id WHERE p.method = 'transferencia'"},
    {"void_purchase", "SELECT uid FROM purchases WHERE status = 'anulada'"},
    {"transfer_money", "SELECT amount_minor FROM money_transfers"},
};

// What must never be found, whatever happened.
const map<string, string> contradictions = {
    {"a receivable that is not its sale less what was paid",
     "SELECT s.number FROM sales s LEFT JOIN receivables r ON r.sale_id = s.id"
     " WHERE s.commercial_state IN ('efectuada', 'cerrada') AND s.total_minor > 0"
     " AND (r.amount_minor IS NOT s.total_minor OR r.paid_minor IS NOT s.paid_minor"
     "  OR r.status <> iif(s.paid_minor = s.total_minor, 'pagada', 'abierta')"
     "  OR s.payment_state <> CASE s.paid_minor WHEN 0 THEN 'sin_pago' WHEN s.total_minor THEN 'pagada'"
     " ELSE 'abonada' END"
     "  OR s.paid_minor <> (SELECT ifnull(sum(p.amount_minor), 0) FROM payment_allocations a"
     " JOIN payments p ON p.id = a.payment_id"
     "                      WHERE a.receivable_id = r.id AND p.status = 'vigente'))"},
    {"a payable that is not its purchase less what was paid",
     "SELECT c.number FROM purchases c LEFT JOIN payables o ON o.source_type = 'COM' AND o.source_id = c.id"
     " WHERE c.status = 'registrada'"
     " AND (o.amount_minor IS NOT c.total_minor OR o.paid_minor IS NOT c.paid_minor"
     "  OR o.status <> iif(c.paid_minor = c.total_minor, 'pagada', 'abierta')"
     "  OR c.paid_minor <> (SELECT ifnull(sum(p.amount_minor), 0) FROM payment_allocations a"
     " JOIN payments p ON p.id = a.payment_id"
     "                      WHERE a.payable_id = o.id AND p.status = 'vigente'))"},
    {"money that a voided document still moves",
     "SELECT p.number FROM payments p JOIN payment_allocations a ON a.payment_id = p.id"
     " LEFT JOIN receivables r ON r.id = a.receivable_id"
     " LEFT JOIN payables o ON o.id = a.payable_id LEFT JOIN sales s ON s.id = r.sale_id"
     " LEFT JOIN purchases c ON c.id = o.source_id"
     " WHERE p.status = 'vigente' AND (s.commercial_state = 'anulada' OR c.status = 'anulada')"},
    {"a sale that is closed too early or too late",
     "SELECT number FROM sales WHERE commercial_state IN ('efectuada', 'cerrada')"
     " AND (commercial_state = 'cerrada') <> (payment_state = 'pagada' AND documentation_state <> 'pendiente')"},
    {"a quote that became two sales",
     "SELECT source_id FROM document_links WHERE relation = 'convertido' GROUP BY source_type, source_id"
     " HAVING count(*) > 1"},
    {"a stock balance that its movements do not give",
     "SELECT product_id FROM stock_balances b WHERE on_hand_milli <> (SELECT sum(qty_milli) FROM stock_movements m"
     " WHERE m.product_id = b.product_id AND m.warehouse_id = b.warehouse_id)"},
    {"goods of a sale that did not leave exactly once",
     "SELECT s.number FROM sale_items i JOIN sales s ON s.id = i.sale_id JOIN products p ON p.id = i.product_id"
     " LEFT JOIN stock_reservations r ON r.source_type = s.doc_type AND r.source_id = s.id AND r.source_line_id = i.id"
     " WHERE s.issued_at IS NOT NULL AND p.track_stock = 1"
     " AND ifnull((SELECT -sum(qty_milli) FROM stock_movements m"
     " WHERE m.source_type = s.doc_type AND m.source_id = s.id AND m.source_line_id = i.id), 0)"
     "  <> CASE WHEN s.commercial_state = 'anulada' THEN 0 WHEN p.stock_policy = 'reservar' THEN r.dispatched_milli"
     " ELSE i.qty_milli END"},
    {"a reservation in the wrong state",
     "SELECT r.id FROM stock_reservations r JOIN sales s ON s.id = r.source_id AND s.doc_type = r.source_type"
     " WHERE r.dispatched_milli > r.qty_milli"
     " OR r.status <> CASE WHEN r.dispatched_milli = r.qty_milli THEN 'consumida'"
     " WHEN s.commercial_state = 'anulada' THEN 'liberada' ELSE 'activa' END"},
    {"more bread sold than there was",
     "SELECT id FROM (SELECT m.id, sum(m.qty_milli) OVER (PARTITION BY m.warehouse_id ORDER BY m.id) AS left_milli"
     " FROM stock_movements m JOIN products p ON p.id = m.product_id WHERE p.name = 'Pan') WHERE left_milli < 0"},
    {"an ordered line that its receipts do not give",
     "SELECT id FROM purchase_order_items i WHERE received_milli <> (SELECT ifnull(sum(qty_milli), 0)"
     " FROM receipt_items WHERE purchase_order_item_id = i.id)"},
    {"a number that was used twice, or lost",
     "WITH used (type, number) AS (SELECT doc_type, number FROM quotes UNION ALL SELECT doc_type, number FROM sales"
     " UNION ALL SELECT doc_type, number FROM payments UNION ALL SELECT 'COM', number FROM purchases UNION ALL"
     " SELECT 'REC', number FROM receipts"
     " UNION ALL SELECT 'ING', number FROM stock_entries UNION ALL SELECT 'TRA', number FROM stock_transfers"
     " UNION ALL SELECT 'AJU', number FROM stock_adjustments)"
     " SELECT type FROM used GROUP BY type HAVING count(DISTINCT number) <> count(*)"
     " OR count(*) <> (SELECT next_number - 1 FROM numbering_sequences WHERE doc_type = type)"},
    {"a row that belongs to nothing", "PRAGMA foreign_key_check"},
};

int from_environment(const char* name, int otherwise) { return getenv(name) ? atoi(getenv(name)) : otherwise; }

string message(const string& command, const string& args) {
    return fmt::format(R"({{"call":"{}","args":{}}})", command, args);
}

struct Task {
    string command, args;
    string mark;  // by which it is found among the command's deeds: the text itself, or where the answer has it: /uid
};

struct Shop {
    TemporaryFolder temporary;
    std::mt19937 random{unsigned(from_environment("SEED", 1))};
    string open;
    unique_ptr<OtherWindow> windows[2];
    string customer, supplier, order, cash, bank, shop, store;
    vector<string> products;  // Pan is never sold beyond its stock; Queso always; Torta is reserved; Despacho a
                              // domicilio has no stock
    vector<string> quotes, sales, credits, purchases;  // credits: the sales that somebody owes
    map<string, int> owed;                             // of sales and purchases, as the last answer had it
    json::array dispatches;
    int next_amount = 1000;  // used once, it tells its command from all others

    map<string, std::multiset<string>> done;
    map<string, int> in_doubt;

    Shop() {
        windows[0] = std::make_unique<OtherWindow>(temporary.folder);
        auto created = ask("create_company", R"({"name":"Dos cajas","profile":"negocio"})");
        open = message("open_company", fmt::format(R"({{"uid":"{}"}})", at(created, "/company/uid")));
        for (int i : {0, 1}) restart(i);
        ask("update_business", R"({"patch":{"tax_enabled":true,"tax_rate_user_ppm":190000}})");
        customer = at(ask("add_customer", R"({"input":{"name":"Ana Rojas"}})"), "/uid");
        supplier = at(ask("add_supplier", R"({"input":{"name":"Molino Sur"}})"), "/uid");
        cash = at(ask("create_money_account", R"({"input":{"kind":"caja","name":"Caja","opening_minor":50000}})"),
                  "/0/uid");
        bank = at(ask("create_money_account", R"({"input":{"kind":"banco","name":"Banco","opening_minor":-7}})"),
                  "/1/uid");
        for (string product :
             {R"("name":"Pan","kind":"producto","price_minor":1990,"cost_minor":700,"initial_stock_milli":9000,)"
              R"("stock_policy":"bloquear")",
              R"("name":"Queso","kind":"producto","price_minor":8450,"cost_minor":5001,"initial_stock_milli":2000,)"
              R"("stock_policy":"vender")",
              R"("name":"Torta","kind":"producto","price_minor":15990,"stock_policy":"reservar")",
              R"("name":"Despacho a domicilio","kind":"servicio","price_minor":2500,"taxable":false)"})
            products.push_back(at(ask("add_product", fmt::format(R"({{"input":{{{}}}}})", product)), "/uid"));
        shop = at(ask("warehouses"), "/0/uid");
        store = at(ask("create_warehouse", R"({"name":"Bodega del fondo"})"), "/1/uid");
        order = at(
            ask("save_purchase_order",
                fmt::format(R"({{"uid":null,"input":{{"supplier_uid":"{}","issue_date":"2025-03-14","lines":[{}]}}}})",
                            supplier, bought(products[1], 900'000'000, 4990))),
            "/uid");
        ask("issue_purchase_order", of(order));
    }

    json::value ask(const string& command, const string& args = "{}") {
        string answer = windows[0]->call(message(command, args));
        EXPECT_THAT(answer, testing::StartsWith("{\"ok\"")) << command;
        return json::parse(answer).at("ok");
    }
    json::value rows(const string& sql) {
        return json::parse(windows[0]->call(json::serialize(json::object{{"sql", sql}}))).at("ok");
    }
    void restart(int window) {
        windows[window] = std::make_unique<OtherWindow>(temporary.folder);
        EXPECT_THAT(windows[window]->call(open), testing::StartsWith("{\"ok\""));
    }

    int up_to(int most) { return std::uniform_int_distribution(1, most)(random); }
    template <class List>
    auto& any(const List& list) {
        return list[up_to(int(list.size())) - 1];
    }
    const string& recent(const vector<string>& uids) {
        return uids[uids.size() - up_to(int(std::min<size_t>(uids.size(), 8)))];
    }  // both windows want these

    static string of(const string& uid) { return fmt::format(R"({{"uid":"{}"}})", uid); }
    static string because(const string& uid) { return fmt::format(R"({{"uid":"{}","reason":"por error"}})", uid); }
    static string bought(const string& product, int64_t qty_milli, int64_t cost) {
        return fmt::format(
            R"({{"product_uid":"{}","description":"Compra","qty_milli":{},"unit_cost_minor":{},"taxable":true}})",
            product, qty_milli, cost);
    }
    string document(const char* more) {
        string lines;
        for (int i = up_to(3); i > 0; --i)
            lines += fmt::format(R"({}{{"product_uid":"{}","description":"Venta","qty_milli":{},"unit_price_minor":{},)"
                                 R"("discount_ppm":{},"taxable":true}})",
                                 lines.empty() ? "" : ",", any(products), up_to(3) * 500, up_to(20'000),
                                 up_to(4) == 1 ? 125'000 : 0);
        return fmt::format(R"({{"uid":null,"input":{{"customer_uid":"{}","issue_date":"2025-03-14","lines":[{}]{}}}}})",
                           customer, lines, more);
    }
    string moved(const string& product, int64_t qty_milli, const string& more) {
        return fmt::format(R"({{"input":{{"date":"2025-03-14","lines":[{{"product_uid":"{}","qty_milli":{}}}],{}}}}})",
                           product, qty_milli, more);
    }
    Task pay(const string& command, const string& uid) {
        int amount = owed[uid] > 0 && up_to(2) == 1 ? owed[uid] : ++next_amount;
        return {command,
                fmt::format(
                    R"({{"uid":"{}","amountMinor":{},"method":"Transferencia","date":"2025-03-14","accountUid":"{}"}})",
                    uid, amount, any(vector{cash, bank})),
                fmt::format("{} {}", uid, amount)};
    }

    Task next_task() {
        switch (up_to(20)) {
            case 1:
                return {"save_quote", document(""), "/uid"};
            case 2:
            case 3:
                if (!quotes.empty()) return {"convert_quote", of(recent(quotes)), "/uid"};
                break;
            case 4:
            case 5:
            case 6:
            case 7:
                if (sales.empty()) break;
                if (auto& sale = recent(sales); up_to(3) == 1)
                    return {"effect_sale",
                            fmt::format(R"({{"uid":"{}","input":{{"mode":"contado","method":"Efectivo"}}}})", sale),
                            sale};
                else
                    return {
                        "effect_sale",
                        fmt::format(
                            R"({{"uid":"{}","input":{{"mode":"credito","method":"","due_date":"2025-04-14"}}}})", sale),
                        sale};
            case 8:
            case 9:
            case 10:
                if (credits.empty()) break;
                return pay("register_payment", recent(credits));
            case 11: {
                if (sales.empty()) break;
                auto& sale = recent(sales);
                return {"mark_documented", fmt::format(R"({{"uid":"{}","reference":{{"doc_kind":"Boleta"}}}})", sale),
                        sale};
            }
            case 12:
                if (!sales.empty() && up_to(2) == 1) {
                    auto& sale = recent(sales);
                    return {"void_sale", because(sale), sale};
                }
                break;
            case 13:
            case 14:
                if (dispatches.empty()) break;
                if (auto& row = any(dispatches); int qty = up_to(3) * 500)
                    return {"dispatch_items", fmt::format(R"({{"id":{},"qtyMilli":{}}})", at(row, "/id"), qty),
                            fmt::format("{} {}", at(row, "/sale_uid"), qty)};
                break;
            case 15:
                return {"add_stock",
                        moved(any(vector{products[0], products[2]}), up_to(4) * 1000,
                              fmt::format(R"("warehouse_uid":"{}")", shop)),
                        "/number"};
            case 16:
                if (up_to(2) == 1)
                    return {"adjust_stock",
                            moved(products[1], up_to(9) * 1000,
                                  fmt::format(R"("warehouse_uid":"{}","kind":"conteo","reason":"conteo")", shop)),
                            "/number"};
                return {
                    "transfer_stock",
                    moved(products[0], up_to(3) * 1000, fmt::format(R"("from_uid":"{}","to_uid":"{}")", shop, store)),
                    "/number"};
            case 17: {
                int qty = ++next_amount;
                return {"receive_purchase_order",
                        fmt::format(R"({{"uid":"{}","lines":[{{"line_no":1,"qty_milli":{}}}],"date":"2025-03-14"}})",
                                    order, qty),
                        std::to_string(qty)};
            }
            case 18:
                return {"register_purchase",
                        fmt::format(R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-14","receive_stock":true,)"
                                    R"("lines":[{}]{}}}}})",
                                    supplier, bought(products[1], up_to(5000), up_to(9000)),
                                    up_to(3) == 1 ? R"(,"paid_method":"Efectivo")" : ""),
                        "/uid"};
            case 19:
                if (purchases.empty()) break;
                if (auto& purchase = recent(purchases); up_to(4) == 1)
                    return {"void_purchase", because(purchase), purchase};
                else return pay("pay_purchase", purchase);
            case 20: {
                int amount = ++next_amount;
                return {"transfer_money",
                        fmt::format(
                            R"({{"input":{{"from_uid":"{}","to_uid":"{}","date":"2025-03-14","amount_minor":{}}}}})",
                            cash, bank, amount),
                        std::to_string(amount)};
            }
        }
        return {"save_sale", document(R"(,"doc_type":"VEN")"), "/uid"};
    }

    void learn(const Task& task, const json::value& answer) {
        string mark = task.mark.starts_with('/') ? at(answer, task.mark) : task.mark;
        done[task.command].insert(mark);
        if (task.command == "save_quote") quotes.push_back(mark);
        if (task.command == "save_sale" || task.command == "convert_quote") sales.push_back(mark);
        if (task.command == "effect_sale" && at(answer, "/payment_state") == "sin_pago") credits.push_back(mark);
        if (task.command == "register_purchase") purchases.push_back(mark);
        if (auto* total = answer.is_object() ? answer.as_object().if_contains("total_minor") : nullptr;
            total && answer.as_object().contains("paid_minor"))
            owed[at(answer, "/uid")] = int(total->as_int64() - answer.at("paid_minor").as_int64());
    }

    // Both windows get several tasks at once, so that their changes meet.
    void round() {
        dispatches = ask("pending_dispatches").as_array();
        vector<Task> tasks[2];
        for (int i : {0, 1})
            for (int count = 8; count > 0; --count) tasks[i].push_back(next_task());
        for (int i : {0, 1})
            for (auto& task : tasks[i]) windows[i]->ask(message(task.command, task.args));
        int killed = up_to(5) == 1 ? up_to(2) - 1 : -1;
        if (killed >= 0) {
            usleep(unsigned(up_to(20'000)));
            windows[killed]->kill();
        }
        for (int i : {0, 1})
            for (auto& task : tasks[i]) {
                string text = windows[i]->answer();
                if (text.empty()) {  // this one may have been done, those after it were never begun
                    ASSERT_EQ(i, killed) << task.command << " " << task.args;
                    ++in_doubt[task.command];
                    break;
                }
                json::value reply = json::parse(text);
                if (reply.as_object().contains("ok")) learn(task, reply.at("ok"));
                else EXPECT_THAT(at(reply, "/refused/code"), testing::AnyOf("validacion", "no_encontrado")) << text;
            }
        if (killed >= 0) restart(killed);
    }

    // What was answered with "ok" is there, and nothing else, but for what a killed window was about.
    void expect_what_was_answered() {
        for (auto& [command, sql] : deeds) {
            auto missing = done[command];
            int others = 0;
            json::value found_rows = rows(sql);
            for (auto& row : found_rows.as_array()) {
                auto found = missing.find(at(row, "/0"));
                if (found == missing.end()) ++others;
                else missing.erase(found);
            }
            EXPECT_THAT(missing, testing::IsEmpty()) << command;
            EXPECT_LE(others, in_doubt[command]) << command;
            EXPECT_FALSE(done[command].empty()) << command << " was never done";
        }
    }

    void expect_balances() {
        int64_t sum = 0;
        json::value accounts = ask("money_accounts");
        for (auto& account : accounts.as_array()) {
            int64_t moved = account.at("opening_minor").as_int64(), balance = account.at("balance_minor").as_int64();
            auto ledger = ask("account_ledger", of(at(account, "/uid")));
            for (auto& entry : ledger.as_array())
                if (at(entry, "/status") == "vigente") moved += entry.at("amount_minor").as_int64();
            bool whole = ledger.as_array().size() < 500;  // it shows no more
            if (whole) { EXPECT_EQ(balance, moved) << account; }
            sum += balance;
        }
        EXPECT_EQ(std::to_string(sum),
                  at(rows("SELECT (SELECT sum(opening_minor) FROM money_accounts)"
                          " + (SELECT sum(paid_minor) FROM sales WHERE commercial_state IN ('efectuada', 'cerrada'))"
                          " - (SELECT sum(paid_minor) FROM purchases WHERE status = 'registrada')"),
                     "/0/0"));
    }
};

TEST(TwoShops, AgreeWhateverTheyDo) {
    Shop shop;
    for (int rounds = from_environment("ROUNDS", 50); rounds > 0 && !testing::Test::HasFailure(); --rounds)
        shop.round();
    shop.expect_what_was_answered();
    shop.expect_balances();
    for (auto& [what, sql] : contradictions) EXPECT_EQ(json::serialize(shop.rows(sql)), "[]") << what;
    EXPECT_EQ(json::serialize(shop.rows("PRAGMA integrity_check")), R"([["ok"]])");
    for (auto& window : shop.windows)
        EXPECT_THAT(window->call(message("verify_audit", "{}")), testing::HasSubstr(R"("ok":true,"broken_at":null)"));
}

}  // namespace
}  // namespace orvane
