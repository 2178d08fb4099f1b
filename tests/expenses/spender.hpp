// The small shop with a bank account, and its expenses as the page would send them. Today is 2025-03-14.
#pragma once

#include "base/text.hpp"
#include "sales/shop.hpp"

namespace orvane {

constexpr int rent = 1, power = 2, wages = 7, sundries = 15;  // the categories that every business begins with

inline json::object merged(json::object object, const json::object& changes) {
    for (auto& [key, value] : changes) object[key] = value;
    return object;
}

// "a b | c d": some members of an object, or of each one of a list.
inline string show(const json::value& value, const vector<string>& members) {
    vector<string> texts;
    if (auto* list = value.if_array()) {
        for (auto& each : *list) texts.push_back(show(each, members));
        return join(texts, " | ");
    }
    for (auto& member : members) texts.push_back(at(value, "/" + member));
    return join(texts, " ");
}

struct Spender : Shop {
    string bank = account("banco", "Banco", 1'000'000);

    string account(string_view kind, string_view name, int64_t opening = 0) {
        ask("create_money_account", {{"input", {{"kind", kind}, {"name", name}, {"opening_minor", opening}}}});
        return value<string>("SELECT uid FROM money_accounts ORDER BY id DESC LIMIT 1");
    }
    string balances() { return show(call("money_accounts"), {"name", "balance_minor"}); }

    static json::object spending(const json::object& changes) {
        return {{"input", merged({{"category_id", sundries},
                                  {"date", "2025-03-10"},
                                  {"description", "Varios"},
                                  {"total_minor", 10'000},
                                  {"tax_included", false}},
                                 changes)}};
    }
    json::value spend(const json::object& changes = {}) { return ask("register_expense", spending(changes)); }
    json::value annul_expense(const json::value& expense) {
        return ask("void_expense", {{"uid", expense.at("uid")}, {"reason", "mal digitado"}});
    }

    static json::object scheduling(const json::object& changes) {
        return {{"input", merged({{"direction", "egreso"},
                                  {"description", "Arriendo"},
                                  {"amount_minor", 300'000},
                                  {"frequency", "mensual"},
                                  {"starts_on", "2025-01-20"},
                                  {"active", true}},
                                 changes)}};
    }
    json::value schedule(const json::object& changes = {}) { return ask("save_recurring", scheduling(changes)); }

    // A service without VAT that Ana owes.
    string sell_on_credit(int64_t total, const string& date, const string& due) {
        string line =
            fmt::format(R"({{"description":"Servicio","qty_milli":1000,"unit_price_minor":{},"discount_ppm":0,)"
                        R"("taxable":false}})",
                        total);
        string sale = draft(line, R"(,"customer_uid":"u-ana")", date);
        effect(sale, "credito", "Transferencia", '"' + due + '"');
        return sale;
    }
};

}  // namespace orvane
