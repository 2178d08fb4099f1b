#include "accounting/books.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

using testing::ElementsAre;

struct PricesWithVat : testing::Test, Books {
    json::value priced(string_view name, int64_t gross) {
        return call("add_product", fmt::format(R"({{"input":{{"name":"{}","kind":"servicio","price_minor":0,)"
                                               R"("gross_price_minor":{}}}}})",
                                               name, gross));
    }
    static string line(string_view name, int64_t units, int64_t net, string_view gross, int64_t discount_ppm = 0) {
        return fmt::format(R"({{"description":"{}","qty_milli":{},"unit_price_minor":{},"gross_price_minor":{},)"
                           R"("discount_ppm":{},"taxable":true}})",
                           name, units * 1000, net, gross, discount_ppm);
    }
    void rate(int64_t ppm) { call("update_business", fmt::format(R"({{"patch":{{"tax_rate_user_ppm":{}}}}})", ppm)); }
    static string figures(const json::value& document) {
        vector<string> nets;
        for (auto& line : document.at("lines").as_array())
            nets.push_back(at(line, "/unit_price_minor") + " " + at(line, "/net_minor"));
        auto& totals = document.at("totals");
        return fmt::format("{}: {} + {} = {}", join(nets, ", "), at(totals, "/net_minor"), at(totals, "/tax_minor"),
                           at(totals, "/total_minor"));
    }
};

