// A small shop that sells: products with stock, a customer, and sales as the page would save them.
#pragma once

#include "areas/stock/movements.hpp"
#include "areas/stock/warehouses.hpp"
#include "support.hpp"

namespace orvane {

struct Shop : TestBusiness {
    string customer = "u-ana";

    Shop() {
        program.change([&](Change& change) {
            change.set_setting("negocio", R"({"tax_rate_user_ppm":190000})");
            change.run("INSERT INTO customers (uid, name, created_at) VALUES ('u-ana', 'Ana Rojas', ?1)", change.now);
        });
    }

    // A product with its stock at a cost; its uid is its name.
    void product(const string& name, int64_t price, int64_t units, int64_t cost, const string& policy = "general") {
        program.change([&](Change& change) {
            change.run(
                "INSERT INTO products (uid, name, price_minor, avg_cost_e4, stock_policy, created_at)"
                " VALUES (?1, ?1, ?2, ?3, ?4, ?5)",
                name, price, cost * 10'000, policy, change.now);
        });
        if (units > 0) arrives(name, units, cost);
    }
    void arrives(const string& product, int64_t units, int64_t cost) {
        program.change([&](Change& change) {
            int64_t id = change.value<int64_t>("SELECT id FROM products WHERE uid = ?1", product);
            move_stock_at(change, cost * 10'000,
                          {id, default_warehouse(change), units * 1000, change.today, "entrada", "ING", 1});
        });
    }
    int64_t on_hand(const string& product) {
        return value<int64_t>(
            "SELECT ifnull(sum(on_hand_milli), 0) / 1000 FROM stock_balances b JOIN products p ON p.id = b.product_id"
            " WHERE p.uid = ?1",
            product);
    }

    static string line(const string& product, int64_t units, int64_t price, int64_t discount_ppm = 0) {
        return fmt::format(
            R"({{"product_uid":"{0}","description":"{0}","qty_milli":{1},"unit_price_minor":{2},"discount_ppm":{3},)"
            R"("taxable":true}})",
            product, units * 1000, price, discount_ppm);
    }
    // `more` completes the input: ,"terms":{…}
    string draft(const string& lines, const string& more = "", const string& date = "2025-03-10") {
        return at(call("save_sale",
                       fmt::format(R"({{"input":{{"doc_type":"VEN","issue_date":"{}","lines":[{}]{}}},"uid":null}})",
                                   date, lines, more)),
                  "/uid");
    }
    string credit_draft(const string& lines) { return draft(lines, R"(,"customer_uid":"u-ana")"); }

    static string effecting(const string& uid, string_view mode = "contado", string_view method = "Efectivo",
                            string_view due = "null") {
        return fmt::format(R"({{"uid":"{}","input":{{"mode":"{}","method":"{}","due_date":{}}}}})", uid, mode, method,
                           due);
    }
    json::value effect(const string& uid, string_view mode = "contado", string_view method = "Efectivo",
                       string_view due = "null") {
        return call("effect_sale", effecting(uid, mode, method, due));
    }
    json::value collect(const string& uid, int64_t amount) { return call("register_payment", collecting(uid, amount)); }
    static string collecting(const string& uid, int64_t amount) {
        return fmt::format(R"({{"uid":"{}","amountMinor":{},"method":"Transferencia","date":"2025-03-14"}})", uid,
                           amount);
    }
    json::value sale(const string& uid) { return call("sale", of(uid)); }
    json::value annul(const string& uid) {
        return call("void_sale", fmt::format(R"({{"uid":"{}","reason":"se arrepintió"}})", uid));
    }
    static string of(const string& uid) { return fmt::format(R"({{"uid":"{}"}})", uid); }
};

inline string states(const json::value& sale) {
    return at(sale, "/commercial_state") + " " + at(sale, "/payment_state") + " " + at(sale, "/documentation_state");
}
inline vector<string> history(const json::value& sale) {
    vector<string> texts;
    for (auto& entry : sale.at("timeline").as_array()) texts.emplace_back(entry.at("text").as_string());
    return texts;
}

}  // namespace orvane
