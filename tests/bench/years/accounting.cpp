// An accountant who comes on the tenth: he posts last month's depreciation and loan, now and then by mistake, and
// closes that month.
#include "base/month.hpp"
#include "bench/years.hpp"

namespace orvane {
namespace {

json::value post(Maker& shop, const string& date, string_view description, string_view debited, string_view credited) {
    int64_t amount = shop.between(50'000, 900'000);
    json::array lines{json::object{{"account_code", debited}, {"debit_minor", amount}, {"credit_minor", 0}},
                      json::object{{"account_code", credited}, {"debit_minor", 0}, {"credit_minor", amount}}};
    return shop.call("add_manual_entry",
                     {{"input", json::object{{"date", date}, {"description", description}, {"lines", lines}}}});
}

const Layer accounting("accounting", [](Maker& shop) {
    shop.call("save_ledger_account", R"({"input":{"parent_code":"5.2","name":"Depreciación"}})");
    shop.call("save_ledger_account", R"({"input":{"parent_code":"1.2","name":"Depreciación acumulada"}})");
    shop.walk([&] {
        if (shop.day_of_month() != 10) return;
        string period = add_months(period_of(shop.today), -1), last = period_bounds(period).last;
        post(shop, last, "Depreciación del mes", "5.2.10", "1.2.04");
        auto interest = post(shop, last, "Intereses devengados", "5.2.09", "2.1.06");
        if (shop.chance(10)) shop.call("reverse_manual_entry", {{"uid", interest.at("key")}, {"reason", "Duplicado"}});
        shop.call("close_period", {{"period", period}});
        if (!shop.chance(5)) return;
        shop.call("reopen_period", {{"period", period}, {"reason", "Faltaba revisar una factura"}});
        shop.call("close_period", {{"period", period}});
    });
});

}  // namespace
}  // namespace orvane
