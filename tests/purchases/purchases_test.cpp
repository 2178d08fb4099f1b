#include "support.hpp"

namespace orvane {
namespace {

// A supplier with 30 days to pay, and a product that keeps stock.
struct Shop : TestBusiness {
    string supplier =
        at(call("add_supplier", R"({"input":{"name":"Distribuidora Sur","payment_terms_days":30}})"), "/uid");
    string flour = "harina";

    Shop() {
        call("update_business", R"({"patch":{"tax_enabled":true,"tax_rate_user_ppm":190000}})");
        db().script("INSERT INTO products (uid, name, created_at) VALUES ('harina', 'Harina', '')");
    }
    string line(int64_t qty_milli, int64_t cost) const {
        return fmt::format(
            R"({{"product_uid":"harina","description":"Harina","qty_milli":{},"unit_cost_minor":{},"taxable":true}})",
            qty_milli, cost);
    }
    string purchase(string_view lines, string_view more = R"("receive_stock":true)") const {
        return fmt::format(R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-10","lines":[{}],{}}}}})", supplier,
                           lines, more);
    }
    string stock() { return value<string>("SELECT on_hand_milli || ' a ' || avg_cost_e4 FROM stock_balances"); }
    string notes(const json::value& record) {
        string all;
        for (auto& entry : record.at("timeline").as_array()) all += at(entry, "/text") + "\n";
        return all;
    }
    int64_t rows(string_view table) { return value<int64_t>(fmt::format("SELECT count(*) FROM {}", table)); }
};

string with_uid(const json::value& record, string_view more = "") {
    return fmt::format(R"({{"uid":"{}"{}}})", at(record, "/uid"), more);
}

TEST(Purchases, GoodsDebtAndInstalmentsFollowTheDocument) {
    Shop shop;
    auto purchase = shop.call(
        "register_purchase",
        shop.purchase(shop.line(5000, 1200), R"("receive_stock":true,"doc_kind":"Factura","doc_number":" 1234 ")"));
    EXPECT_EQ(at(purchase, "/number") + " " + at(purchase, "/total_minor") + " " + at(purchase, "/due_date") + " " +
                  at(purchase, "/received_stock"),
              "COM-000001 7140 2025-04-09 true");
    EXPECT_EQ(shop.stock(), "5000 a 12000000");
    EXPECT_EQ(
        shop.notes(purchase),
        "Registrado Factura Nº 1234\nMercadería ingresada a bodega (REC-000001): stock y costo promedio actualizados\n"
        "Queda en Dinero que debes (vence 2025-04-09)\n");
    EXPECT_EQ(shop.refused("register_purchase",
                           shop.purchase(shop.line(1000, 1),
                                         R"("receive_stock":false,"doc_kind":"Factura","doc_number":"01234")")),
              "Ya registraste ese documento de este proveedor");

    auto pay = [&](int64_t amount) {
        return with_uid(purchase,
                        fmt::format(R"(,"amountMinor":{},"method":"Transferencia","date":"2025-03-12")", amount));
    };
    EXPECT_EQ(at(shop.call("pay_purchase", pay(7000)), "/payment_state"), "abonada");
    EXPECT_EQ(shop.refused("pay_purchase", pay(141)),
              "El pago supera el saldo pendiente: anota lo que pagaste de más como traspaso hacia «Pagos de más a"
              " proveedores»");
    for (auto [command, more] : {std::pair("pay_purchase", R"("amountMinor":140,"method":"","date":"2025-03-12")"),
                                 std::pair("void_purchase", R"("reason":"mal digitado")")})
        EXPECT_EQ(shop.refused(command, with_uid(purchase, fmt::format(R"(,"seenMinor":7140,{})", more))),
                  "El saldo cambió mientras tenías esto abierto: era $7.140 y ahora es $140. Revisa qué se registró y"
                  " confirma de nuevo");
    auto paid = shop.call("pay_purchase", pay(140));
    EXPECT_EQ(at(paid, "/payment_state") + " " + at(paid, "/payments/1/method"), "pagada Transferencia");
    EXPECT_EQ(shop.value<string>("SELECT status FROM payables"), "pagada");
}

TEST(Purchases, WithoutGoodsTheReceiptIsVoid) {
    Shop shop;
    auto purchase =
        shop.call("register_purchase",
                  shop.purchase(R"({"description":"Aseo","qty_milli":1000,"unit_cost_minor":0,"taxable":false})",
                                R"("receive_stock":true,"paid_method":"efectivo")"));
    EXPECT_EQ(at(purchase, "/received_stock") + " " + at(purchase, "/payment_state") + " " + shop.notes(purchase),
              "false pagada Registrado\n");
    EXPECT_EQ(shop.value<string>("SELECT number || status FROM receipts"), "REC-000001anulada");
    EXPECT_EQ(shop.rows("stock_movements") + shop.rows("payables") + shop.rows("payments"), 0);
}

TEST(Purchases, FreeTextBecomesProductsTogetherWithItsPurchaseOrNotAtAll) {
    Shop shop;
    auto typed = [](string_view name, int64_t cost, bool taxable = true) {
        return fmt::format(R"({{"description":"{}","qty_milli":2000,"unit_cost_minor":{},"taxable":{},)"
                           R"("creates_product":true}})",
                           name, cost, taxable);
    };
    string lines = typed("Néctar", 600) + "," + typed("Harina", 900) + "," + typed(" Néctar ", 0);
    shop.refused("register_purchase", shop.purchase(lines + "," + shop.line(0, 1)));
    EXPECT_EQ(shop.rows("products"), 1);
    shop.call("register_purchase", shop.purchase(lines));
    EXPECT_EQ(shop.value<string>("SELECT group_concat(p.name || ' ' || s.on_hand_milli || ' a ' || s.avg_cost_e4, ', ')"
                                 " FROM products p JOIN stock_balances s ON s.product_id = p.id ORDER BY p.id"),
              "Harina 2000 a 9000000, Néctar 4000 a 3000000");
    // The prices of a boleta hold their VAT, which makes nothing exempt.
    shop.call("register_purchase",
              shop.purchase(typed("Té", 1190, false), R"("receive_stock":true,"doc_kind":"Boleta")"));
    EXPECT_EQ(shop.value<int64_t>("SELECT taxable FROM products WHERE name = 'Té'"), 1);
}

TEST(Purchases, VoidingUndoesStockAndPaymentsAndFreesTheNumber) {
    Shop shop;
    shop.call("register_purchase", shop.purchase(shop.line(3000, 1000)));
    string wrong = shop.purchase(
        shop.line(5000, 1200), R"("receive_stock":true,"doc_kind":"Factura","doc_number":"7","due_date":"2025-03-20",)"
                               R"("paid_method":"efectivo","paid_on":"2025-03-12")");
    auto purchase = shop.call("register_purchase", wrong);
    EXPECT_EQ(at(purchase, "/payments/0/date"), "2025-03-12");
    EXPECT_EQ(at(purchase, "/due_date") + " " + at(purchase, "/payment_state"), "2025-03-20 pagada");
    EXPECT_EQ(shop.refused("void_purchase", with_uid(purchase, R"(,"reason":"  ")")),
              "Escribe el motivo de la anulación");

    auto voided = shop.call("void_purchase", with_uid(purchase, R"(,"reason":"precio malo")"));
    EXPECT_EQ(shop.stock(), "3000 a 10000000");
    EXPECT_EQ(at(voided, "/doc_number") + " " + at(voided, "/payments/0/number"), "7 (anulado COM-000002) EGR-000001");
    EXPECT_EQ(shop.value<string>("SELECT status || void_reason FROM payments"), "anuladoCompra anulada: precio malo");
    EXPECT_EQ(shop.refused("void_purchase", with_uid(purchase, R"(,"reason":"otra vez")")),
              "El documento ya está anulado");
    shop.call("register_purchase", wrong);
}

TEST(Purchases, TakesThePlaceOfAVoidedOneWhenItsUserSaysSo) {
    Shop shop;
    auto buy = [&](int number, const json::value* replaced = nullptr) {
        return shop.call("register_purchase",
                         shop.purchase(shop.line(5000, 1200),
                                       fmt::format(R"("receive_stock":true,"confirmed":true,"doc_kind":"Factura",)"
                                                   R"("doc_number":"{}","replaces_uid":"{}")",
                                                   number, replaced ? at(*replaced, "/uid") : "")));
    };
    auto alike = [&](const string& date, int64_t total_minor, const string& product, const string& number = "") {
        auto found = shop.call("voided_alike", fmt::format(R"({{"supplierUid":"{}","date":"{}","totalMinor":{},)"
                                                           R"("productUids":["{}"],"docNumber":"{}"}})",
                                                           shop.supplier, date, total_minor, product, number));
        return found.as_array().empty() ? "" : at(found, "/0/number");
    };
    auto wrong = buy(17);
    string day = at(wrong, "/issue_date");
    EXPECT_EQ(alike(day, 7140, "harina"), "");
    shop.call("void_purchase", with_uid(wrong, R"(,"reason":"Número mal digitado")"));
    EXPECT_EQ(alike(day, 7140, "") + alike(day, 1, "harina"), "COM-000001COM-000001");
    EXPECT_EQ(alike(day, 1, "") + alike("2025-03-01", 7140, "harina"), "");
    EXPECT_EQ(alike("2025-03-01", 1, "", " 17"), "COM-000001");

    auto other = buy(70);  // of the same day, with the same goods
    EXPECT_THAT(shop.notes(other), testing::Not(testing::HasSubstr("Toma el lugar")));
    auto right = buy(71, &wrong);
    EXPECT_THAT(shop.notes(right), testing::HasSubstr("Toma el lugar de COM-000001\n"));
    EXPECT_EQ(at(shop.call("purchase", with_uid(wrong)), "/replaced_by/0/number"), "COM-000003");
    EXPECT_EQ(alike(day, 7140, "harina"), "");
}

TEST(Purchases, KeepsWhatWasPaidForTheVoidedOne) {
    Shop shop;
    auto corrected = [&](int64_t qty_milli, const json::value& replaced, int64_t kept) {
        return shop.purchase(
            shop.line(qty_milli, 1000),
            fmt::format(R"("receive_stock":true,"confirmed":true,"replaces_uid":"{}","keeps_minor":{},)"
                        R"("doc_kind":"Factura","doc_number":"7")",
                        replaced.is_null() ? "" : at(replaced, "/uid"), kept));
    };
    auto buy = [&](int64_t qty_milli, const json::value& replaced, int64_t kept) {
        return shop.call("register_purchase", corrected(qty_milli, replaced, kept));
    };
    auto wrong = buy(5000, {}, 0);
    for (auto [amount, method] : {std::pair(1000, "Transferencia"), std::pair(3000, "Efectivo")})
        shop.call("pay_purchase", with_uid(wrong, fmt::format(R"(,"amountMinor":{},"method":"{}","date":"2025-03-1{}")",
                                                              amount, method, amount / 1000)));
    auto paid = [&](int64_t qty_milli, int64_t kept) {
        wrong = shop.call("void_purchase", with_uid(wrong, R"(,"reason":"mal digitada")"));
        wrong = buy(qty_milli, wrong, kept);
        string told = at(wrong, "/payment_state") + " " + at(wrong, "/paid_minor");
        for (auto& payment : wrong.at("payments").as_array())
            told += " " + at(payment, "/date") + " " + at(payment, "/method") + " " + at(payment, "/amount_minor");
        return told + shop.value<string>("SELECT ' ' || sum(amount_minor) FROM valid_payments");
    };
    EXPECT_EQ(paid(6000, 4000), "abonada 4000 2025-03-11 Transferencia 1000 2025-03-13 Efectivo 3000 4000");
    // What he really paid beyond it stays paid, also when he corrects it again.
    EXPECT_EQ(paid(2000, 4000), "pagada 2380 2025-03-11 Transferencia 1000 2025-03-13 Efectivo 3000 4000");
    EXPECT_EQ(at(shop.call("money_overview"), "/payable_minor"), "0");
    EXPECT_EQ(paid(500, 4000), "pagada 595 2025-03-11 Transferencia 1000 2025-03-13 Efectivo 3000 4000");
    EXPECT_EQ(paid(5000, 4000), "abonada 4000 2025-03-11 Transferencia 1000 2025-03-13 Efectivo 3000 4000");
    // Or he had mistyped the payment too.
    EXPECT_EQ(paid(2000, 2380), "pagada 2380 2025-03-11 Transferencia 1000 2025-03-13 Efectivo 1380 2380");
    auto undo = [&](const char* payment) {
        return with_uid(wrong, fmt::format(R"(,"reason":"no era de él","number":"{}")", at(wrong, payment)));
    };
    wrong = shop.call("void_purchase_payment", undo("/payments/0/number"));
    EXPECT_EQ(at(wrong, "/payment_state") + " " + at(wrong, "/paid_minor"), "abonada 1380");
    EXPECT_EQ(paid(2000, 1380), "abonada 1380 2025-03-13 Efectivo 1380 1380");
    shop.call("pay_purchase", with_uid(wrong, R"(,"amountMinor":1000,"method":"Efectivo","date":"2025-03-13")"));
    EXPECT_EQ(shop.value<int64_t>("SELECT count(*) FROM payables WHERE status = 'pagada'"), 1);
    wrong = shop.call("void_purchase", with_uid(wrong, R"(,"reason":"mal digitada")"));
    EXPECT_EQ(shop.refused("register_purchase", corrected(2000, wrong, 2381)),
              "Lo pagado por el documento anulado era menos que $2.381");
    EXPECT_EQ(shop.refused("register_purchase", corrected(1, wrong, 2380)),
              "El total es muy pequeño para conservar lo pagado");
    EXPECT_EQ(at(buy(2000, wrong, 0), "/payment_state"), "sin_pago");
}

TEST(Purchases, WhatWasPaidBeyondAPurchaseComesBackOnceOrPaysAnother) {
    Shop shop;
    auto buy = [&](int64_t qty_milli, const string& day, const string& more) {
        string input = shop.purchase(shop.line(qty_milli, 1000), R"("receive_stock":true,"confirmed":true,)" + more);
        return shop.call("register_purchase", input.replace(input.find("2025-03-10"), 10, day));
    };
    auto wrong = buy(5000, "2025-03-10", R"("paid_method":"Transferencia")");  // $5.950
    auto corrected = [&](int64_t qty_milli, const string& day, int64_t kept) {
        shop.call("void_purchase", with_uid(wrong, R"(,"reason":"mal digitada")"));
        wrong = buy(qty_milli, day, fmt::format(R"("replaces_uid":"{}","keeps_minor":{})", at(wrong, "/uid"), kept));
        return fmt::format("{} {} {} {}", at(wrong, "/payments/0/date"), at(wrong, "/payment_state"),
                           at(wrong, "/paid_minor"), at(wrong, "/beyond/left_minor"));
    };
    auto balance = [&] {
        string told;
        auto accounts = shop.call("money_accounts");
        for (auto& account : accounts.as_array())
            told += at(account, "/name") + " " + at(account, "/balance_minor") + " ";
        return told;
    };
    EXPECT_EQ(corrected(4000, "2025-03-08", 5950), "2025-03-08 pagada 4760 1190");
    EXPECT_EQ(balance(), "Caja -5950 Pagos de más a proveedores 1190 ");
    string till = at(shop.call("money_accounts"), "/0/uid");
    auto give_back = [&](int64_t amount, const string& party) {
        shop.call(
            "transfer_money",
            fmt::format(R"({{"input":{{"from_uid":"Pagos de más a proveedores","to_uid":"{}","date":"2025-03-09",)"
                        R"("amount_minor":{}{}}}}})",
                        till, amount, party));
    };
    give_back(690, fmt::format(R"(,"party_uid":"{}")", shop.supplier));
    auto now = shop.call("purchase", with_uid(wrong));
    EXPECT_EQ(at(now, "/beyond/left_minor") + " " + at(now, "/beyond/given_back/0/date"), "500 2025-03-09");
    // The rest pays for another one.
    auto next = buy(1000, "2025-03-09", R"("doc_kind":"Factura","doc_number":"8")");
    string beyond = shop.value<string>("SELECT uid FROM money_accounts ORDER BY id DESC");
    auto from_there = [&](int64_t amount) {
        return with_uid(next, fmt::format(R"(,"amountMinor":{},"method":"Otro","date":"2025-03-09","accountUid":"{}")",
                                          amount, beyond));
    };
    EXPECT_THAT(shop.refused("pay_purchase", from_there(501)), testing::HasSubstr("quedan $500"));
    shop.call("pay_purchase", from_there(500));
    EXPECT_EQ(balance(), "Caja -5260 Pagos de más a proveedores 0 ");
    EXPECT_EQ(corrected(4000, "2025-03-08", 5950), "2025-03-08 pagada 4760 0");
    EXPECT_EQ(corrected(5000, "2025-03-08", 5950), "2025-03-08 abonada 4760 0");
    EXPECT_EQ(balance(), "Caja -5260 Pagos de más a proveedores 0 ");
    // It is no matter of another purchase, if this one never comes again.
    shop.call("void_purchase", with_uid(wrong, R"(,"reason":"era de otro local")"));
    wrong = buy(2000, "2025-03-09", R"("paid_method":"Transferencia")");
    EXPECT_EQ(corrected(3000, "2025-03-09", 2380), "2025-03-09 abonada 2380 0");
}

TEST(Purchases, AnInvoiceTakesThePlaceOfItsGuide) {
    Shop shop;
    auto guide = shop.call("register_purchase",
                           shop.purchase(shop.line(5000, 1000), R"("receive_stock":true,"doc_kind":"Guía de despacho",)"
                                                                R"("doc_number":"771","paid_method":"efectivo")"));
    auto credit = [&] { return shop.value<int64_t>("SELECT sum(credit_minor) FROM counted_purchases"); };
    EXPECT_EQ(credit(), 0);
    EXPECT_EQ(shop.value<int64_t>("SELECT total_minor - goods_minor FROM counted_purchases"), 0);  // nor is it a cost
    string invoice = R"("receive_stock":false,"doc_kind":"Factura","doc_number":"3355")";
    EXPECT_EQ(shop.refused("register_purchase", shop.purchase(shop.line(5000, 1100), invoice)),
              "Si es la factura de la guía de despacho 771 (COM-000001), regístrala desde esa"
              " guía");
    auto in_its_place = [&](int64_t qty_milli) {
        return fmt::format(
            R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-31","replaces_uid":"{}","lines":[{}],)"
            "{}}}}}",
            shop.supplier, at(guide, "/uid"), shop.line(qty_milli, 1100), invoice);
    };
    EXPECT_EQ(shop.refused("register_purchase", in_its_place(4000)),
              "Con la guía entraron 5 de Harina, y con esta factura quedan 4");
    auto registered = shop.call("register_purchase", in_its_place(5000));
    EXPECT_EQ(at(registered, "/received_stock") + " " + at(registered, "/paid_minor") + " " + shop.stock(),
              "true 0 5000 a 11000000");
    EXPECT_EQ(credit(), 1045);
    EXPECT_EQ(shop.value<int64_t>("SELECT sum(amount_minor) FROM payables WHERE status <> 'anulada'"), 6545);
    auto replaced = shop.call("purchase", with_uid(guide));
    EXPECT_EQ(at(replaced, "/void_reason") + " " + at(replaced, "/replaced_by/0/number"),
              "Reemplazada por Factura 3355 COM-000002");
    auto kardex = shop.call("product_inventory", R"({"uid":"harina"})").at("kardex");
    EXPECT_EQ(std::to_string(kardex.as_array().size()) + " " + at(kardex, "/0/date"), "1 2025-03-10");
    EXPECT_EQ(shop.refused("register_purchase", shop.purchase(shop.line(1000, 1000),
                                                              fmt::format(R"("receive_stock":true,"replaces_uid":"{}")",
                                                                          at(registered, "/uid")))),
              "Anula el documento antes de registrarlo de nuevo");
}

TEST(Purchases, WhatIsProbablyASlipIsAskedAboutOnce) {
    Shop shop;
    shop.db().script(
        "INSERT INTO products (uid, name, price_minor, created_at) VALUES ('taladro', 'Taladro', 46210, '')");
    string drill = R"({"product_uid":"taladro","description":"Levadura","qty_milli":1000,"unit_cost_minor":314500,)"
                   R"("taxable":true})";
    shop.call("register_purchase", shop.purchase(shop.line(2000, 1000)));
    struct Case {
        string args, doubt;
    };
    string costs =
        "«Levadura» entra al stock de Taladro: si es otro producto, elígelo o créalo en su línea; además, anotas"
        " Harina a $10.000, y hasta ahora te costaba $1.000; además, anotas Taladro a $314.500, y lo vendes a $46.210"
        " sin IVA";
    string untaxed =
        R"({"product_uid":"harina","description":" HARINA","qty_milli":1000,"unit_cost_minor":1000,"taxable":false})";
    for (auto& [args, doubt] : vector<Case>{
             {shop.purchase(shop.line(2000, 1000)),
              "Ya registraste COM-000001 de este proveedor, con el mismo día y total"},
             {shop.purchase(shop.line(1000, 10000) + "," + drill), costs},
             {shop.purchase(shop.line(1000, 100)), "Anotas Harina a $100, y hasta ahora te costaba $1.000"},
             {shop.purchase(shop.line(1000, 1190)),
              "Anotas Harina a $1.190, que son los $1.000 de antes más IVA: si ya lo trae, marca «Los costos incluyen"
              " IVA»"},
             {shop.purchase(untaxed, R"("receive_stock":true,"doc_kind":"Factura")"),
              "Esta factura queda sin IVA, y pierdes su crédito fiscal: marca el IVA de sus líneas y, si sus costos ya"
              " lo traen, «Los costos incluyen IVA». Si es exenta, elige «Factura exenta»"},
         })
        EXPECT_EQ(shop.refused("register_purchase", args), doubt);
    shop.call("register_purchase", shop.purchase(shop.line(2000, 1000), R"("receive_stock":true,"confirmed":true)"));
    shop.call("register_purchase", shop.purchase(shop.line(2000, 1900)));
    shop.call("register_purchase", shop.purchase(untaxed, R"("receive_stock":true,"doc_kind":"Factura exenta")"));
    EXPECT_THAT(shop.refused("save_purchase_order", shop.purchase(drill)), testing::StartsWith("«Levadura» entra al"));
    shop.call("save_purchase_order", shop.purchase(drill, R"("confirmed":true)"));
}

TEST(Purchases, CostsWithVatComeToThePaperAndToTheStockToThePeso) {
    Shop shop;
    string cola = R"({"product_uid":"harina","description":"Harina","qty_milli":36000,"unit_cost_minor":0,)"
                  R"("gross_cost_minor":1349,"taxable":true})";
    auto told = [](const json::value& document) {
        return at(document, "/totals/net_minor") + " " + at(document, "/totals/tax_minor") + " " +
               at(document, "/total_minor") + " " + at(document, "/lines/0/unit_cost_minor") + " " +
               at(document, "/lines/0/gross_cost_minor");
    };
    EXPECT_EQ(told(shop.call("register_purchase", shop.purchase(cola))), "40810 7754 48564 1134 1349");
    EXPECT_EQ(shop.stock(), "36000 a 11336111");

    auto order = shop.call("save_purchase_order", shop.purchase(cola));
    EXPECT_EQ(told(order), "40810 7754 48564 1134 1349");
    shop.call("issue_purchase_order", with_uid(order));
    shop.call("receive_purchase_order", with_uid(order, R"(,"lines":[],"date":"2025-03-11")"));
    shop.call("register_purchase",
              shop.purchase(
                  cola, fmt::format(R"("receive_stock":false,"confirmed":true,"order_uid":"{}")", at(order, "/uid"))));
    EXPECT_EQ(shop.stock(), "72000 a 11336111");
}

TEST(Purchases, ACountHoldsWhateverIsNotedOfTheDaysBefore) {
    Shop shop;
    auto buying = [&](int64_t qty_milli, const string& more) {
        return shop.purchase(shop.line(qty_milli, 1000), R"("receive_stock":true,"confirmed":true,)" + more);
    };
    auto buy = [&](int64_t qty_milli, const string& more) {
        return shop.call("register_purchase", buying(qty_milli, more));
    };
    auto annul = [&](const json::value& purchase, bool count_holds) {
        shop.call("void_purchase",
                  with_uid(purchase, fmt::format(R"(,"reason":"eran 10","countHolds":{})", count_holds)));
    };
    auto wrong = buy(100'000, R"("notes":null)");
    string warehouse = shop.value<string>("SELECT uid FROM warehouses");
    shop.call("adjust_stock",
              fmt::format(R"({{"input":{{"warehouse_uid":"{}","date":"2025-03-14","kind":"conteo",)"
                          R"("reason":"Conteo","lines":[{{"product_uid":"harina","qty_milli":6000}}]}}}})",
                          warehouse));
    shop.call("void_purchase", with_uid(wrong, R"(,"reason":"eran 10")"));  // 94 less than nothing are on no shelf
    EXPECT_EQ(shop.stock(), "6000 a 0");
    auto right = buy(10'000, fmt::format(R"("replaces_uid":"{}")", at(wrong, "/uid")));
    EXPECT_EQ(shop.stock(), "6000 a 10000000");
    auto kardex = shop.call("product_inventory", R"({"uid":"harina"})").at("kardex");
    EXPECT_EQ(at(kardex.as_array().back(), "/balance_milli"), "10000");

    // Its document is older than the count. Its goods need not be.
    EXPECT_EQ(shop.refused("register_purchase", buying(3000, R"("notes":null)")),
              "Después contaste Harina el 14-03-2025\n6\n9");
    buy(3000, R"("count_holds":true)");
    EXPECT_EQ(shop.stock(), "6000 a 10000000");
    auto later = buy(3000, R"("count_holds":false)");
    EXPECT_EQ(shop.stock(), "9000 a 10000000");
    shop.call("void_purchase", with_uid(later, R"(,"reason":"error")"));
    buy(2000, fmt::format(R"("replaces_uid":"{}")", at(later, "/uid")));
    EXPECT_EQ(shop.stock(), "8000 a 10000000");
    annul(right, false);  // sent back
    EXPECT_EQ(shop.stock(), "-2000 a 10000000");
}

// 8 on the shelf, 10 more bought on 10 March, and 18 counted on the 12th.
TEST(Purchases, WhatIsRegisteredAnewIsOnTheShelfAsTheUserSaid) {
    struct {
        bool count_holds;
        int64_t units;
        const char* date;
        int64_t on_hand;
        bool counts_known = true;  // not to earlier versions, which asked nothing
    } cases[] = {
        {true, 10, "2025-03-10", 18},  {true, 12, "2025-03-10", 18},         {true, 10, "2025-03-11", 18},
        {true, 10, "2025-03-13", 18},  {true, 12, "2025-03-13", 18},         {false, 10, "2025-03-10", 18},
        {false, 12, "2025-03-10", 20}, {false, 10, "2025-03-11", 18},        {false, 10, "2025-03-13", 18},
        {false, 12, "2025-03-13", 20}, {false, 10, "2025-03-10", 18, false},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(fmt::format("{} {} {} {}", c.count_holds, c.units, c.date, c.counts_known));
        Shop shop;
        json::object line{{"product_uid", "harina"}, {"qty_milli", 8000}};
        json::object there{{"warehouse_uid", shop.value<string>("SELECT uid FROM warehouses")},
                           {"date", "2025-03-09"},
                           {"lines", json::array{line}}};
        shop.ask("add_stock", {{"input", there}});
        auto buy = [&](int64_t units, const char* date, const string& replaced) {
            json::object document{{"supplier_uid", shop.supplier},
                                  {"issue_date", date},
                                  {"receive_stock", true},
                                  {"confirmed", true},
                                  {"replaces_uid", replaced}};
            document["lines"] = json::array{json::parse(shop.line(units * 1000, 1000))};
            return at(shop.ask("register_purchase", {{"input", document}}), "/uid");
        };
        auto count = [&](int64_t units, const char* date) {
            line["qty_milli"] = units * 1000;
            there["lines"] = json::array{line};
            there["date"] = date;
            there["kind"] = there["reason"] = "conteo";
            return json::serialize(json::object{{"input", there}});
        };
        string uid = buy(10, "2025-03-10", "");
        shop.call("adjust_stock", count(17, "2025-03-12"));
        shop.call("adjust_stock", count(18, "2025-03-12"));
        if (!c.counts_known) shop.db().script("UPDATE stock_adjustments SET kind = 'ajuste'");
        for (int times = 0; times < 2; ++times) {
            shop.ask("void_purchase", {{"uid", uid}, {"reason", "otro número"}, {"countHolds", c.count_holds}});
            uid = buy(c.units, c.date, c.counts_known ? uid : "");
            EXPECT_EQ(shop.value<int64_t>("SELECT on_hand_milli FROM stock_balances"), c.on_hand * 1000);
        }
        if (!c.counts_known)
            shop.db().script(
                "UPDATE stock_adjustments SET kind = 'conteo';"
                "INSERT INTO app_meta (key, value) SELECT 'counts_asked_since', max(id) FROM stock_movements");
        for (auto [units, date] : {std::pair(int64_t(18), "2025-03-12"), {18, "2025-03-13"}, {c.on_hand, "2025-03-14"}})
            EXPECT_EQ(shop.refused("adjust_stock", count(units, date)),
                      "Lo contado coincide con el stock registrado: no hay nada que ajustar")
                << date;
    }
}

TEST(Purchases, WhatIsRefusedLeavesNothing) {
    Shop shop;
    int64_t entries = shop.rows("audit_log");
    struct Case {
        string args, refusal;
    };
    for (auto& [args, refusal] : vector<Case>{
             {shop.purchase(""), "Agrega al menos un producto o servicio"},
             {shop.purchase(shop.line(0, 1)), "Revisa la línea 1: la cantidad debe ser mayor que cero"},
             {shop.purchase(shop.line(1, 1) + "," + shop.line(1, -1)), "Revisa la línea 2: el costo no es válido"},
             {shop.purchase(shop.line(1000, 1), R"("receive_stock":false,"due_date":"2025-03-09")"),
              "El vencimiento no puede ser anterior al documento"},
             {shop.purchase(shop.line(1000, 1),
                            R"("receive_stock":true,"paid_method":"efectivo","paid_account_uid":"nadie")"),
              "No se encontró la cuenta de dinero"},
         })
        EXPECT_EQ(shop.refused("register_purchase", args), refusal);
    EXPECT_EQ(shop.rows("purchases") + shop.rows("receipts") + shop.rows("stock_movements") + shop.rows("audit_log"),
              entries);
}

TEST(PurchaseOrders, AreReceivedInPartsAndInvoicedOnce) {
    Shop shop;
    auto order_args = [&](string_view lines) {
        return fmt::format(
            R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-10","expected_date":"","lines":[{}]}}}})",
            shop.supplier, lines);
    };
    string service = R"({"description":"Flete","qty_milli":1000,"unit_cost_minor":500,"taxable":false})";
    string freight = R"({"description":"Despacho","qty_milli":1000,"unit_cost_minor":500,"taxable":false})";
    auto order = shop.call("save_purchase_order", order_args(shop.line(6000, 100) + "," + service));
    auto receive = [&](string_view lines) {
        return with_uid(order, fmt::format(R"(,"lines":[{}],"date":"2025-03-11")", lines));
    };
    EXPECT_EQ(shop.refused("receive_purchase_order", receive("")), "Emite la orden antes de recibir mercadería");
    shop.call("issue_purchase_order", with_uid(order));

    EXPECT_EQ(shop.refused("receive_purchase_order",
                           receive(R"({"line_no":1,"qty_milli":4000},{"line_no":1,"qty_milli":4000})")),
              "Línea 1: puedes recibir hasta lo pendiente de la orden");
    EXPECT_EQ(shop.refused("receive_purchase_order", receive(R"({"line_no":9,"qty_milli":0})")),
              "Indica qué cantidades llegaron");
    auto part = shop.call("receive_purchase_order",
                          receive(R"({"line_no":1,"qty_milli":4000},{"line_no":1,"qty_milli":1000})"));
    EXPECT_EQ(at(part, "/status") + " " + at(part, "/lines/0/received_milli") + " " + shop.stock(),
              "parcial 5000 5000 a 1000000");
    EXPECT_EQ(shop.refused("void_purchase_order", with_uid(order, R"(,"reason":"x")")),
              "Una orden con mercadería recibida no se anula: registra el documento de compra de lo recibido");
    EXPECT_EQ(shop.refused("receive_purchase_order", receive(R"({"line_no":1,"qty_milli":1000,"seen_milli":6000})")),
              "Lo pendiente de Harina cambió mientras tenías esto abierto: era 6 y ahora es 1. Revisa qué se registró y"
              " confirma de nuevo");
    EXPECT_EQ(at(shop.call("receive_purchase_order", receive("")), "/status"), "recibida");
    EXPECT_EQ(shop.refused("receive_purchase_order", receive("")), "Esta orden ya fue recibida completa");

    string linked = fmt::format(R"("order_uid":"{}","receive_stock":)", at(order, "/uid"));
    EXPECT_EQ(shop.refused("register_purchase", shop.purchase(shop.line(6000, 100), linked + "true")),
              "La mercadería de una orden de compra se recibe desde la orden");
    auto register_for = [&](int64_t qty_milli, string_view more = "") {
        return shop.purchase(shop.line(qty_milli, 100) + "," + freight, linked + "false" + string(more));
    };
    auto invoiced = [&] { return at(shop.call("purchase_order", with_uid(order)), "/lines/0/invoiced_milli"); };
    string beyond = "Este documento cobra más de lo que faltaba registrar de la orden OC-000001: ";
    auto wrong = shop.call("register_purchase", register_for(2000));
    shop.call("void_purchase", with_uid(wrong, R"(,"reason":"mal digitado")"));
    auto purchase = shop.call("register_purchase", register_for(5000));
    EXPECT_EQ(at(purchase, "/order_number") + " " + invoiced(), "OC-000001 5000");
    EXPECT_EQ(shop.refused("register_purchase", register_for(6000)), beyond + "5 de Harina");
    shop.call("register_purchase", register_for(1000));
    EXPECT_EQ(shop.refused("register_purchase", register_for(1000)), beyond + "1 de Harina");
    shop.call("register_purchase", shop.purchase(service, linked + "false"));
    EXPECT_EQ(shop.refused("register_purchase", shop.purchase(freight, linked + "false")),
              "La orden OC-000001 ya tiene registrado todo lo que pediste");
    shop.call("register_purchase", register_for(1000, R"(,"confirmed":true)"));
    EXPECT_EQ(invoiced(), "6000");
    auto done = shop.call("purchase_order", with_uid(order));
    EXPECT_EQ(at(done, "/receipts/1/number") + " " + at(done, "/purchases/0/number"), "REC-000002 COM-000002");
    EXPECT_EQ(shop.stock(), "6000 a 1000000");
    auto prices = shop.call("price_history", R"({"productUid":"harina"})");
    EXPECT_EQ(at(prices, "/0/document") + " " + at(prices, "/3/document"), "COM-000005 OC-000001");
}

TEST(PurchaseOrders, OnlyDraftsAreRewritten) {
    Shop shop;
    auto args = [&](string_view lines, string_view uid) {
        return fmt::format(R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-10","lines":[{}]}},"uid":{}}})",
                           shop.supplier, lines, uid);
    };
    auto order = shop.call("save_purchase_order",
                           args(shop.line(1000, 1) + "," + shop.line(2000, 1) + "," + shop.line(3000, 1), "null"));
    string uid = "\"" + at(order, "/uid") + "\"";
    auto rewritten = shop.call("save_purchase_order", args(shop.line(9000, 1) + "," + shop.line(8000, 1), uid));
    EXPECT_EQ(at(rewritten, "/number") + " " + at(rewritten, "/lines/1/line_no") + " " +
                  std::to_string(rewritten.at("lines").as_array().size()),
              "OC-000001 2 2");
    shop.call("issue_purchase_order", with_uid(order));
    EXPECT_EQ(shop.refused("save_purchase_order", args(shop.line(1, 1), uid)),
              "Una orden emitida no se modifica: anúlala con motivo y crea otra. OC-000001 fue emitida el 14-03-2025");
    auto voided = shop.call("void_purchase_order", with_uid(order, R"(,"reason":" no llegó ")"));
    EXPECT_EQ(at(voided, "/status") + " " + at(voided, "/void_reason"), "anulada no llegó");
}

TEST(Purchases, TheInvoicedPriceIsLaterNewsThanTheOrderOfItsDay) {
    Shop shop;
    shop.call("issue_purchase_order", with_uid(shop.call("save_purchase_order", shop.purchase(shop.line(1000, 500)))));
    shop.call("register_purchase", shop.purchase(shop.line(1000, 550)));
    auto history = shop.call("price_history", R"({"productUid":"harina"})");
    EXPECT_EQ(at(history, "/0/unit_price_minor") + " " + at(history, "/1/unit_price_minor"), "550 500");
}

}  // namespace
}  // namespace orvane
