#include "accounting/books.hpp"

namespace orvane {
namespace {

using testing::ElementsAre, testing::Contains;

struct AccountingJournal : testing::Test, Books {
    string give(string_view command, string_view input, string_view pointer = "/uid") {
        return at(call(command, fmt::format(R"({{"input":{{{}}}}})", input)), pointer);
    }
    string warehouse() { return at(call("warehouses"), "/0/uid"); }
    void adjust(string_view lines) {
        give("adjust_stock",
             fmt::format(R"("warehouse_uid":"{}","date":"2025-03-14","kind":"ajuste","reason":"Conteo","lines":[{}])",
                         warehouse(), lines),
             "");
    }
    static string moved(string_view product, int64_t milli) {
        return fmt::format(R"({{"product_uid":"{}","qty_milli":{}}})", product, milli);
    }
    void buy(string_view lines) {
        give("register_purchase",
             fmt::format(R"("supplier_uid":"{}","doc_kind":"Factura","doc_number":"A|7","issue_date":"2025-02-10",)"
                         R"("receive_stock":true,"paid_method":"Transferencia","lines":[{}])",
                         give("add_supplier", R"("name":"Sur")"), lines));
    }
    static string bought(string_view product, int64_t cost) {
        return fmt::format(
            R"({{"product_uid":"{}","description":"x","qty_milli":1000,"unit_cost_minor":{},"taxable":true}})", product,
            cost);
    }
    json::value period(string_view month) {
        for (auto all = call("accounting_periods"); auto& row : all.as_array())
            if (at(row, "/period") == month) return row;
        return nullptr;
    }
};

TEST_F(AccountingJournal, EveryDocumentOfTheTradeHasItsEntry) {
    give("create_money_account", R"("kind":"caja","name":"Cajón","opening_minor":-5000,"opening_date":"2025-01-01")",
         "");
    give("create_money_account", R"("kind":"banco","name":"Banco","opening_minor":0)", "");
    give("create_money_account", R"("kind":"billetera","name":"Móvil","opening_minor":0)", "");
    auto accounts = call("money_accounts");
    for (string from : {"/0/uid", "/1/uid"})  // between bank and wallet nothing changes in the books
        give("transfer_money",
             fmt::format(R"("from_uid":"{}","to_uid":"{}","date":"2025-01-02","amount_minor":70)", at(accounts, from),
                         at(accounts, "/2/uid")),
             "");
    // Its opening stock has the source of the first adjustment.
    string nail = give("add_product", R"("name":"Clavo","kind":"producto","price_minor":900,"cost_minor":333,)"
                                      R"("initial_stock_milli":2500)");
    string fitting = give("add_product", R"("name":"Montaje","kind":"servicio","price_minor":900,"cost_minor":400)");
    product("Tuerca", 10, 0, 7);
    buy(bought(nail, 333) + "," + bought(fitting, 667));
    effect(draft(line(nail, 2, 900) + "," + line(fitting, 1, 200)));
    adjust(moved(nail, -1000) + "," + moved("Tuerca", 3000));
    annul(sell_on("2025-03-01"));
    draft(line(nail, 1, 900));

    EXPECT_THAT(entries(),
                ElementsAre("Saldo inicial Saldo inicial de Cajón: 1.1.01 -5000, 3.1.01 +5000",
                            "Traspaso Traspaso de Cajón a Móvil: 1.1.02 +70, 1.1.01 -70",
                            "EGR-000001 Pago a Sur: 2.1.01 +1190, 1.1.02 -1190",
                            "Factura A|7 Compra a Sur: 1.1.05 +333, 5.2.99 +667, 1.1.04 +190, 2.1.01 -1190",
                            "VEN-000001 Venta a Cliente ocasional: 1.1.03 +2380, 4.1.01 -2000, 2.1.03 -380,"
                            " 5.1.01 +666, 1.1.05 -666",  // without the service's 400
                            "AJU-000001 Ajuste de inventario: Conteo: 1.1.05 +21, 4.2.01 -21, 5.1.02 +333, 1.1.05 -333",
                            "PAG-000001 Cobro a Cliente ocasional: 1.1.01 +2380, 1.1.03 -2380",
                            "Stock inicial Stock inicial de productos: 1.1.05 +833, 3.1.01 -833"));
    EXPECT_EQ(at(journal(), "/0/origin") + " " + at(journal(), "/1/origin"), "apertura automatico");
    EXPECT_EQ(refused("journal", R"({"from":"2025-02-01","to":"2025-01-31"})"),
              "La fecha «desde» es posterior a «hasta»");
}

TEST_F(AccountingJournal, ExpensesImportsAndPayslipsGoToTheirAccounts) {
    for (int category : {1, 7, 15})  // Arriendo, Remuneraciones, Otros
        give("register_expense", fmt::format(R"("category_id":{},"date":"2025-03-01","description":"Marzo",)"
                                             R"("total_minor":119,"tax_included":{})",
                                             category, category == 1));
    product("Té", 1, 0, 1);
    give("add_stock",
         fmt::format(R"("warehouse_uid":"{}","date":"2025-03-02","lines":[{}])", warehouse(), moved("Té", 9000)), "");
    string uid = give("save_import",
                      fmt::format(R"("supplier_uid":"{}","currency_code":"USD","rate_e6":1000000000,)"
                                  R"("allocation_basis":"valor","vat_recoverable":true,"items":[{{"product_uid":"Té",)"
                                  R"("description":"Té","qty_milli":1000,"unit_price_minor":100}}])",
                                  give("add_supplier", R"("name":"Sur")")));
    call("set_import_stage", fmt::format(R"({{"uid":"{}","stage":"ordenada"}})", uid));
    for (auto cost : {R"("agente_aduana")", R"("iva_importacion","recoverable_tax":true)", R"("iva_importacion")"})
        call("add_import_cost", fmt::format(R"({{"uid":"{}","input":{{"kind":{},"currency_code":"USD",)"
                                            R"("amount_minor":20,"is_estimate":false,"cost_date":"2025-03-03",)"
                                            R"("payment":"por_pagar"}}}})",
                                            uid, cost));
    call("receive_import", fmt::format(R"({{"uid":"{}","lines":[],"date":"2025-03-04"}})", uid));
    make_up(
        "INSERT INTO workers (rut, name, start_date, created_at, updated_at)"
        " VALUES ('1-9', 'Luz', '2025-01-01', '', '');"
        "INSERT INTO payslips (worker_id, period, status, snapshot_json, pay_date, to_pay_minor,"
        " employer_cost_minor, emitted_at, created_at, updated_at)"
        " SELECT 1, column1, 'emitida', '{}', '2025-03-05', 750, column2, '', '', ''"
        " FROM (VALUES ('2025-01', 900), ('2025-02', 700))");

    EXPECT_THAT(entries(),
                ElementsAre("GAS-000001 Gasto: Marzo: 5.2.04 +100, 1.1.04 +19, 2.1.02 -119",
                            "GAS-000002 Gasto: Marzo: 5.2.01 +119, 2.1.02 -119",
                            "GAS-000003 Gasto: Marzo: 5.2.99 +119, 2.1.02 -119",
                            "ING-000001 Ingreso de stock sin compra: 1.1.05 +9, 3.1.02 -9",
                            "IMP-000001 Importación: Agente de aduana: 1.1.06 +200, 2.1.01 -200",
                            "IMP-000001 Importación: IVA de importación: 1.1.04 +200, 2.1.01 -200",
                            "IMP-000001 Importación: IVA de importación: 1.1.06 +200, 2.1.01 -200",
                            "IMP-000001 Recepción de importación en bodega: 1.1.05 +1400, 1.1.06 -1400",
                            "Liquidación 2025-01 Remuneración de Luz: 5.2.01 +900, 2.1.04 -750, 2.1.05 -150",
                            "Liquidación 2025-02 Remuneración de Luz: 5.2.01 +700, 2.1.04 -750, 2.1.05 +50"));
    EXPECT_EQ(at(journal(), "/0/lines/0/memo"), "Arriendo");
    EXPECT_EQ(at(call("f29", R"({"period":"2025-03"})"), "/result/codes/535"), "200");  // the same credit as the books'
}

TEST_F(AccountingJournal, WhatHasNoDateBelongsToTheLocalDayOnWhichItWasWritten) {
    stop_clock(*parse_time("2025-04-01T01:30:00.5Z"));  // half past ten on the month's last evening
    call("create_money_account", R"({"input":{"kind":"caja","name":"Caja","opening_minor":500}})");
    string uid =
        give("save_import", fmt::format(R"("supplier_uid":"{}","currency_code":"CLP","allocation_basis":"valor",)"
                                        R"("vat_recoverable":true,"items":[{{"description":"Té",)"
                                        R"("qty_milli":1000,"unit_price_minor":100}}])",
                                        give("add_supplier", R"("name":"Sur")")));
    call("add_import_cost", fmt::format(R"({{"uid":"{}","input":{{"kind":"flete","currency_code":"CLP",)"
                                        R"("amount_minor":20,"is_estimate":false,"payment":"por_pagar"}}}})",
                                        uid));
    EXPECT_EQ(journal("2025-03-31", "2025-03-31").size(), 2);
}

// No command makes these; the schema allows them.
TEST_F(AccountingJournal, ForeignAmountsBecomePesosAndAPaymentIsSplitByWhatItSettles) {
    make_up(
        "INSERT INTO money_accounts (uid, kind, name, created_at) VALUES ('c', 'caja', 'Caja', '2025-01-01');"
        "INSERT INTO sales (uid, number, issue_date, commercial_state, currency_code, rate_e6, total_minor, cost_minor,"
        " created_at) VALUES ('a', 'A', '2025-03-01', 'efectuada', 'USD', 950000000, 10050, 7, ''),"
        " ('b', 'B', '2025-03-01', 'efectuada', 'USD', NULL, 10050, 0, '');"
        "INSERT INTO payables (source_type, source_id, due_date, amount_minor)"
        " VALUES ('GAS', 1, '2025-03-01', 30), ('COM', 1, '2025-03-01', 500);"
        "INSERT INTO payments (uid, doc_type, number, direction, money_account_id, payment_date, method, amount_minor,"
        " created_at) SELECT column1, 'EGR', column1, 'salida', 1, '2025-03-01', 'otro', 100, ''"
        " FROM (VALUES ('C'), ('D'));"
        "INSERT INTO payment_allocations (payment_id, payable_id, amount_minor, created_at)"
        " VALUES (1, 1, 30, ''), (1, 2, 50, ''), (2, 2, 150, '')");
    EXPECT_THAT(entries(),
                ElementsAre("A Venta a Cliente ocasional: 1.1.03 +95475, 4.1.01 -95475, 5.1.01 +7, 1.1.05 -7",
                            "B Venta a Cliente ocasional: 1.1.03 +10050, 4.1.01 -10050",
                            "C Pago a proveedor ocasional: 2.1.01 +50, 2.1.02 +30, 2.1.01 +20, 1.1.01 -100",
                            "D Pago a proveedor ocasional: 2.1.01 +100, 1.1.01 -100"));
}

TEST_F(AccountingJournal, ABarCodeScannedIntoACostBreaksNothing) {
    string uid = give("add_product", R"("name":"Té","kind":"producto","price_minor":1,"cost_minor":7801234567891,)"
                                     R"("initial_stock_milli":25000)");
    EXPECT_THAT(entries(), Contains(testing::EndsWith("1.1.05 +195030864197275, 3.1.01 -195030864197275")));
    for (int64_t milli : {999'999'999'999, -999'999'999'999}) adjust(moved(uid, milli));  // beyond any amount
    EXPECT_EQ(at(period("2025-03"), "/entries"), "3");
    stop_clock(*parse_time("2025-04-02T18:00:00Z"));
    EXPECT_EQ(refused("close_period", month("2025-03")), "El monto excede el rango permitido");
}

TEST_F(AccountingJournal, AManualEntryIsReversedAndNeverRemoved) {
    auto first = call("add_manual_entry",
                      entry(R"({"account_code":" 1.1.01 ","debit_minor":10000,"credit_minor":0,"memo":" "},)"
                            R"({"account_code":"2.1.06","debit_minor":0,"credit_minor":10000,"memo":" Cuota "})",
                            "2025-02-03", " Préstamo "));
    EXPECT_EQ(last_note(), "AS-000001 2025-02-03: Préstamo (10.000)");
    EXPECT_EQ(journal(), json::array({first}));
    EXPECT_EQ(refused("reverse_manual_entry", reversing(first, " ")), "Escribe el motivo de la reversa");
    auto reversal = call("reverse_manual_entry", reversing(first));
    EXPECT_EQ(at(reversal, "/date") + at(reversal, "/lines/0/memo") + at(reversal, "/lines/1/memo"),
              "2025-02-03nullCuota");
    EXPECT_EQ(refused("reverse_manual_entry", reversing(first)), "Solo se reversan asientos manuales vigentes");
    EXPECT_EQ(at(journal(), "/0/status"), "reversado");
    EXPECT_EQ(journal().at(1), reversal);

    auto second = post("1.1.02", "3.1.02", 5, "2025-02-04");
    call("close_period", month("2025-02"));
    EXPECT_EQ(at(call("reverse_manual_entry", reversing(second)), "/date"), "2025-03-14");
    EXPECT_THAT(entries(), ElementsAre("AS-000001 Préstamo: 1.1.01 +10000, 2.1.06 -10000",
                                       "AS-000001-R Reversa de AS-000001: Mal hecho: 1.1.01 -10000, 2.1.06 +10000",
                                       "AS-000003 Ajuste: 1.1.02 +5, 3.1.02 -5",
                                       "AS-000003-R Reversa de AS-000003: Mal hecho: 1.1.02 -5, 3.1.02 +5"));
}

TEST_F(AccountingJournal, WhatIsRefused) {
    stop_clock(*parse_time("2025-03-31T18:00:00Z"));  // the month's last day
    sell_on("2025-01-10");
    call("close_period", month("2025-01"));
    string good = two_lines("1.1.01", "3.1.01", 5), many = good,
           no_amount = "Línea 3: anota el monto en el debe o en el haber";
    for (int i = 1; i < 50; ++i) many += "," + good;
    const std::tuple<const char*, string, string> cases[] = {
        {"add_manual_entry", entry(good, "2025-02-30"), "La fecha no es una fecha válida"},
        {"add_manual_entry", entry(good, "2025-03-01", " "), "Escribe la glosa del asiento (hasta 200 letras)"},
        {"add_manual_entry", entry(entry_line("1.1.01", 5, 0)), "Un asiento lleva entre 2 y 100 líneas"},
        {"add_manual_entry", entry(many + "," + entry_line("1.1.01", 5, 0)), "Un asiento lleva entre 2 y 100 líneas"},
        {"add_manual_entry", entry(two_lines("1.1.01", "3.1", 5)), "Línea 2: elige una cuenta de detalle"},
        {"add_manual_entry", entry(good + "," + entry_line("1.1.01", 0, 0)), no_amount},
        {"add_manual_entry", entry(good + "," + entry_line("1.1.01", 5, 5)), no_amount},
        {"add_manual_entry", entry(good + "," + entry_line("1.1.01", 0, -5)), no_amount},
        {"add_manual_entry", entry(good + "," + two_lines("1.1.01", "3.1.01", 10'000'000'000'001)), no_amount},
        {"add_manual_entry", entry(good + "," + entry_line("1.1.01", 9995, 0)),
         "El asiento no cuadra: debe 10.000 y haber 5"},
        {"add_manual_entry", entry(good, "2025-01-31"), "Ese mes está cerrado: reábrelo para agregar asientos"},
        {"reverse_manual_entry", reversing(journal().at(0)), "Solo se reversan asientos manuales vigentes"},
        {"reverse_manual_entry", R"({"uid":"x","reason":"y"})", "No se encontró el asiento"},
        {"close_period", month("2025-13"), "El mes debe ser AAAA-MM"},
        {"close_period", month("2025-1"), "El mes debe ser AAAA-MM"},
        {"close_period", month("0025-01"), "Mes no válido"},
        {"close_period", month("2025-03"), "Solo se cierran meses ya terminados"},
        {"close_period", month("2025-01"), "Ese mes ya está cerrado"},
        {"reopen_period", month("2025-02"), "Ese mes no está cerrado"},
        {"reopen_period", month("2025-01", " "), "Escribe el motivo para reabrir el mes"},
    };
    for (auto& [command, args, message] : cases) EXPECT_EQ(refused(command, args), message) << args;
    call("add_manual_entry", entry(many));

    sell_on("2025-02-10");
    db().run("DELETE FROM accounting_accounts WHERE code = '5.2.99'");
    product("Clavo", 1, 0, 1);
    buy(R"({"description":"Flete","qty_milli":1000,"unit_cost_minor":5,"taxable":false})");
    EXPECT_EQ(refused("close_period", month("2025-02")),
              "La cuenta 5.2.99 no existe o es de agrupación: elige una cuenta de detalle");
    EXPECT_EQ(at(period("2025-02"), "/status"), "abierto");
}

TEST_F(AccountingJournal, AClosedMonthStandsStillAndTellsWhenItsDocumentsChange) {
    product("Clavo", 1, 0, 1);
    buy(bought("Clavo", 100));  // its reference holds a bar
    string sale = sell_on("2025-02-28");
    auto computed = journal();
    call("close_period", month("2025-02"));
    EXPECT_EQ(last_note(), "Mes 2025-02 cerrado: 3 asientos por 1.428");
    auto frozen = journal();
    for (size_t i = 0; i < computed.size(); ++i) {
        computed[i].at("status") = "contabilizado";
        computed[i].at("key") = frozen.at(i).at("key");
    }
    EXPECT_EQ(frozen, computed);

    annul(sale);
    sub_account("1.1.07");
    EXPECT_EQ(journal(), frozen);
    EXPECT_EQ(json::serialize(period("2025-02")),
              R"({"period":"2025-02","status":"cerrado","entries":3,"debit_minor":1428,"changed":true,)"
              R"("current_debit_minor":238,"closed_at":"2025-03-14T18:00:00Z","closed_by":"Dueño"})");

    call("reopen_period", month("2025-02"));
    EXPECT_EQ(last_note(), "Mes 2025-02 reabierto (3 asientos guardados quedan sin efecto)");
    EXPECT_EQ(at(journal(), "/1/status"), "calculado");
    call("close_period", month("2025-02"));
    EXPECT_EQ(journal().size(), 2u);
    EXPECT_EQ(at(period("2025-02"), "/changed"), "false");

    // Another document in the place of one is a change, also where day and sums are the same.
    call("reopen_period", month("2025-02"));
    sale = sell_on("2025-02-28");
    call("close_period", month("2025-02"));
    sub_account("5.1.01");  // what an account is called or holds is none
    EXPECT_EQ(at(period("2025-02"), "/changed"), "false");
    annul(sale);
    sell_on("2025-02-28");
    auto row = period("2025-02");
    EXPECT_EQ(at(row, "/debit_minor"), at(row, "/current_debit_minor"));
    EXPECT_EQ(at(row, "/changed"), "true");
}

TEST_F(AccountingJournal, AMonthThatWasEverClosedStaysListedAndIsComparedHoweverOld) {
    for (auto day : {"2019-05-06", "2020-01-01", "2023-03-01", "2025-03-31"}) sell_on(day);
    auto listed = [&](const json::value& periods) {
        vector<string> texts;
        for (auto& row : periods.as_array())
            texts.push_back(fmt::format("{} {} {} {}", at(row, "/period"), at(row, "/status"), at(row, "/entries"),
                                        at(row, "/changed")));
        return texts;
    };
    call("close_period", month("2024-01"));
    EXPECT_THAT(listed(call("close_period", month("2019-05"))),
                ElementsAre("2025-03 abierto 1 false", "2024-01 cerrado 0 false", "2023-03 abierto 1 false",
                            "2019-05 cerrado 1 false"));
    sell_on("2019-05-07");
    EXPECT_EQ(listed(call("accounting_periods")).back(), "2019-05 cerrado 1 true");
    EXPECT_EQ(listed(call("reopen_period", month("2019-05"))).back(), "2019-05 abierto 2 false");
}

}  // namespace
}  // namespace orvane
