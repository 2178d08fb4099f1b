// A shop that sells, buys and spends with VAT, and asks for its forms. Its clock stands in March 2025.
#pragma once

#include "base/text.hpp"
#include "sales/shop.hpp"

namespace orvane {

struct Taxpayer : Shop {
    string supplier = at(call("add_supplier", R"({"input":{"name":"Distribuidora Sur"}})"), "/uid");

    Taxpayer() { product("Silla", 100, 1000, 10); }

    static string march(string_view more = "") { return of_month("2025-03", more); }
    static string of_month(string_view period, string_view more = "") {
        return fmt::format(R"({{"period":"{}"{}{}}})", period, more.empty() ? "" : ",", more);
    }
    static string with_register(string_view direction, string_view lines, string_view period = "2025-03") {
        string text = fmt::format("Tipo Doc;Folio;Fecha Docto;Monto Neto;Monto IVA;Tipo Transacción;RUT\n{}", lines);
        return json::serialize(
            json::value{{"period", period}, {"direction", direction}, {"fileName", "rcv.csv"}, {"text", text}});
    }
    json::value f29(string_view period = "2025-03") { return call("f29", of_month(period)); }
    json::value f22(int year = 2025) { return call("f22", fmt::format(R"({{"year":{}}})", year)); }

    // Effected on credit; it waits for its document.
    string sell(int64_t net, const string& date = "2025-03-10") {
        string uid = draft(line("Silla", 1, net), R"(,"customer_uid":"u-ana")", date);
        effect(uid, "credito", "", R"("2025-12-31")");
        return uid;
    }
    string document(const string& sale, string_view kind, string_view date = "", string_view number = "77") {
        call("mark_documented",
             fmt::format(R"({{"uid":"{}","reference":{{"doc_kind":"{}","external_number":"{}","issue_date":"{}"}}}})",
                         sale, kind, number, date));
        return sale;
    }
    string buy(int64_t net, string_view kind = "Factura", string_view date = "2025-03-05", string_view folio = "") {
        return at(
            call("register_purchase",
                 fmt::format(R"({{"input":{{"supplier_uid":"{}","issue_date":"{}","doc_kind":"{}","doc_number":"{}",)"
                             R"("receive_stock":false,"lines":[{{"description":"Madera","qty_milli":1000,)"
                             R"("unit_cost_minor":{},"taxable":true}}]}}}})",
                             supplier, date, kind, folio, net)),
            "/uid");
    }
    string spend(int64_t total, bool with_vat, string_view category = "Otros") {
        return at(
            call("register_expense",
                 fmt::format(R"({{"input":{{"category_id":{},"date":"2025-03-06","description":"Luz","total_minor":{},)"
                             R"("tax_included":{}}}}})",
                             value<int64_t>("SELECT id FROM expense_categories WHERE name = ?1", category), total,
                             with_vat)),
            "/uid");
    }
    void rewrite_sales(const string& sql) { make_up("DROP TRIGGER sales_lock_amounts; " + sql); }
};

// One text for each item of a list, made of the members named.
inline vector<string> listed(const json::value& list, std::initializer_list<string_view> members) {
    vector<string> all;
    for (auto& item : list.as_array()) {
        vector<string> texts;
        for (auto member : members) texts.push_back(at(item, fmt::format("/{}", member)));
        all.push_back(join(texts, " "));
    }
    return all;
}

inline vector<string> checks(const json::value& view) { return listed(view.at("checks"), {"severity", "text"}); }

}  // namespace orvane
