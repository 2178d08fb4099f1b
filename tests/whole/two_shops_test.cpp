// Two windows on one business sell, buy, spend, import, pay wages, reconcile, declare and close at random while the
// days pass, and one of them is killed now and then. Whatever they did, the books tie. Longer and otherwise:
//     ROUNDS=1000 SEED=7 build/tests --gtest_filter='TwoShops.*'
#include "accounting/history.hpp"
#include "base/date.hpp"
#include "base/month.hpp"
#include "other_window.hpp"
#include "payroll/employer.hpp"
#include "whole/traces.hpp"

#include <fstream>
#include <random>
#include <set>

namespace orvane {
namespace {

using json::array, json::object;

int from_environment(const char* name, int otherwise) { return getenv(name) ? atoi(getenv(name)) : otherwise; }

string message(const string& command, const object& args) {
    return json::serialize(object{{"call", command}, {"args", args}});
}

struct Task {
    string command;
    object args;
    string mark;  // by which it is found among the command's deeds: the text itself, or where the answer has it: /uid
};

// What to do next. Unlike a history, which takes one step after the other, it makes up a round's tasks before any is
// answered, and lets both windows want the same few documents.
struct Clerk {
    std::mt19937 random{unsigned(from_environment("SEED", 1))};
    string day = today(), customer, supplier, order, import, cash, bank, shop, store;
    int64_t import_item = 0;
    vector<int64_t> workers;
    // Pan is never sold beyond its stock; Queso always; Torta is reserved; Despacho a domicilio has no stock.
    vector<string> products;
    vector<string> quotes, sales, credits, purchases, expenses, import_costs, payslips;  // credits: sales that are owed
    map<string, int> owed;                      // of sales, purchases and expenses, as the last answer had it
    array dispatches, unstated, pending_lines;  // as they were when the round began
    int next_amount = 1000;                     // used once, it tells its command from all others

    int up_to(int most) { return std::uniform_int_distribution(1, most)(random); }
    bool one_in(int count) { return up_to(count) == 1; }
    auto any(const auto& list) { return list[up_to(int(list.size())) - 1]; }
    string recent(const vector<string>& all) { return all[all.size() - up_to(int(std::min<size_t>(all.size(), 8)))]; }
    string date() { return one_in(20) ? add_days(day, -up_to(25)) : day; }  // also into a closed month
    string month(int back) { return add_months(period_of(day), -back); }

