// Every month is declared on the 20th of the next, from the shop's own records; in the last year, from the two
// registers, but for the last month. The F22 is filled in each April.
#include "base/month.hpp"
#include "bench/years.hpp"

namespace orvane {
namespace {

// The authority knows the same documents as the shop.
string register_of(const json::value& month, string_view direction) {
    string text = "Tipo Doc;Folio;Razon Social;Fecha Docto;Monto Exento;Monto Neto;Monto IVA\n";
    for (auto& doc : month.at("docs").as_array()) {
        if (at(doc, "/direction") != direction) continue;
        for (auto member : {"sii_type", "folio", "counterpart", "issue_date", "exempt_minor", "net_minor", "tax_minor"})
            text += (doc.at(member).is_null() ? "" : at(doc, string("/") + member)) + ";";
        text += "\n";
    }
    return text;
}

void declare(Maker& shop, const string& period) {
    int64_t utm = 46'000 + shop.day_number() * 7;
    json::object inputs{
        {"utm_prev", utm - 210}, {"utm_cur", utm}, {"manual", json::object{{"151", shop.between(0, 90'000)}}}};
    auto month = shop.call("save_f29_inputs", {{"period", period}, {"inputs", inputs}});
    if (period >= "2025-11" && period < "2026-11")
        for (auto direction : {"venta", "compra"})
            shop.call("import_rcv", {{"period", period},
                                     {"direction", direction},
                                     {"fileName", "RCV.csv"},
                                     {"text", register_of(month, direction)}});
    auto& codes = month.at("result").at("codes");
    shop.call("mark_f29_declared",
              {{"period", period}, {"declared77", codes.at("77")}, {"declared91", codes.at("91")}});
}

void fill_in_f22(Maker& shop, int year) {
    json::object factors;
    for (int month = 1; month <= 12; ++month) factors[fmt::format("{:02}", month)] = 1'036'000 - 3'000 * month;
    shop.call("save_f22_inputs",
              {{"year", year},
               {"inputs",
                json::object{{"params", json::object{{"idpc_rate_ppm", 250'000}}},
                             {"ppm_factors", factors},
                             {"registers", json::object{{"cpts_initial", 90'000'000}, {"withdrawals", 24'000'000}}}}}});
}

const Layer tax("tax", [](Maker& shop) {
    shop.call("save_tax_profile", R"({"profile":{"regime":"14d3","ppm_rate_ppm":2500,"utm_decimals":2,"due_day":20}})");
    shop.walk([&] {
        if (shop.day_of_month() != 20) return;
        declare(shop, add_months(period_of(shop.today), -1));
        if (auto [year, month] = period_year_month(period_of(shop.today)); month == 4) fill_in_f22(shop, year - 1);
    });
});

}  // namespace
}  // namespace orvane
