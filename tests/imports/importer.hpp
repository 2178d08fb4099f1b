#pragma once

#include "support.hpp"

namespace orvane {

inline string patched(string_view object, string_view members) {  // with these members added or replaced
    return json::serialize(changed(json::parse(object), json::parse(fmt::format("{{{}}}", members))));
}

inline string figures(const json::value& record, std::initializer_list<string_view> pointers) {
    string all;
    for (auto pointer : pointers) all += (all.empty() ? "" : " ") + at(record, pointer);
    return all;
}

inline string last_note(const json::value& import) { return at(import.at("timeline").as_array().back(), "/text"); }

// Quotes 10 drills at US$10 with 6 % duty and 5 saws at US$40, the dollar at $900: goods of $90.000 and $180.000.
struct Importer : TestBusiness {
    static constexpr string_view drills = R"({"product_uid":"taladro","description":"Taladro","qty_milli":10000,)"
                                          R"("unit_price_minor":1000,"duty_ppm":60000})";
    static constexpr string_view saws =
        R"({"product_uid":"sierra","description":"Sierra","qty_milli":5000,"unit_price_minor":4000})";
    string supplier = at(call("add_supplier", R"({"input":{"name":"Ñandú Trading"}})"), "/uid");
    string import;

    Importer() {
        db().script(
            "INSERT INTO products (uid, name, created_at) VALUES ('taladro', 'Taladro', ''), ('sierra', 'Sierra', '')");
        import = at(call("save_import", R"({"input":)" + input() + "}"), "/uid");
    }
    string input(string_view changes = "") const {
        return patched(
            fmt::format(R"({{"supplier_uid":"{}","currency_code":"USD","rate_e6":900000000,"allocation_basis":"valor",)"
                        R"("vat_ppm":190000,"vat_recoverable":true,"items":[{},{}]}})",
                        supplier, drills, saws),
            changes);
    }
    string args(string_view more = "") const { return patched(fmt::format(R"({{"uid":"{}"}})", import), more); }
    string edit(string_view changes) const { return args(R"("input":)" + input(changes)); }
    string cost(string_view changes = "", int64_t id = 0) const {  // a real freight of $27.000
        return args(fmt::format(
            R"("costId":{},"input":{})", id,
            patched(R"({"kind":"flete","currency_code":"CLP","amount_minor":27000,"is_estimate":false})", changes)));
    }
    string payment(int64_t id, int64_t amount) const {
        return args(
            fmt::format(R"("costId":{},"amountMinor":{},"method":"Transferencia","date":"2025-03-12")", id, amount));
    }
    string arrival(string_view lines) const { return args(fmt::format(R"("date":"2025-03-13","lines":[{}])", lines)); }
    json::value stage(string_view stage) {
        return call("set_import_stage", args(fmt::format(R"("stage":"{}")", stage)));
    }
    string column(string_view sql) {
        string all;
        for (auto& text : db().rows<string>(sql)) all += (all.empty() ? "" : ", ") + text;
        return all;
    }
};

}  // namespace orvane