    static Task annul(const string& command, const string& uid) {
        return {command, {{"uid", uid}, {"reason", "por error"}}, uid};
    }
    static array bought(const string& product, int64_t qty_milli, int64_t cost) {
        return array{object{{"product_uid", product},
                            {"description", "Compra"},
                            {"qty_milli", qty_milli},
                            {"unit_cost_minor", cost},
                            {"taxable", true}}};
    }
    object document() {
        array lines;
        for (int i = up_to(3); i > 0; --i)
            lines.push_back(object{{"product_uid", any(products)},
                                   {"description", "Venta"},
                                   {"qty_milli", up_to(3) * 500},
                                   {"unit_price_minor", up_to(20'000)},
                                   {"discount_ppm", one_in(4) ? 125'000 : 0},
                                   {"taxable", true}});
        return {{"input",
                 object{{"doc_type", "VEN"}, {"customer_uid", customer}, {"issue_date", date()}, {"lines", lines}}}};
    }
    Task move(const string& command, const string& product, int64_t qty_milli, object input) {
        input["date"] = date();
        input["lines"] = array{object{{"product_uid", product}, {"qty_milli", qty_milli}}};
        return {command, {{"input", input}}, "/number"};
    }
    Task pay(const string& command, const string& debt, object args) {
        int amount = owed[debt] > 0 && one_in(2) ? owed[debt] : ++next_amount;
        string account = any(vector{cash, bank});
        args.insert({{"amountMinor", amount}, {"method", "Transferencia"}, {"date", day}, {"accountUid", account}});
        return {command, args, fmt::format("{} {} {}", debt, amount, account)};
    }
    Task pay(const string& command, const string& uid) { return pay(command, uid, {{"uid", uid}}); }
    json::value sometimes_paid() { return one_in(3) ? json::value("Efectivo") : nullptr; }

    Task quote() {
        if (quotes.empty() || one_in(3)) return {"save_quote", document(), "/uid"};
        return {"convert_quote", {{"uid", recent(quotes)}}, "/uid"};
    }
    Task sell() {
        if (sales.empty() || one_in(4)) return {"save_sale", document(), "/uid"};
        string sale = recent(sales);
        if (one_in(10)) return annul("void_sale", sale);
        if (one_in(5)) return {"mark_documented", {{"uid", sale}, {"reference", object{{"doc_kind", "Boleta"}}}}, sale};
        object how{
            {"mode", one_in(3) ? "contado" : "credito"}, {"method", "Efectivo"}, {"due_date", add_days(day, 30)}};
        return {"effect_sale", {{"uid", sale}, {"input", how}}, sale};
    }
    Task collect() { return credits.empty() ? sell() : pay("register_payment", recent(credits)); }
    Task dispatch() {
        if (dispatches.empty()) return sell();
        auto row = any(dispatches);
        int qty = up_to(3) * 500;
        return {"dispatch_items",
                {{"id", row.at("id")}, {"qtyMilli", qty}},
                fmt::format("{} {}", at(row, "/sale_uid"), qty)};
    }
    Task keep_stock() {
        int qty = up_to(4) * 1000;
        if (one_in(2)) return move("add_stock", products[one_in(2) ? 0 : 2], qty, {{"warehouse_uid", shop}});
        if (one_in(2)) return move("transfer_stock", products[0], qty, {{"from_uid", shop}, {"to_uid", store}});
        return move("adjust_stock", products[1], qty,
                    {{"warehouse_uid", shop}, {"kind", "conteo"}, {"reason", "conteo"}});
    }
    Task receive() {
        int qty = ++next_amount;
        bool ordered = one_in(2);
        object line{{"qty_milli", qty}, {ordered ? "line_no" : "item_id", ordered ? 1 : import_item}};
        return {ordered ? "receive_purchase_order" : "receive_import",
                {{"uid", ordered ? order : import}, {"lines", array{line}}, {"date", date()}},
                std::to_string(qty)};
    }
    Task buy() {
        if (!purchases.empty() && one_in(2))
            return one_in(4) ? annul("void_purchase", recent(purchases)) : pay("pay_purchase", recent(purchases));
        object input{{"supplier_uid", supplier},
                     {"issue_date", date()},
                     {"receive_stock", true},
                     {"lines", bought(products[1], up_to(5000), up_to(9000))},
                     {"paid_method", sometimes_paid()}};
        return {"register_purchase", {{"input", input}}, "/uid"};
    }
    Task transfer() {
        int amount = ++next_amount;
        object input{{"from_uid", cash}, {"to_uid", bank}, {"date", date()}, {"amount_minor", amount}};
        return {"transfer_money", {{"input", input}}, std::to_string(amount)};
    }
    Task spend() {
        if (!expenses.empty() && one_in(2))
            return one_in(3) ? annul("void_expense", recent(expenses)) : pay("pay_expense", recent(expenses));
        object input{{"category_id", up_to(15)},         {"date", date()},
                     {"description", "Gasto del local"}, {"total_minor", up_to(90'000)},
                     {"tax_included", one_in(2)},        {"paid_method", sometimes_paid()}};
        return {"register_expense", {{"input", input}}, "/uid"};
    }
    Task clear_customs() {
        if (!import_costs.empty() && one_in(2)) {
            string cost = recent(import_costs);
            object names{{"uid", import}, {"costId", std::stoi(cost)}, {"reason", "por error"}};
            return one_in(3) ? Task{"remove_import_cost", names, cost} : pay("pay_import_cost", cost, names);
        }
        int amount = ++next_amount * 3;
        object input{{"kind", one_in(2) ? "iva_importacion" : "agente_aduana"},
                     {"recoverable_tax", one_in(2)},
                     {"currency_code", "CLP"},
                     {"amount_minor", amount},
                     {"is_estimate", false},
                     {"cost_date", date()},
                     {"payment", one_in(4) ? "pagado" : "por_pagar"},
                     {"paid_method", "Efectivo"}};
        return {"add_import_cost", {{"uid", import}, {"input", input}}, std::to_string(amount)};
    }
    Task pay_wage() {
        if (!payslips.empty() && one_in(3)) {
            string id = recent(payslips);
            return {"void_payslip", {{"id", std::stoi(id)}, {"reason", "por error"}}, id};
        }
        string period = month(up_to(2) - 1);
        return {"emit_payslip", {{"workerId", any(workers)}, {"period", period}, {"payDate", period + "-01"}}, "/id"};
    }
    Task reconcile() {
        if (!pending_lines.empty() && !one_in(3)) {
            string name = fmt::format("Cargo {}", ++next_amount);
            object action{{"kind", "gasto"}, {"category_id", 15}, {"description", name}};
            return {"reconcile_bank_line", {{"lineUid", any(pending_lines).at(0)}, {"action", action}}, name};
        }
        array lines{object{
            {"date", day}, {"description", fmt::format("COMISION {}", ++next_amount)}, {"amount_minor", -next_amount}}};
        for (auto& payment : unstated)  // both windows may bring the same lines
            lines.push_back(
                object{{"date", payment.at(0)}, {"description", payment.at(1)}, {"amount_minor", payment.at(2)}});
        return {
            "import_bank_statement", {{"input", object{{"account_uid", bank}, {"lines", lines}}}}, "/statement_uid"};
    }
    Task end_month() {
        string period = month(1);
        bool back = one_in(3);
        object args{{"period", period}, {"reason", "faltaba algo"}, {"declared77", 0}, {"declared91", up_to(90'000)}};
        if (one_in(2)) return {back ? "reopen_f29" : "mark_f29_declared", args, period};
        return {back ? "reopen_period" : "close_period", args, period};
    }

    Task next_task() {
        const std::pair<int, Task (Clerk::*)()> trades[] = {
            {3, &Clerk::quote},      {7, &Clerk::sell},          {3, &Clerk::collect},  {2, &Clerk::dispatch},
            {2, &Clerk::keep_stock}, {1, &Clerk::receive},       {2, &Clerk::buy},      {1, &Clerk::transfer},
            {2, &Clerk::spend},      {2, &Clerk::clear_customs}, {2, &Clerk::pay_wage}, {2, &Clerk::reconcile},
            {2, &Clerk::end_month}};
        vector<Task (Clerk::*)()> deck;
        for (auto [times, trade] : trades) deck.insert(deck.end(), times, trade);
        return (this->*any(deck))();
    }

    void learn(const string& command, const string& mark, const json::value& answer) {
        if (command == "save_quote") quotes.push_back(mark);
        if (command == "save_sale" || command == "convert_quote") sales.push_back(mark);
        if (command == "effect_sale" && at(answer, "/payment_state") == "sin_pago") credits.push_back(mark);
        if (command == "register_purchase") purchases.push_back(mark);
        if (command == "register_expense") expenses.push_back(mark);
        if (command == "emit_payslip") payslips.push_back(mark);
        if (command == "add_import_cost") import_costs.push_back(at(answer.at("costs").as_array().back(), "/id"));
        if (auto* all = answer.if_object(); all && all->contains("total_minor") && all->contains("paid_minor"))
            owed[at(answer, "/uid")] = int(all->at("total_minor").as_int64() - all->at("paid_minor").as_int64());
    }
};

// The test's own window prepares the business and looks at it afterwards; the two others work.
struct TwoShops : testing::Test, Employer {
    Clerk clerk;
    unique_ptr<OtherWindow> windows[2];
    map<string, std::multiset<string>> done;
    map<string, int> in_doubt;

    json::value give(string_view command, string_view members) {
        return call(command, fmt::format(R"({{"input":{{{}}}}})", members));
    }
    array rows(const string& sql) {
        return json::parse(windows[0]->call(json::serialize(object{{"sql", sql}}))).at("ok").as_array();
    }
    void tell_the_time(OtherWindow& window) { window.call(json::serialize(object{{"clock", now_text()}})); }
    void restart(int window) {
        windows[window] = std::make_unique<OtherWindow>(temporary.folder);
        tell_the_time(*windows[window]);
        EXPECT_THAT(windows[window]->call(message("open_company", {{"uid", uid}})), testing::StartsWith("{\"ok\""));
    }

    TwoShops() {
        call("update_business", R"({"patch":{"tax_enabled":true,"tax_rate_user_ppm":190000}})");
        clerk.customer = at(give("add_customer", R"("name":"Ana Rojas")"), "/uid");
        clerk.supplier = at(give("add_supplier", R"("name":"Molino Sur")"), "/uid");
        clerk.cash = at(give("create_money_account", R"("kind":"caja","name":"Caja","opening_minor":50000)"), "/0/uid");
        clerk.bank = at(give("create_money_account", R"("kind":"banco","name":"Banco","opening_minor":-7)"), "/1/uid");
        for (string product :
             {R"("name":"Pan","kind":"producto","price_minor":1990,"cost_minor":700,"initial_stock_milli":9000,)"
              R"("stock_policy":"bloquear")",
              R"("name":"Queso","kind":"producto","price_minor":8450,"cost_minor":5001,"initial_stock_milli":2000,)"
              R"("stock_policy":"vender")",
              R"("name":"Torta","kind":"producto","price_minor":15990,"stock_policy":"reservar")",
              R"("name":"Despacho a domicilio","kind":"servicio","price_minor":2500,"taxable":false)"})
            clerk.products.push_back(at(give("add_product", product), "/uid"));
        clerk.shop = at(ask("warehouses"), "/0/uid");
        clerk.store = at(ask("create_warehouse", {{"name", "Bodega del fondo"}}), "/1/uid");
        for (int i = 0; i < 2; ++i) clerk.workers.push_back(hire(R"({"terms":{"base_salary":2000000}})"));  // taxed
        order_without_end();

        create_directories(temporary.folder / "keys");
        std::ofstream(temporary.folder / "keys" / uid) << keys.load(uid);
        for (int i : {0, 1}) restart(i);
    }

    void order_without_end() {
        array lines = Clerk::bought(clerk.products[1], 900'000'000, 4990);
        object order{{"supplier_uid", clerk.supplier}, {"issue_date", clerk.day}, {"lines", lines}};
        clerk.order = at(ask("save_purchase_order", {{"input", order}}), "/uid");
        ask("issue_purchase_order", {{"uid", clerk.order}});

        lines[0].as_object()["unit_price_minor"] = 520;
        object import{{"supplier_uid", clerk.supplier}, {"currency_code", "USD"},  {"rate_e6", 951'340'000},
                      {"allocation_basis", "valor"},    {"vat_recoverable", true}, {"items", lines}};
        auto folder = ask("save_import", {{"input", import}});
        clerk.import = at(folder, "/uid");
        clerk.import_item = folder.at_pointer("/items/0/id").as_int64();
        ask("set_import_stage", {{"uid", clerk.import}, {"stage", "ordenada"}});
    }

    void begin_day() {
        stop_clock(now() + std::chrono::days(1));
        for (auto& window : windows) tell_the_time(*window);
        clerk.day = today();
        if (!value<bool>("SELECT count(*) FROM payroll_indicators WHERE period = ?1", clerk.month(0)))
            for (int back : {0, 1}) indicators(clerk.month(back));
        clerk.dispatches = ask("pending_dispatches").as_array();
        clerk.pending_lines = rows(
            "SELECT uid FROM bank_statement_lines WHERE status = 'pendiente'"
            " AND description LIKE 'COMISION%' ORDER BY id DESC LIMIT 3");
        clerk.unstated = rows(
            "SELECT payment_date, number, signed_minor"
            " FROM valid_payments WHERE method = 'transferencia'"
            " AND money_account_id IN (SELECT id FROM money_accounts WHERE kind = 'banco')"
            " ORDER BY id DESC LIMIT 5");
    }

    void learn(const Task& task, const json::value& answer) {
        string mark = task.mark.starts_with('/') ? at(answer, task.mark) : task.mark;
        done[task.command].insert(mark);
        clerk.learn(task.command, mark, answer);
    }

    // Both windows get several tasks at once, so that their changes meet.
    void round() {
        begin_day();
        vector<Task> tasks[2];
        for (int i : {0, 1})
            for (int count = 8; count > 0; --count) tasks[i].push_back(clerk.next_task());
        for (int i : {0, 1})
            for (auto& task : tasks[i]) windows[i]->ask(message(task.command, task.args));
        int killed = clerk.one_in(5) ? clerk.up_to(2) - 1 : -1;
        if (killed >= 0) {
            usleep(unsigned(clerk.up_to(20'000)));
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
            for (auto& row : rows(sql)) {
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
            auto ledger = ask("account_ledger", {{"uid", account.at("uid")}});
            for (auto& entry : ledger.as_array())
                if (at(entry, "/status") == "vigente") moved += entry.at("amount_minor").as_int64();
            bool whole = ledger.as_array().size() < 500;  // it shows no more
            if (whole) { EXPECT_EQ(balance, moved) << account; }
            sum += balance;
        }
        EXPECT_EQ(
            std::to_string(sum),
            at(rows("SELECT (SELECT sum(opening_minor) FROM money_accounts)"
                    " + (SELECT sum(paid_minor) FROM live_sales)"
                    " - (SELECT sum(paid_minor) FROM live_purchases)"
                    " - (SELECT sum(paid_minor) FROM payables WHERE source_type <> 'COM' AND status <> 'anulada')"),
               "/0/0"));
    }

    // A closed month stays as it was closed, so one that changed must say so; the others must tie as they stand.
    void expect_books_that_tie() {
        auto months = ask("accounting_periods").as_array();
        for (auto& month : months)
            if (month.at("changed").as_bool())
                ask("reopen_period", {{"period", month.at("period")}, {"reason", "cambió"}});
        EXPECT_THAT(what_does_not_tie(*this), testing::IsEmpty());
        for (auto& month : months)
            if (at(month, "/period") < clerk.month(0) &&
                (month.at("changed").as_bool() || at(month, "/status") == "abierto"))
                ask("close_period", {{"period", month.at("period")}});
        EXPECT_THAT(what_does_not_tie(*this), testing::IsEmpty());
    }
};

TEST_F(TwoShops, AgreeWhateverTheyDo) {
    for (int rounds = from_environment("ROUNDS", 90); rounds > 0 && !HasFailure(); --rounds) round();
    expect_what_was_answered();
    expect_balances();
    for (auto& [what, sql] : contradictions) EXPECT_EQ(json::serialize(rows(sql)), "[]") << what;
    expect_books_that_tie();
    EXPECT_EQ(json::serialize(rows("PRAGMA integrity_check")), R"([["ok"]])");
    for (auto& window : windows)
        EXPECT_THAT(window->call(message("verify_audit", {})), testing::HasSubstr(R"("ok":true,"broken_at":null)"));
}

}  // namespace
}  // namespace orvane
