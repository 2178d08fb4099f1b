// A shop that also buys and spends, and answers written so that a test can be read like the screen.
#pragma once

#include "base/date.hpp"
#include "sales/shop.hpp"

namespace orvane {

inline string ago(int days) { return add_days("2025-03-14", -days); }

struct Trade : Shop {
    string supplier = at(call("add_supplier", R"({"input":{"name":"Sur","payment_terms_days":30}})"), "/uid");

    void client(const string& name) {  // its uid is its name
        db().run("INSERT INTO customers (uid, name, created_at) VALUES (?1, ?1, '')", name);
    }
    void old_product(const string& name, int64_t units, int64_t cost) {
        product(name, 1000, units, cost, "vender");
        db().run("UPDATE products SET created_at = '2020-01-01T12:00:00Z' WHERE uid = ?1", name);
    }
    static string free_line(string_view text, int64_t price, bool taxable = true) {
        return fmt::format(
            R"({{"description":"{}","qty_milli":1000,"unit_price_minor":{},"discount_ppm":0,"taxable":{}}})", text,
            price, taxable);
    }
    // Paid at once, unless it is given a day on which it is due.
    string sell(const string& date, const string& lines, const string& to = "", const string& due = "") {
        string uid = draft(lines, to.empty() ? "" : fmt::format(R"(,"customer_uid":"{}")", to), date);
        if (due.empty()) effect(uid);
        else effect(uid, "credito", "Transferencia", '"' + due + '"');
        return uid;
    }
    // One unit of a product, or of a material that is on no card.
    string buy(const string& date, const string& product, int64_t price, const string& due = "2025-12-31",
               bool has_card = true) {
        return at(call("register_purchase",
                       fmt::format(R"({{"input":{{"supplier_uid":"{0}","issue_date":"{1}","due_date":"{2}",
                           "receive_stock":false,"lines":[{{"product_uid":{5},"description":"{3}","qty_milli":1000,
                           "unit_cost_minor":{4},"taxable":true}}]}}}})",
                                   supplier, date, due, product, price, has_card ? '"' + product + '"' : "null")),
                  "/uid");
    }
    void spend(const string& date, string_view category, int64_t net, int64_t tax = 0) {
        const auto id = value<int64_t>("SELECT id FROM expense_categories WHERE name = ?1", category);
        const json::object input{{"category_id", id},
                                 {"date", date},
                                 {"description", "Varios"},
                                 {"total_minor", net + tax},
                                 {"tax_included", tax > 0}};
        call("register_expense", json::serialize(json::object{{"input", input}}));
    }
    void import(string_view number, string_view stage, const optional<string>& eta = {}) {
        make_up(
            "INSERT INTO imports (uid, number, stage, eta, created_at) VALUES (?1, ?1, ?2, ?3, '2025-03-15T01:00:00Z')",
            number, stage, eta);
    }

    json::value report(string_view id, string_view from = "2025-03-01", string_view to = "2025-03-14",
                       string_view group = "") {
        return call("report", fmt::format(R"({{"params":{{"id":"{}","from":"{}","to":"{}","group":"{}"}}}})", id, from,
                                          to, group));
    }
};

// The named members of a record, or all the cells of a row, between bars. What is null is "-".
inline string cells(const json::value& record, std::initializer_list<string_view> members = {}) {
    string text;
    auto add = [&](const json::value& cell) { text += (cell.is_null() ? "-" : at(cell, "")) + "|"; };
    if (record.is_array()) std::ranges::for_each(record.get_array(), add);
    for (auto member : members) add(record.at(member));
    return text.substr(0, text.size() - 1);
}

using Lines = vector<string>;

inline Lines each(const json::value& list, std::initializer_list<string_view> members = {}) {
    Lines lines;
    for (auto& item : list.as_array()) lines.push_back(cells(item, members));
    return lines;
}

inline Lines table(const json::value& report) {  // with its closing row
    Lines lines = each(report.at("rows"));
    lines.push_back(cells(report.at("totals")));
    return lines;
}

inline Lines kpis(const json::value& report) { return each(report.at("kpis"), {"label", "value", "tone"}); }

}  // namespace orvane