TEST_F(PricesWithVat, AreWhatTheCustomerPays) {
    call("create_money_account",
         R"({"input":{"kind":"caja","name":"Caja","opening_minor":0,"opening_date":"2025-01-01"}})");
    // 59.900, 4.500 less 450 and 5.950; the prices without VAT that come along with the others do not matter.
    string uid = draft(line("Cinta", 10, 7, "5990") + "," + line("Pan", 3, 7, "1500", 100'000) + "," +
                       line("Flete", 1, 5000, "null"));
    EXPECT_EQ(figures(sale(uid)), "5034 50336, 1261 3403, 5000 5000: 58739 + 11161 = 69900");
    effect(uid);
    call("mark_documented", fmt::format(R"({{"uid":"{}","reference":{{"doc_kind":"Boleta"}}}})", uid));

    EXPECT_EQ(at(call("money_accounts"), "/0/balance_minor"), "69900");
    EXPECT_THAT(entries(),
                ElementsAre(testing::HasSubstr("4.1.01 -58739, 2.1.03 -11161"), testing::HasSubstr("69900")));
    auto march = call("f29", R"({"period":"2025-03"})");
    EXPECT_EQ(at(march, "/docs/0/net_minor") + " " + at(march, "/result/codes/111"), "58739 11161");
}

TEST_F(PricesWithVat, StayWhenTheRateChangesAndTheNetFollows) {
    auto pan = priced("Pan", 1500);
    EXPECT_EQ(at(pan, "/price_minor") + " " + at(pan, "/gross_price_minor"), "1261 1500");
    string quote = at(call("save_quote", fmt::format(R"({{"input":{{"prospect_name":"Eva","issue_date":"2025-03-10",)"
                                                     R"("lines":[{}]}}}})",
                                                     line("Pan", 2, 1261, "1500"))),
                      "/uid");
    rate(200'000);
    EXPECT_EQ(at(call("product", of(at(pan, "/uid"))), "/price_minor"), "1250");
    EXPECT_EQ(figures(call("convert_quote", of(quote))), "1250 2500: 2500 + 500 = 3000");

    // Without a rate only the net counts, and a price that is then given with VAT is no promise.
    call("update_business", R"({"patch":{"tax_enabled":false}})");
    EXPECT_EQ(figures(sale(draft(line("Pan", 1, 1250, "1500")))), "1250 1250: 0 + 0 = 1250");
    EXPECT_EQ(value<int64_t>("SELECT count(gross_price_minor) FROM sale_items"), 1);
}

TEST_F(PricesWithVat, AreThoseNotedBeforeTheFirstRateIfTheUserSaysSo) {
    auto first_rate = [&](bool prices_with_vat) {
        call("update_business", R"({"patch":{"tax_enabled":false}})");
        string uids;
        for (string taxable : {"true", "true", "false"})
            uids += at(call("add_product", fmt::format(R"({{"input":{{"name":"Pan","kind":"servicio",)"
                                                       R"("price_minor":1500,"taxable":{}}}}})",
                                                       taxable)),
                       "/uid") +
                    " ";
        for (auto [from, to] : {std::pair(0, 1), std::pair(1, 2)})
            call(
                "save_promotion",
                fmt::format(R"({{"input":{{"name":"Pack","kind":"pack","rule":{{"pack_price_minor":2380,"items":[)"
                            R"({{"product_uid":"{}","qty_milli":1000}},{{"product_uid":"{}","qty_milli":1000}}]}}}}}})",
                            split(uids, ' ')[from], split(uids, ' ')[to]));
        call("update_business",
             fmt::format(R"({{"patch":{{"tax_enabled":true,"prices_with_vat":{}}}}})", prices_with_vat));
        return value<string>(
                   "SELECT group_concat(price_minor || ' ' || ifnull(gross_price_minor, '-'), ', ') FROM"
                   " (SELECT * FROM products ORDER BY id DESC LIMIT 3)") +
               value<string>(
                   "SELECT group_concat((rule_json ->> '$.pack_price_minor') || ' ' ||"
                   " ifnull(rule_json ->> '$.pack_gross_minor', '-'), ', ')"
                   " FROM (SELECT * FROM promotions ORDER BY id DESC LIMIT 2)");
    };
    EXPECT_EQ(first_rate(false), "1500 -, 1500 -, 1500 -2380 -, 2380 -");
    EXPECT_EQ(first_rate(true), "1500 -, 1261 1500, 1261 15002380 -, 2000 2380");
    // Once there is a rate, no price is taken anew.
    call("add_product", R"({"input":{"name":"Pan","kind":"servicio","price_minor":1500}})");
    call("update_business", R"({"patch":{"prices_with_vat":true}})");
    EXPECT_EQ(value<int64_t>("SELECT price_minor FROM products ORDER BY id DESC LIMIT 1"), 1500);
}

TEST_F(PricesWithVat, AreThoseOfOpenQuotesAndDraftsToo) {
    const auto* untaxed = "1500 3000, 500 500: 0 + 0 = 3500";
    for (auto [with_vat, told, now] :
         {std::tuple(true, "1261 2521, 500 500: 2521 + 479 = 3500", "1261 2521, 500 500: 2521 + 479 = 3500"),
          std::tuple(false, untaxed, "1500 3000, 500 500: 3000 + 570 = 4070")}) {
        SCOPED_TRACE(with_vat);
        call("update_business", R"({"patch":{"tax_enabled":false}})");
        string lines = line("Pan", 2, 1500, "null") +
                       R"(,{"description":"Libro","qty_milli":1000,"unit_price_minor":500,"discount_ppm":0,)"
                       R"("taxable":false})";
        auto quoted = [&] {
            return at(call("save_quote", fmt::format(R"({{"input":{{"prospect_name":"Eva",)"
                                                     R"("issue_date":"2025-03-10","lines":[{}]}}}})",
                                                     lines)),
                      "/uid");
        };
        string open = quoted(), agreed = quoted(), dropped = quoted(), drawn_up = draft(lines), made = draft(lines);
        for (auto [quote, status] : {std::pair(agreed, "aceptada"), std::pair(dropped, "anulada")})
            call("set_quote_status", fmt::format(R"({{"uid":"{}","status":"{}"}})", quote, status));
        effect(made);
        EXPECT_EQ(json::serialize(call("prices_without_vat")), R"({"products":0,"quotes":2,"sales":1})");
        call("update_business", fmt::format(R"({{"patch":{{"tax_enabled":true,"prices_with_vat":{}}}}})", with_vat));

        EXPECT_EQ(at(call("business"), "/prices_with_vat"), with_vat ? "true" : "false");
        EXPECT_EQ(figures(call("quote", of(open))), now);
        EXPECT_EQ(figures(call("quote", of(agreed))), told);
        EXPECT_EQ(figures(call("convert_quote", of(agreed))), now);
        EXPECT_EQ(figures(effect(drawn_up)), now);
        for (auto& kept : {call("quote", of(dropped)), sale(made)}) EXPECT_EQ(figures(kept), untaxed);
    }
    // A draft follows a later rate as well, and who had it open is told.
    string uid = draft(line("Pan", 1, 1250, "1500") + "," + line("Flete", 1, 1000, "null"));
    rate(200'000);
    EXPECT_EQ(figures(sale(uid)), "1250 1250, 1000 1000: 2250 + 450 = 2700");
    EXPECT_EQ(at(sale(uid), "/timeline/1/text"), "Calculada con la nueva tasa de IVA");
}

TEST_F(PricesWithVat, OfAProductGoWhenItsNetIsTypedOrItIsExempt) {
    auto pan = priced("Pan", 1500);
    auto with = [&](string_view members) {
        return at(call("update_product",
                       fmt::format(R"({{"uid":"{}","patch":{{"name":"Pan","sku":"P1","unit":"UN","min_milli":0,{}}}}})",
                                   at(pan, "/uid"), members)),
                  "/gross_price_minor");
    };
    EXPECT_EQ(with(R"("taxable":true,"price_minor":0,"gross_price_minor":1990)"), "1990");
    EXPECT_EQ(with(R"("taxable":false,"price_minor":1990,"gross_price_minor":1990)"), "null");
    EXPECT_EQ(value<int64_t>("SELECT price_minor FROM products"), 1990);
    EXPECT_EQ(with(R"("taxable":true,"price_minor":1000)"), "null");
    EXPECT_EQ(value<int64_t>("SELECT price_minor FROM products"), 1000);
    EXPECT_EQ(
        refused("add_product", R"({"input":{"name":"x","kind":"servicio","price_minor":0,"gross_price_minor":-1}})"),
        "El precio no es válido");
}

}  // namespace
}  // namespace orvane
