#include "shop.hpp"

using testing::ElementsAre;

namespace orvane {
namespace {

TEST(EffectSale, CashSaleTakesTheGoodsAndTheMoney) {
    Shop shop;
    shop.product("Silla", 2500, 10, 1200);
    for (string kind : {"caja", "banco"})
        shop.ask("create_money_account", {{"input", {{"kind", kind}, {"name", kind}, {"opening_minor", 0}}}});
    string uid = shop.draft(Shop::line("Silla", 3, 2500)),
           bank = shop.value<string>("SELECT uid FROM money_accounts WHERE kind = 'banco'");
    auto sale = shop.ask("effect_sale", changed(json::parse(Shop::effecting(uid)),
                                                {{"input", {{"account_uid", bank}, {"paid_on", "2025-03-10"}}}})
                                            .as_object());
    EXPECT_EQ(states(sale), "efectuada pagada pendiente");
    EXPECT_EQ(at(sale, "/total_minor"), "8925");
    EXPECT_EQ(at(shop.call("money_accounts"), "/1/balance_minor"), "8925");
    EXPECT_EQ(at(sale, "/cost_minor"), "3600");
    EXPECT_EQ(at(sale, "/lines/0/unit_cost_e4"), "12000000");
    EXPECT_EQ(
        json::serialize(sale.at("payments")),
        R"([{"number":"PAG-000001","date":"2025-03-10","amount_minor":8925,"method":"Efectivo","account":"banco"}])");
    EXPECT_EQ(shop.on_hand("Silla"), 7);
    EXPECT_THAT(history(sale),
                ElementsAre("Creada como borrador", "Venta efectuada: se descontó stock y se fijaron costo y margen",
                            "Pago registrado (Efectivo) · PAG-000001", "Pendiente de documentación tributaria"));
    EXPECT_EQ(shop.refused("effect_sale", Shop::effecting(uid)), "Esta venta ya fue efectuada o anulada");

    auto closed =
        shop.call("mark_documented",
                  fmt::format(R"({{"uid":"{}","reference":{{"doc_kind":"Factura","external_number":"123"}}}})", uid));
    EXPECT_EQ(states(closed), "cerrada pagada documentada");
    EXPECT_EQ(at(closed, "/chain/2/number"), "Factura Nº 123");
    EXPECT_EQ(history(closed).at(4), "Marcada como documentada · Factura Nº 123");
    EXPECT_EQ(history(closed).at(5), "Cerrada automáticamente: pagada y sin documentación pendiente");
}

TEST(EffectSale, StockPolicies) {
    struct {
        const char* policy;
        bool allow_negative;
        const char* outcome;
        int64_t left;
    } cases[] = {
        {"general", true, "vendida", -1}, {"general", false, "corta", 3},    {"bloquear", true, "corta", 3},
        {"vender", false, "vendida", -1}, {"reservar", false, "vendida", 3},
    };
    for (auto& [policy, allow_negative, outcome, left] : cases) {
        SCOPED_TRACE(fmt::format("{} {}", policy, allow_negative));
        Shop shop;
        shop.program.change([&](Change& change) {
            change.set_setting("inventario",
                               allow_negative ? R"({"allow_negative":true})" : R"({"allow_negative":false})");
        });
        shop.product("Clavo", 10, 3, 5, policy);
        string uid = shop.draft(Shop::line("Clavo", 2, 10) + "," + Shop::line("Clavo", 2, 10));
        if (string_view(outcome) == "vendida") {
            shop.effect(uid);
        } else {
            EXPECT_EQ(shop.refused("effect_sale", Shop::effecting(uid)),
                      "No hay stock suficiente en la bodega principal: Clavo."
                      " Registra la compra o un ajuste, o en la ficha del producto elige"
                      " vender sin stock o tomar reservas");
            EXPECT_EQ(states(shop.sale(uid)), "borrador sin_pago no_aplica");
            EXPECT_EQ(shop.value<int64_t>("SELECT next_number FROM numbering_sequences WHERE doc_type = 'PAG'"), 1);
        }
        EXPECT_EQ(shop.on_hand("Clavo"), left);
    }
}

TEST(EffectSale, CreditNeedsACustomerAndADate) {
    Shop shop;
    shop.product("Mesa", 1000, 5, 400);
    string nobody = shop.draft(Shop::line("Mesa", 1, 1000)), uid = shop.credit_draft(Shop::line("Mesa", 1, 1000));
    auto refusal = [&](const string& sale, string_view mode, string_view due) {
        return shop.refused("effect_sale", Shop::effecting(sale, mode, "", due));
    };
    EXPECT_EQ(refusal(nobody, "credito", "null"),
              "Para vender a crédito elige un cliente: necesitamos saber quién te debe");
    EXPECT_EQ(refusal(uid, "credito", "null"), "Indica la fecha en que te pagarán");
    EXPECT_EQ(refusal(uid, "credito", R"("2025-03-09")"), "La fecha de pago no puede ser anterior a la venta");
    EXPECT_EQ(refusal(uid, "Credito", "null"), "Forma de pago no válida");

    auto sale = shop.effect(uid, "credito", "", R"("2025-03-10")");
    EXPECT_EQ(states(sale), "efectuada sin_pago pendiente");
    EXPECT_EQ(at(sale, "/payment_method"), "Crédito");

    string agreed = shop.draft(Shop::line("Mesa", 1, 1000), R"(,"customer_uid":"u-ana","terms":{"payment":"Credito"})");
    EXPECT_EQ(at(shop.effect(agreed, "credito", ""), "/due_date"), "2025-04-09");
}

TEST(EffectSale, TheAgreedTransferBelongsOnlyToATransfer) {
    Shop shop;
    shop.product("Mesa", 1000, 5, 400);
    auto pay_by = [&](string_view method) {
        shop.effect(shop.draft(Shop::line("Mesa", 1, 1000),
                               R"(,"terms":{"payment":"transferencia","bank":"Banco Sur","operation":"4471",)"
                               R"("transfer_date":"2025-03-12"})"),
                    "contado", method);
        return shop.value<string>(
            "SELECT payment_date || ' ' || ifnull(reference, 'sin') FROM payments ORDER BY id DESC");
    };
    EXPECT_EQ(pay_by("Transferencia"), "2025-03-12 Banco Sur · 4471");
    EXPECT_EQ(pay_by("Efectivo"), "2025-03-14 sin");
}

TEST(EffectSale, ATotalOfZeroIsPaidWithoutAPayment) {
    Shop shop;
    shop.product("Muestra", 1000, 5, 400);
    auto sale =
        shop.effect(shop.credit_draft(Shop::line("Muestra", 1, 1000, 1'000'000)), "credito", "", R"("2025-04-01")");
    EXPECT_EQ(states(sale), "efectuada pagada pendiente");
    EXPECT_EQ(shop.value<int64_t>("SELECT (SELECT count(*) FROM receivables) + (SELECT count(*) FROM payments)"), 0);
    EXPECT_EQ(states(shop.call("set_documentation_not_applicable", Shop::of(at(sale, "/uid")))),
              "cerrada pagada no_aplica");
}

TEST(CollectSale, InPartsUntilItIsPaid) {
    Shop shop;
    shop.product("Silla", 2500, 10, 1200);
    string uid = shop.credit_draft(Shop::line("Silla", 3, 2500));
    EXPECT_EQ(shop.refused("register_payment", Shop::collecting(uid, 1)),
              "Solo se registran pagos de ventas efectuadas con saldo pendiente");
    shop.effect(uid, "credito", "", R"("2025-04-01")");
    shop.call("set_documentation_not_applicable", Shop::of(uid));
    EXPECT_EQ(shop.refused("register_payment", Shop::collecting(uid, 0)), "El monto debe ser mayor que cero");
    EXPECT_EQ(shop.refused("register_payment", Shop::collecting(uid, 8926)), "El pago supera el saldo pendiente");

    auto listed = [&] { return shop.call("list_sales", R"({"filter":{"view":"por_cobrar"}})").as_array().size(); };
    EXPECT_EQ(states(shop.collect(uid, 5000)), "efectuada abonada no_aplica");
    EXPECT_EQ(listed(), 1);
    auto sale = shop.collect(uid, 3925);
    EXPECT_EQ(states(sale), "cerrada pagada no_aplica");
    EXPECT_EQ(listed(), 0);
    EXPECT_EQ(history(sale).at(5), "Abono registrado (Transferencia) · PAG-000001");
    EXPECT_EQ(history(sale).at(6), "Pago final registrado (Transferencia) · PAG-000002");
    EXPECT_EQ(shop.value<string>("SELECT status || paid_minor FROM receivables"), "pagada8925");
}

TEST(Costs, OfGoodsSoldBeforeTheyHadOneAreUnknown) {
    Shop shop;
    shop.product("Cafetera", 2500, 0, 0);
    string uid;
    auto cost_of_next = [&] {
        uid = shop.draft(Shop::line("Cafetera", 1, 2500));
        shop.effect(uid);
        return at(shop.sale(uid), "/lines/0/unit_cost_e4");
    };
    EXPECT_EQ(cost_of_next(), "null");

    string other = at(shop.call("create_warehouse", R"({"name":"Sala"})"), "/1/uid");
    string given = R"({"product_uid":"Cafetera","qty_milli":10000,"unit_cost_minor":5000})";
    shop.call("add_stock",
              fmt::format(R"({{"input":{{"warehouse_uid":"{}","date":"2025-03-14","lines":[{}]}}}})", other, given));
    shop.call("void_sale", fmt::format(R"({{"uid":"{}","reason":"repetida"}})", uid));
    EXPECT_EQ(shop.value<int64_t>("SELECT unit_cost_e4 FROM stock_movements ORDER BY id DESC LIMIT 1"), 0);
    EXPECT_EQ(cost_of_next(), "50000000");  // known since, though none of them lie where it is sold
}

TEST(Costs, StayHiddenFromWhoMayNotSeeThem) {
    Shop shop;
    shop.product("Silla", 2500, 10, 1200);
    string uid = shop.draft(Shop::line("Silla", 3, 2500));
    shop.effect(uid);
    shop.forbid("costos.ver");
    auto sale = shop.sale(uid);
    EXPECT_EQ(at(sale, "/cost_minor"), "0");
    EXPECT_EQ(at(sale, "/lines/0/unit_cost_e4"), "null");
}

}  // namespace
}  // namespace orvane
