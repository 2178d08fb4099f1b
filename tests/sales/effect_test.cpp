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
    auto sale =
        shop.ask("effect_sale",
                 changed(json::parse(Shop::effecting(uid)),
                         {{"input", {{"account_uid", bank}, {"issue_date", "2025-02-28"}, {"paid_on", "2025-03-10"}}}})
                     .as_object());
    EXPECT_EQ(states(sale), "efectuada pagada pendiente");
    EXPECT_EQ(at(sale, "/total_minor"), "8925");
    EXPECT_EQ(at(shop.call("money_accounts"), "/1/balance_minor"), "8925");
    EXPECT_EQ(at(sale, "/cost_minor"), "3600");
    EXPECT_EQ(at(sale, "/lines/0/unit_cost_e4"), "12000000");
    EXPECT_EQ(json::serialize(sale.at("payments")),
              R"([{"number":"PAG-000001","date":"2025-03-10","amount_minor":8925,"method":"Efectivo",)"
              R"("account":"banco","account_uid":")" +
                  bank + "\"}]");
    EXPECT_EQ(shop.on_hand("Silla"), 7);
    EXPECT_EQ(at(sale, "/issue_date"), "2025-02-28");
    EXPECT_EQ(shop.value<string>("SELECT movement_date FROM stock_movements WHERE kind = 'salida'"), "2025-02-28");
    EXPECT_THAT(history(sale),
                ElementsAre("Creada como borrador", "La venta es del 28-02-2025, no del 10-03-2025",
                            "Venta efectuada: se descontó stock y se fijaron costo y margen",
                            "Pago registrado (Efectivo) · PAG-000001", "Pendiente de documentación tributaria"));
    EXPECT_EQ(shop.refused("effect_sale", Shop::effecting(uid)),
              "Esta venta ya fue efectuada o anulada: VEN-000001 fue efectuada el 14-03-2025");

    auto closed =
        shop.call("mark_documented",
                  fmt::format(R"({{"uid":"{}","reference":{{"doc_kind":"Factura","external_number":"123"}}}})", uid));
    EXPECT_EQ(states(closed), "cerrada pagada documentada");
    EXPECT_EQ(at(closed, "/chain/2/number"), "Factura Nº 123");
    EXPECT_EQ(history(closed).at(5), "Marcada como documentada · Factura Nº 123");
    EXPECT_EQ(history(closed).at(6), "Cerrada automáticamente: pagada y sin documentación pendiente");
}

TEST(MarkDocumented, AsksBeforeANumberIsUsedTwice) {
    Shop shop;
    auto sold = [&] { return at(shop.effect(shop.credit_draft(Shop::line("Flete", 1, 100))), "/uid"); };
    shop.product("Flete", 100, 9, 1);
    string first = sold(), second = sold();
    auto reference = [](const string& uid, string_view kind, string_view number, bool shared = false) {
        return fmt::format(R"({{"uid":"{}","reference":{{"doc_kind":"{}","external_number":"{}","shared":{}}}}})", uid,
                           kind, number, shared);
    };
    shop.call("mark_documented", reference(first, "Boleta", "105"));
    shop.call("mark_documented", reference(first, "Boleta", "105"));  // it is its own
    EXPECT_EQ(shop.refused("mark_documented", reference(second, "Boleta", " 0105 ")),
              "Ya anotaste «Boleta 0105» en VEN-000001 · Ana Rojas");
    EXPECT_EQ(states(shop.sale(second)), "efectuada pagada pendiente");
    for (auto [kind, number] : {std::pair{"Factura", "105"}, {"Boleta", "106"}, {"Boleta", ""}})
        shop.call("mark_documented", reference(second, kind, number));
    shop.call("mark_documented", reference(sold(), "Boleta", ""));
    shop.call("mark_documented", reference(second, "Boleta", "105", true));
    shop.annul(first);
    shop.annul(second);
    shop.call("mark_documented", reference(sold(), "Boleta", "105"));
}

