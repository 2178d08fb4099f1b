#include "shop.hpp"

using testing::ElementsAre;

namespace orvane {
namespace {

struct Balance {
    int64_t on_hand_milli, avg_cost_e4;
    RECORD(on_hand_milli, avg_cost_e4)
};

string balance(Shop& shop) {
    auto [on_hand_milli, avg_cost_e4] = shop.value<Balance>("SELECT on_hand_milli, avg_cost_e4 FROM stock_balances");
    return fmt::format("{} a {}", on_hand_milli, avg_cost_e4);
}

json::value dispatch(Shop& shop, int64_t qty_milli) {
    return shop.call("dispatch_items", fmt::format(R"({{"id":1,"qtyMilli":{},"date":""}})", qty_milli));
}

TEST(VoidSale, GoodsReturnAtTheCostAtWhichTheyLeft) {
    Shop shop;
    shop.product("Silla", 100, 10, 10);
    string uid = shop.draft(Shop::line("Silla", 4, 100));
    shop.effect(uid, "contado", "Cheque");
    shop.arrives("Silla", 6, 20);
    auto sale = shop.annul(uid);
    EXPECT_EQ(balance(shop), "16000 a 137500");
    EXPECT_EQ(at(sale, "/commercial_state"), "anulada");
    EXPECT_EQ(at(sale, "/void_reason"), "se arrepintió");
    EXPECT_EQ(at(sale, "/paid_minor"), "476");
    EXPECT_EQ(at(sale, "/payments/0/method"), "Cheque");  // as whoever makes it anew will note it
    EXPECT_EQ(sale.at("chain").as_array().size(), 1);
    EXPECT_EQ(history(sale).back(), "Anulada: se arrepintió (stock devuelto)");
    EXPECT_EQ(shop.value<string>("SELECT status || void_reason FROM payments"), "anuladose arrepintió");
    EXPECT_EQ(shop.value<string>("SELECT reason FROM audit_log ORDER BY id DESC"), "se arrepintió");
    EXPECT_EQ(shop.refused("void_sale", fmt::format(R"({{"uid":"{}","reason":"otra vez"}})", uid)),
              "La venta ya está anulada");
    EXPECT_EQ(shop.refused("void_sale", fmt::format(R"({{"uid":"{}","reason":" "}})", uid)),
              "Escribe el motivo de la anulación: queda en la auditoría");
}

TEST(VoidSale, OnlyWhatWasDispatchedReturns) {
    Shop shop;
    shop.product("Silla", 100, 0, 0, "reservar");
    string uid = shop.draft(Shop::line("Silla", 5, 100));
    auto sale = shop.effect(uid);
    EXPECT_EQ(history(sale).at(2),
              "1 producto queda por despachar: se descuenta del stock al despachar (Inventario → Por despachar)");
    shop.arrives("Silla", 5, 100);
    dispatch(shop, 3000);
    EXPECT_EQ(balance(shop), "2000 a 1000000");
    sale = shop.annul(uid);
    EXPECT_EQ(balance(shop), "5000 a 1000000");
    EXPECT_EQ(shop.call("pending_dispatches").as_array().size(), 0);
    EXPECT_EQ(*(history(sale).end() - 2), "Reservas por despachar liberadas");
}

TEST(VoidSale, ItsGoodsWereThereOnEveryDay) {
    Shop shop;
    shop.product("Pan", 100, 0, 0);
    string warehouse = shop.value<string>("SELECT uid FROM warehouses");
    json::object came{{"product_uid", "Pan"}, {"qty_milli", 20'000}};
    json::object entry{{"warehouse_uid", warehouse}, {"date", "2025-02-28"}, {"lines", json::array{came}}};
    shop.ask("add_stock", {{"input", entry}});
    auto sell = [&](int64_t units, const char* date, const string& more = "") {
        string uid = shop.draft(Shop::line("Pan", units, 100), more, date);
        shop.effect(uid);
        return uid;
    };
    sell(1, "2025-03-01");
    shop.annul(sell(15, "2025-03-05"));
    string mistyped = sell(12, "2025-03-10");
    shop.annul(mistyped);
    sell(2, "2025-03-10", fmt::format(R"(,"replaces_uid":"{}")", mistyped));
    struct {
        const char* date;
        int64_t on_hand_milli, undone_later_milli;  // of what came back only the first may have been away
    } cases[] = {{"2025-02-28", 20'000, 0},      {"2025-03-04", 19'000, 0},      {"2025-03-05", 19'000, 15'000},
                 {"2025-03-09", 19'000, 15'000}, {"2025-03-13", 17'000, 15'000}, {"2025-03-14", 17'000, 0}};
    for (auto& c : cases) {
        auto stock = shop.ask("warehouse_stock", {{"warehouseUid", warehouse}, {"date", c.date}});
        EXPECT_EQ(at(stock, "/0/on_hand_milli") + " " + at(stock, "/0/undone_later_milli"),
                  fmt::format("{} {}", c.on_hand_milli, c.undone_later_milli))
            << c.date;
        json::object line{{"product_uid", "Pan"}, {"qty_milli", c.on_hand_milli}};
        json::object count{{"warehouse_uid", warehouse},
                           {"date", c.date},
                           {"kind", "conteo"},
                           {"reason", "conteo"},
                           {"lines", json::array{line}}};
        EXPECT_EQ(shop.refused("adjust_stock", json::serialize(json::object{{"input", count}})),
                  "Lo contado coincide con el stock registrado: no hay nada que ajustar");
    }
    auto there = shop.ask("product_inventory", {{"uid", "Pan"}});
    string balances;
    for (auto& entry : there.at("kardex").as_array())
        balances += at(entry, "/date") + " " + at(entry, "/balance_milli") + " ";
    EXPECT_EQ(balances, "2025-03-10 17000 2025-03-01 19000 2025-02-28 20000 ");
    EXPECT_EQ(at(there, "/analysis/sold_milli"), "3000");
}

// 10 drills at $100, counted on 12 March. In its last column a case has what the count found in the end.
TEST(VoidSale, ACountIsTheTruthOfItsDay) {
    auto sell = [](Shop& shop, int64_t units, const string& replaced = "", const char* date = "2025-03-10") {
        string uid =
            shop.draft(Shop::line("Taladro", units, 500), fmt::format(R"(,"replaces_uid":"{}")", replaced), date);
        shop.effect(uid);
        return uid;
    };
    auto annul = [](Shop& shop, const string& uid, bool count_holds) {
        string how = fmt::format(R"({{"uid":"{}","reason":"error")", uid);
        shop.call("void_sale", how + fmt::format(R"(,"countHolds":{}}})", count_holds));
    };
    struct {
        const char* what;
        int64_t sold_before, counted;
        function<void(Shop&, const string&)> then;
        int64_t on_hand, that_day, found;
    } cases[] = {
        {"it never happened", 5, 10, [&](Shop& shop, auto& uid) { annul(shop, uid, true); }, 10, 10, 0},
        {"nor did one of more than there was", 50, 9,
         [&](Shop& shop, auto& uid) { shop.arrives("Taladro", 20, 130), annul(shop, uid, true); }, 29, 9, -1},
        {"its goods came back", 5, 6, [&](Shop& shop, auto& uid) { annul(shop, uid, false); }, 11, 6, 1},
        {"other units were sold", 5, 7, [&](Shop& shop, auto& uid) { annul(shop, uid, true), sell(shop, 3, uid); }, 7,
         7, 0},
        {"the same units were sold", 5, 4, [&](Shop& shop, auto& uid) { annul(shop, uid, true), sell(shop, 5, uid); },
         4, 4, -1},
        {"they were sold on the day of the count", 5, 7,
         [&](Shop& shop, auto& uid) { annul(shop, uid, true), sell(shop, 3, uid, "2025-03-12"); }, 7, 7, 0},
        {"one is noted late", 5, 2, [&](Shop& shop, auto&) { sell(shop, 3); }, 2, 2, 0},
        {"it was, and is voided", 5, 2, [&](Shop& shop, auto&) { annul(shop, sell(shop, 3), true); }, 2, 2, -3},
        {"it was of the day after the count", 5, 6,
         [&](Shop& shop, auto& uid) { annul(shop, uid, true), sell(shop, 3, uid, "2025-03-13"); }, 6, 6, -1},
        {"its goods came back, and were sold again", 5, 6,
         [&](Shop& shop, auto& uid) { annul(shop, uid, false), sell(shop, 5, uid); }, 6, 6, 1},
        {"other units were", 5, 6, [&](Shop& shop, auto& uid) { annul(shop, uid, false), sell(shop, 3, uid); }, 8, 6,
         1},
        {"on the day after the count", 5, 6,
         [&](Shop& shop, auto& uid) { annul(shop, uid, false), sell(shop, 5, uid, "2025-03-13"); }, 6, 6, 1},
        {"and once more", 5, 6,
         [&](Shop& shop, auto& uid) {
             annul(shop, uid, false);
             string again = sell(shop, 5, uid);
             annul(shop, again, false), sell(shop, 5, again);
         },
         6, 6, 1},
        {"one is of the day after", 5, 6, [&](Shop& shop, auto&) { sell(shop, 2, "", "2025-03-13"); }, 4, 6, 1},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        Shop shop;
        shop.product("Taladro", 500, 0, 0);
        string warehouse = shop.value<string>("SELECT uid FROM warehouses");
        json::object document{{"warehouse_uid", warehouse}, {"date", "2025-03-01"}};
        document["lines"] =
            json::array{json::object{{"product_uid", "Taladro"}, {"qty_milli", 10'000}, {"unit_cost_minor", 100}}};
        shop.ask("add_stock", {{"input", document}});
        string uid = sell(shop, c.sold_before);
        document.insert({{"kind", "conteo"}, {"reason", "conteo"}});
        document["date"] = "2025-03-12";
        document["lines"] = json::array{json::object{{"product_uid", "Taladro"}, {"qty_milli", c.counted * 1000}}};
        shop.ask("adjust_stock", {{"input", document}});
        EXPECT_EQ(shop.refused("void_sale", fmt::format(R"({{"uid":"{}","reason":"error"}})", uid)),
                  fmt::format("Después contaste Taladro el 12-03-2025\n{}\n{}", c.counted, c.counted + c.sold_before));
        c.then(shop, uid);
        EXPECT_EQ(shop.on_hand("Taladro"), c.on_hand);
        auto day = shop.ask("warehouse_stock", {{"warehouseUid", warehouse}, {"date", "2025-03-12"}});
        EXPECT_EQ(at(day, "/0/on_hand_milli") + " " + at(day, "/0/undone_later_milli"),
                  fmt::format("{} 0", c.that_day * 1000));
        int64_t found = 0;
        for (auto books = shop.call("journal", R"({"from":"2025-03-12","to":"2025-03-12"})");
             auto& entry : books.as_array())
            for (auto& line : entry.at("lines").as_array())
                if (at(entry, "/source_type") == "AJU" && at(line, "/account_code") == "1.1.05")
                    found += line.at("debit_minor").as_int64() - line.at("credit_minor").as_int64();
        EXPECT_EQ(found, c.found * 100);
        EXPECT_EQ(shop.call("dashboard").at("month_stock_losses_minor"), not_below_zero(-c.found * 100));
    }
}

TEST(Counts, WhatLeftBeforeThemIsDispatchedAfterwards) {
    Shop shop;
    shop.product("Silla", 100, 5, 10, "reservar");
    shop.effect(shop.draft(Shop::line("Silla", 4, 100)));
    json::object counted{{"warehouse_uid", shop.value<string>("SELECT uid FROM warehouses")},
                         {"date", "2025-03-14"},
                         {"kind", "conteo"},
                         {"reason", "conteo"},
                         {"lines", json::array{json::object{{"product_uid", "Silla"}, {"qty_milli", 1000}}}}};
    shop.ask("adjust_stock", {{"input", counted}});
    EXPECT_EQ(shop.refused("dispatch_items", R"({"id":1,"qtyMilli":4000,"date":"2025-03-14"})"),
              "No hay stock suficiente de Silla para despachar: registra la compra o la recepción primero");
    shop.call("dispatch_items", R"({"id":1,"qtyMilli":4000,"date":"2025-03-13"})");
    EXPECT_EQ(shop.on_hand("Silla"), 1);
}

TEST(VoidSale, ADraftHasNothingToReturnAndABankLineWaitsAgain) {
    Shop shop;
    shop.product("Silla", 100, 10, 10);
    string draft = shop.draft(Shop::line("Silla", 4, 100)), uid = shop.draft(Shop::line("Silla", 4, 100));
    EXPECT_THAT(history(shop.annul(draft)), ElementsAre("Creada como borrador", "Anulada: se arrepintió"));
    shop.effect(uid);
    shop.db().script(
        "INSERT INTO bank_statements (uid, money_account_id, imported_at) SELECT 'e', id, '' FROM money_accounts;"
        "INSERT INTO bank_statement_lines (uid, statement_id, money_account_id, line_date, description,"
        " amount_minor, fingerprint, status, payment_id, note)"
        " SELECT 'l', 1, money_account_id, '2025-03-14', 'Depósito', 476, 'f', 'conciliado', id, 'n' FROM payments");
    shop.annul(uid);
    EXPECT_EQ(
        shop.value<string>("SELECT status || ifnull(payment_id, '') || ifnull(note, '') FROM bank_statement_lines"),
        "pendientePAG-000001");  // by which it is settled again if that payment is kept
}

TEST(VoidSale, IsMadeAnewOnce) {
    Shop shop;
    shop.product("Mesa", 1000, 5, 400);
    string voided = shop.draft(Shop::line("Mesa", 1, 1000));
    string anew = fmt::format(R"(,"replaces_uid":"{}")", voided);
    auto refused = [&] {
        return shop.refused("save_sale", fmt::format(R"({{"input":{{"doc_type":"VEN","issue_date":"2025-03-10",)"
                                                     R"("lines":[{}]{}}}}})",
                                                     Shop::line("Mesa", 1, 1000), anew));
    };
    EXPECT_EQ(refused(), "Anula la venta antes de registrarla de nuevo");
    shop.annul(voided);
    string second = shop.draft(Shop::line("Mesa", 1, 1000), anew);
    EXPECT_EQ(history(shop.sale(second)).back(), "Toma el lugar de VEN-000001");
    EXPECT_EQ(at(shop.sale(voided), "/replaced_by/0/number"), "VEN-000002");
    EXPECT_EQ(refused(), "VEN-000001 ya se registró de nuevo: es VEN-000002");
    // Unless that was voided as well.
    shop.annul(second);
    shop.draft(Shop::line("Mesa", 1, 1000), anew);
    EXPECT_EQ(at(shop.sale(second), "/replaced_by/0/number"), "VEN-000003");
}

TEST(VoidSale, IsKnownInWhatIsTypedAgain) {
    Shop shop;
    shop.product("Mesa", 1000, 9, 400);
    auto alike = [&](string_view customer, string_view date, int64_t total_minor, string_view product) {
        auto found = shop.ask("voided_sales_alike", {{"customerUid", customer},
                                                     {"date", date},
                                                     {"totalMinor", total_minor},
                                                     {"productUids", json::array{product}}});
        return found.as_array().empty() ? "" : at(found, "/0/number");
    };
    string sold = shop.credit_draft(Shop::line("Mesa", 1, 1000));
    shop.effect(sold, "credito", "", R"("2025-04-10")");
    shop.call("register_payment",
              fmt::format(R"({{"uid":"{}","amountMinor":500,"method":"Cheque","date":"2025-03-12"}})", sold));
    EXPECT_EQ(alike("u-ana", "2025-03-10", 1190, "Mesa"), "");  // it is in force
    shop.annul(sold);
    shop.annul(shop.credit_draft(Shop::line("Mesa", 1, 1000)));  // a draft never counted
    EXPECT_EQ(alike("u-ana", "2025-03-10", 1, "Mesa"), "VEN-000001");
    EXPECT_EQ(alike("u-ana", "2025-03-10", 1190, "Silla"), "VEN-000001");
    EXPECT_EQ(alike("u-ana", "2025-03-10", 1, "Silla"), "");
    EXPECT_EQ(alike("u-ana", "2025-03-11", 1190, "Mesa"), "");
    EXPECT_EQ(alike("u-luis", "2025-03-10", 1190, "Mesa"), "");

    string anew =
        shop.draft(Shop::line("Mesa", 2, 1000), fmt::format(R"(,"customer_uid":"u-ana","replaces_uid":"{}")", sold));
    EXPECT_EQ(at(shop.sale(anew), "/paid_before/0/amount_minor"), "500");
    EXPECT_EQ(alike("u-ana", "2025-03-10", 1190, "Mesa"), "");
}

TEST(VoidSale, ItsPaymentsGoWithTheOneInItsPlace) {
    Shop shop;
    shop.product("Mesa", 1000, 99, 400);
    string sale = shop.credit_draft(Shop::line("Mesa", 4, 1000));
    shop.effect(sale, "credito", "", R"("2025-04-10")");
    for (int64_t amount : {1000, 3000}) shop.collect(sale, amount);
    auto correct = [&](int units) {
        shop.annul(sale);
        sale = shop.draft(Shop::line("Mesa", units, 1000),
                          fmt::format(R"(,"customer_uid":"u-ana","replaces_uid":"{}")", sale));
    };
    auto effect = [&](string_view mode, int64_t kept) {
        auto args = json::parse(shop.effecting(sale, mode, "Efectivo", R"("2025-04-10")"));
        args.at("input").as_object()["keeps_minor"] = kept;
        return json::serialize(args);
    };
    // What is told: the state, what it needed, and each payment.
    auto effected = [&](string_view mode, int64_t kept) {
        auto now = shop.call("effect_sale", effect(mode, kept));
        string told = at(now, "/payment_state") + " " + at(now, "/paid_minor") + ":";
        for (auto& payment : now.at("payments").as_array())
            told += " " + at(payment, "/method") + " " + at(payment, "/amount_minor");
        return told;
    };
    correct(5);
    correct(6);  // a draft that never counted has nothing of its own
    EXPECT_EQ(shop.refused("effect_sale", effect("credito", 4001)),
              "Lo pagado por el documento anulado era menos que $4.001");
    EXPECT_EQ(effected("credito", 4000), "abonada 4000: Transferencia 1000 Transferencia 3000");
    correct(4);
    EXPECT_EQ(effected("contado", 4000), "pagada 4760: Transferencia 1000 Transferencia 3000 Efectivo 760");
    correct(2);  // the customer has paid more, unless that was mistyped too
    EXPECT_EQ(effected("credito", 4760), "pagada 2380: Transferencia 1000 Transferencia 3000 Efectivo 760");
    EXPECT_EQ(shop.value<int64_t>("SELECT sum(amount_minor) FROM valid_payments"), 4760);
    correct(2);
    EXPECT_EQ(effected("contado", 2380), "pagada 2380: Transferencia 1000 Transferencia 1380");
    correct(1);
    EXPECT_EQ(effected("contado", 0), "pagada 1190: Efectivo 1190");
}

TEST(VoidSale, WhatWasPaidOnItsOwnDayFollowsTheDayOfTheOneInItsPlace) {
    Shop shop;
    shop.product("Mesa", 1000, 99, 400);
    string sale = shop.credit_draft(Shop::line("Mesa", 4, 1000));
    shop.effect(sale, "credito", "", R"("2025-04-10")");
    for (const char* day : {"2025-03-10", "2025-03-12"})
        shop.call("register_payment",
                  fmt::format(R"({{"uid":"{}","amountMinor":500,"method":"Cheque","date":"{}"}})", sale, day));
    shop.annul(sale);
    sale = shop.draft(Shop::line("Mesa", 4, 1000), fmt::format(R"(,"customer_uid":"u-ana","replaces_uid":"{}")", sale));
    auto effect = json::parse(shop.effecting(sale, "credito", "", R"("2026-04-10")"));
    effect.at("input").as_object()["keeps_minor"] = 1000;
    effect.at("input").as_object()["issue_date"] = "2026-03-10";
    auto now = shop.call("effect_sale", json::serialize(effect));
    EXPECT_EQ(at(now, "/payments/0/date") + " " + at(now, "/payments/1/date"), "2025-03-12 2026-03-10");
}

TEST(VoidSale, OnePaymentAloneIsOwedAgain) {
    Shop shop;
    shop.product("Mesa", 1000, 99, 400);
    string sale = shop.credit_draft(Shop::line("Mesa", 4, 1000));
    shop.effect(sale, "credito", "", R"("2025-04-10")");
    shop.call("set_documentation_not_applicable", Shop::of(sale));
    shop.collect(sale, 1000);
    shop.collect(sale, 3760);
    auto undo = [&](string_view number, string_view reason = "el cheque rebotó") {
        return fmt::format(R"({{"uid":"{}","number":"{}","reason":"{}"}})", sale, number, reason);
    };
    auto told = [&](const json::value& now) {
        string all = states(now) + " " + at(now, "/paid_minor") + ":";
        for (auto& payment : now.at("payments").as_array()) all += " " + at(payment, "/number");
        return all + " " + at(shop.call("money_overview"), "/receivable_minor") + " owed, " +
               at(shop.call("money_accounts"), "/0/balance_minor") + " there";
    };
    EXPECT_EQ(told(shop.sale(sale)), "cerrada pagada no_aplica 4760: PAG-000001 PAG-000002 0 owed, 4760 there");
    EXPECT_EQ(shop.refused("void_sale_payment", undo("PAG-000002", " ")), "Escribe el motivo de la anulación");
    auto bounced = shop.call("void_sale_payment", undo("PAG-000002"));
    EXPECT_EQ(told(bounced), "efectuada abonada no_aplica 1000: PAG-000001 3760 owed, 1000 there");
    EXPECT_EQ(history(bounced).back(), "Pago de $3.760 anulado (Transferencia) · PAG-000002: el cheque rebotó");
    EXPECT_EQ(shop.refused("void_sale_payment", undo("PAG-000002")), "No se encontró ese pago");
    EXPECT_EQ(told(shop.collect(sale, 3760)),
              "cerrada pagada no_aplica 4760: PAG-000001 PAG-000003 0 owed, 4760 there");

    // Typed again, the sale keeps what was paid for it, and not what had bounced before.
    shop.annul(sale);
    EXPECT_EQ(shop.refused("void_sale_payment", undo("PAG-000001")), "No se encontró ese pago");
    sale = shop.draft(Shop::line("Mesa", 2, 1000), fmt::format(R"(,"customer_uid":"u-ana","replaces_uid":"{}")", sale));
    EXPECT_EQ(shop.sale(sale).at("paid_before").as_array().size(), 2);
    auto effect = json::parse(shop.effecting(sale, "credito", "", R"("2025-04-10")"));
    effect.at("input").as_object()["keeps_minor"] = 4760;
    EXPECT_EQ(told(shop.call("effect_sale", json::serialize(effect))),
              "efectuada pagada pendiente 2380: PAG-000004 PAG-000005 0 owed, 4760 there");
    // What the second had paid beyond the sale settles what the first no longer does, and the other way round.
    EXPECT_EQ(told(shop.call("void_sale_payment", undo("PAG-000004"))),
              "efectuada pagada pendiente 2380: PAG-000005 0 owed, 3760 there");
    EXPECT_EQ(told(shop.call("void_sale_payment", undo("PAG-000005"))),
              "efectuada sin_pago pendiente 0: 2380 owed, 0 there");
}

TEST(Dispatch, OldestReservationsAreCoveredFirst) {
    Shop shop;
    shop.product("Silla", 100, 7, 10, "reservar");
    string first = shop.draft(Shop::line("Silla", 5, 100)), second = shop.draft(Shop::line("Silla", 4, 100));
    shop.effect(first);
    shop.effect(second);
    auto figures = [](const json::value& row) {
        return at(row, "/reserved_milli") + " " + at(row, "/missing_milli") + " " + at(row, "/on_hand_milli");
    };
    auto rows = shop.call("pending_dispatches");
    EXPECT_EQ(figures(rows.at(0)), "5000 0 7000");
    EXPECT_EQ(figures(rows.at(1)), "2000 2000 7000");
    EXPECT_EQ(figures(shop.sale(second).at("dispatch").at(0)), "2000 2000 7000");

    rows = dispatch(shop, 1500);
    EXPECT_EQ(at(rows, "/0/pending_milli"), "3500");
    EXPECT_EQ(history(shop.sale(first)).back(), "Despachado 1,5 un de Silla; quedan 3,5 por despachar");
    EXPECT_THAT(shop.refused("dispatch_items", R"({"id":1,"qtyMilli":1500,"seenMilli":5000})"),
                testing::HasSubstr("era 5 y ahora es 3,5"));
    EXPECT_EQ(dispatch(shop, 3500).as_array().size(), 1);
    EXPECT_EQ(history(shop.sale(first)).back(), "Despachado 3,5 un de Silla (completo)");
    EXPECT_EQ(shop.refused("dispatch_items", R"({"id":1,"qtyMilli":1000,"date":null})"),
              "No se encontró el pedido por despachar");
    EXPECT_EQ(shop.refused("dispatch_items", R"({"id":2,"qtyMilli":4000,"date":null})"),
              "No hay stock suficiente de Silla para despachar: registra la compra o la recepción primero");
}

TEST(Void, ReopensTheAccountAndTheWarehouseThatItTouches) {
    Shop shop;
    shop.product("pan", 1000, 1, 400);
    string sale = shop.draft(Shop::line("pan", 1, 1000));
    shop.effect(sale);
    auto accounts = shop.call("create_money_account", R"({"input":{"kind":"banco","name":"Banco","opening_minor":0}})");
    shop.call("transfer_money",
              fmt::format(R"({{"input":{{"from_uid":"{}","to_uid":"{}","date":"2025-03-14","amount_minor":1190}}}})",
                          at(accounts, "/0/uid"), at(accounts, "/1/uid")));
    shop.call("archive_money_account", Shop::of(at(accounts, "/0/uid")));
    auto warehouses = shop.call("create_warehouse", R"({"name":"Nueva"})");
    shop.call("set_default_warehouse", Shop::of(at(warehouses, "/1/uid")));
    shop.call("archive_warehouse", Shop::of(at(warehouses, "/0/uid")));

    shop.annul(sale);
    auto till = shop.call("money_accounts").at(0), old = shop.call("warehouses").at(1);
    EXPECT_EQ(at(till, "/name") + " " + at(till, "/archived") + " " + at(till, "/balance_minor"), "Caja false -1190");
    EXPECT_EQ(at(old, "/code") + " " + at(old, "/archived") + " " + at(old, "/stock_value_minor"), "B1 false 400");
}

}  // namespace
}  // namespace orvane