TEST(DocumentBoletas, OfEverySaleThatSeemsToHaveHadOne) {
    Shop shop;
    shop.product("Silla", 1000, 99, 1);
    struct {
        string customer, date;  // the customer's columns, if there is one
        string document;        // none while it is still to be noted
    } cases[] = {
        {"", "2025-03-01", "Boleta"},
        {"'persona', NULL, NULL", "2025-03-02", "Boleta"},
        {"'persona', '12345678-5', ''", "2025-03-02", "Boleta"},
        {"'persona', '12345670-K', 'Peluquería'", "2025-03-02", ""},
        {"'persona', '76543210-3', NULL", "2025-03-02", ""},
        {"'empresa', NULL, NULL", "2025-03-02", ""},
        {"", "2025-03-10", "Boleta exenta"},
        {"", "2025-03-11", ""},
    };
    auto sell = [&](const string& customer, const string& date, bool taxable = true) {
        auto line = changed(json::parse(Shop::line("Silla", 1, 1000)), {{"taxable", taxable}});
        return shop.draft(json::serialize(line), customer.empty() ? "" : R"(,"customer_uid":")" + customer + '"', date);
    };
    vector<string> sales;
    for (auto& [customer, date, document] : cases) {
        string uid = customer.empty() ? "" : fmt::format("u{}", sales.size());
        if (!uid.empty())
            shop.program.change([&](Change& change) {
                change.run(
                    "INSERT INTO customers (uid, name, created_at, kind, rut, business_activity) VALUES (?1, ?1,"
                    " ?2, " +
                        customer + ")",
                    uid, change.now);
            });
        sales.push_back(sell(uid, date, document != "Boleta exenta"));
        shop.effect(sales.back());
    }
    sell("", "2025-03-05");  // a draft
    shop.annul(at(shop.effect(sell("", "2025-03-05")), "/uid"));

    EXPECT_EQ(
        json::serialize(shop.call("boletas_to_document")),
        R"({"first":"2025-03-01","last":"2025-03-11","count":5,"total_minor":5760,"tax_minor":760,"invoices":3})");
    const string until_the_10th = R"({"first":"2025-03-01","last":"2025-03-10","seenMinor":)";
    EXPECT_EQ(shop.refused("document_boletas", until_the_10th + "5760}"),
              "El total de estas ventas cambió mientras tenías esto abierto: era $5.760 y ahora es $4.570. Revisa qué"
              " se registró y confirma de nuevo");
    shop.call("document_boletas", until_the_10th + "4570}");
    for (size_t each = 0; each < std::size(cases); ++each) {
        auto& [customer, date, document] = cases[each];
        auto sale = shop.sale(sales[each]);
        EXPECT_EQ(states(sale), document.empty() ? "efectuada pagada pendiente" : "cerrada pagada documentada") << each;
        if (document.empty()) continue;
        EXPECT_EQ(at(sale, "/external_ref/doc_kind"), document) << each;
        EXPECT_EQ(at(sale, "/external_ref/issue_date"), date) << each;
        EXPECT_EQ(history(sale).at(4), "Marcada como documentada · " + document) << each;
    }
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

TEST(EffectSale, FreeTextIsTheGoodsOfItsNameIfTheUserSaysSo) {
    Shop shop;
    string text = R"({"description":"Calefont","qty_milli":1000,"unit_price_minor":900,"discount_ppm":0,)"
                  R"("taxable":true})",
           service = shop.draft(text), goods = shop.draft(text);
    auto effecting = [](const string& uid) {
        return changed(json::parse(Shop::effecting(uid)), {{"input", {{"goods_lines", {1}}}}});
    };
    EXPECT_EQ(shop.refused("effect_sale", json::serialize(effecting(goods))),
              "No se encontró el producto de la línea 1");
    shop.product("Calefont", 1000, 2, 600);
    EXPECT_EQ(history(shop.effect(service)).at(1), "Venta efectuada: se fijaron costo y margen");
    EXPECT_EQ(shop.on_hand("Calefont"), 2);
    auto sold = shop.ask("effect_sale", effecting(goods).as_object());
    EXPECT_EQ(
        at(sold, "/lines/0/product_uid") + " " + at(sold, "/lines/0/unit_price_minor") + " " + at(sold, "/cost_minor"),
        "Calefont 900 600");
    EXPECT_EQ(shop.on_hand("Calefont"), 1);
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
              "Solo se registran pagos de ventas efectuadas con saldo pendiente: VEN-000001 es un borrador");
    shop.effect(uid, "credito", "", R"("2025-04-01")");
    shop.call("set_documentation_not_applicable", Shop::of(uid));
    EXPECT_EQ(shop.refused("register_payment", Shop::collecting(uid, 0)), "El monto debe ser mayor que cero");
    EXPECT_EQ(shop.refused("register_payment", Shop::collecting(uid, 8926)),
              "El pago supera el saldo pendiente: anota lo que te pagaron de más como traspaso desde «Pagos de más de"
              " clientes»");

    auto listed = [&] { return shop.call("list_sales", R"({"filter":{"view":"por_cobrar"}})").as_array().size(); };
    EXPECT_EQ(states(shop.collect(uid, 5000)), "efectuada abonada no_aplica");
    EXPECT_EQ(listed(), 1);
    EXPECT_EQ(shop.refused("register_payment", Shop::collecting(uid, 3925, R"(,"seenMinor":8925)")),
              "El saldo cambió mientras tenías esto abierto: era $8.925 y ahora es $3.925. Revisa qué se registró y"
              " confirma de nuevo");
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
    string uid = shop.draft(Shop::line("Cafetera", 1, 2500));
    shop.effect(uid);
    EXPECT_EQ(at(shop.sale(uid), "/lines/0/unit_cost_e4"), "null");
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
