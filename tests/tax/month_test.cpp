#include "base/clock.hpp"
#include "taxpayer.hpp"

namespace orvane {
namespace {

using namespace testing;

const auto own_data = StartsWith("info Parte del borrador usa los datos de ORVANE");
const string declared = "Este F29 está marcado como declarado: reábrelo para cambiarlo";

vector<string> documents(const json::value& month) {
    return listed(month.at("docs"), {"origin", "direction", "sii_type", "tax_minor", "reference"});
}

TEST(F29, ASaleEntersInTheMonthOfItsDocumentAndTheRestIsTold) {
    Taxpayer shop;
    shop.document(shop.sell(1000), "Factura");
    shop.document(shop.sell(2000, "2025-02-27"), "Boleta", "2025-03-01");
    shop.document(shop.sell(3000, "2025-03-01"), "Factura", "2025-02-28");
    shop.document(shop.sell(4000), "Guía de despacho");
    shop.annul(shop.document(shop.sell(5000), "Factura"));
    shop.annul(shop.sell(6000));
    shop.sell(7000);
    shop.call("set_documentation_not_applicable", Shop::of(shop.sell(8000)));
    shop.draft(Shop::line("Silla", 1, 9000));

    auto march = shop.f29();
    EXPECT_THAT(documents(march), ElementsAre("orvane venta 39 380 VEN-000002", "orvane venta 33 190 VEN-000001"));
    EXPECT_EQ(
        at(march, "/docs/0/counterpart") + " " + at(march, "/docs/0/folio") + " " + at(march, "/docs/0/issue_date"),
        "Ana Rojas 78 2025-03-01");
    EXPECT_EQ(at(march, "/result/codes/538"), "570");
    EXPECT_THAT(checks(march),
                ElementsAre(StartsWith("aviso 1 venta(s) del mes por $8.330 siguen sin documentar"),
                            StartsWith("aviso 1 venta(s) del mes por $4.760 tienen solo guía de despacho"),
                            StartsWith("aviso 1 venta(s) documentada(s) por $5.950 se anularon y quedaron"),
                            StartsWith("aviso 1 venta(s) del mes con IVA por $9.520"), own_data));
    EXPECT_THAT(documents(shop.f29("2025-02")), ElementsAre("orvane venta 33 570 VEN-000003"));

    // The voided one comes back with its credit note, unless both its documents are typed in.
    for (int type : {61, 33}) {
        string document = fmt::format(R"("input":{{"direction":"venta","sii_type":{},"net_minor":5000,)"
                                      R"("tax_minor":950}})",
                                      type);
        march = shop.call("add_tax_document", shop.march(document));
        EXPECT_THAT(checks(march), Not(Contains(HasSubstr("se anularon"))));
        EXPECT_EQ(at(march, "/result/codes/538") + " " + at(march, "/result/codes/502"), "570 1140");
    }
}

TEST(F29, PurchasesAndExpensesGiveTheirCredit) {
    Taxpayer shop;
    shop.buy(10'000);
    shop.buy(1'000, "Nota de crédito", "2025-03-01");
    shop.buy(2'000, "Factura", "2025-02-28");
    shop.call("void_purchase", fmt::format(R"({{"uid":"{}","reason":"repetida"}})", shop.buy(3'000)));
    shop.spend(1'190, true);
    shop.spend(500, false);
    shop.call("void_expense", fmt::format(R"({{"uid":"{}","reason":"repetido"}})", shop.spend(2'380, true)));

    auto march = shop.f29();
    EXPECT_THAT(documents(march), ElementsAre("orvane compra 61 190 COM-000002", "orvane compra 33 1900 COM-000001",
                                              "orvane compra 33 190 GAS-000001"));
    EXPECT_EQ(at(march, "/result/codes/77"), "1900");
    EXPECT_THAT(checks(march),
                ElementsAre(StartsWith("aviso 1 gasto(s) con IVA se tomaron como facturas"), own_data,
                            StartsWith("aviso El F29 de febrero 2025 sigue en borrador, con un remanente de $380")));
    EXPECT_EQ(at(march, "/remnant_waits_in"), "2025-02");
    EXPECT_EQ(at(shop.f29("2025-05"), "/remnant_waits_in"), "2025-03");  // April has none of its own
}

// No command makes these today; a restored business may hold them.
TEST(F29, ForeignCurrencyAndReturns) {
    Taxpayer shop;
    for (int made = 0; made < 3; ++made) shop.document(shop.sell(65'000), "Factura"), shop.buy(100);
    shop.rewrite_sales(
        "UPDATE sales SET currency_code = 'USD', rate_e6 = iif(id = 1, 950500000, NULL) WHERE id < 3;"
        "UPDATE sales SET doc_type = 'DEV', related_sale_id = 1 WHERE id = 3;"
        "UPDATE purchases SET currency_code = 'USD', rate_e6 = iif(id = 1, 950000000, NULL) WHERE id < 3");
    auto march = shop.f29();
    EXPECT_THAT(documents(march), ElementsAre("orvane venta 33 117387 VEN-000001", "orvane venta 61 12350 VEN-000003",
                                              "orvane compra 33 19 COM-000003"));
    EXPECT_THAT(checks(march),
                ElementsAre("aviso La venta VEN-000002 está en USD sin tipo de cambio: no se incluyó.",
                            StartsWith("info La compra COM-000001 es en USD"),
                            StartsWith("aviso La compra COM-000002 está en USD sin tipo de cambio"), own_data));
}

TEST(F29, ARegisterTakesThePlaceOfItsOwnSideOnly) {
    Taxpayer shop;
    shop.document(shop.sell(1000), "Factura");
    shop.buy(100);
    shop.call(
        "add_tax_document",
        shop.march(R"("input":{"direction":"venta","sii_type":39,"doc_count":30,"net_minor":500,"tax_minor":95})"));
    shop.call("import_rcv", shop.with_register("venta", "33;1;01/03/2025;1;1"));
    auto answer = shop.call(
        "import_rcv",
        shop.with_register("venta", "33;8;28/02/2025;2000;380;Activo fijo\n33;9;;100;19\n\nTotal;;;2100;399"));

    EXPECT_EQ(at(answer, "/rows") + " " + at(answer, "/other_period") + " " + at(answer, "/skipped"),
              R"x(2 1 ["Línea 5: sin tipo de documento («Total»)"])x");
    EXPECT_EQ(shop.last_note(), "Importó el registro de ventas del SII (2 documentos, rcv.csv)");
    auto& march = answer.at("view");
    EXPECT_THAT(listed(march.at("sources"), {"direction", "source", "file_name", "rows"}),
                ElementsAre("venta rcv rcv.csv 2", "compra orvane null 0"));
    EXPECT_THAT(documents(march), ElementsAre("rcv venta 33 19 null", "manual venta 39 95 null",
                                              "rcv venta 33 380 null", "orvane compra 33 19 COM-000001"));
    EXPECT_EQ(at(march, "/result/codes/717") + " " + at(march, "/result/codes/110"), "380 30");
    EXPECT_THAT(checks(shop.call("import_rcv", shop.with_register("compra", "33;1;;0;0")).at("view")), IsEmpty());

    EXPECT_THAT(documents(shop.call("clear_rcv", shop.march(R"("direction":"venta")"))),
                ElementsAre("manual venta 39 95 null", "rcv compra 33 0 null", "orvane venta 33 190 VEN-000001"));
}

TEST(F29, ACreditCountsInOneMonthOnly) {
    Taxpayer shop;
    auto import_of = [&](string_view period, string_view lines) {
        auto answer = shop.call("import_rcv", shop.with_register("compra", lines, period));
        return fmt::format("{} {} {} {}", at(answer, "/rows"), at(answer, "/other_period"), at(answer, "/elsewhere"),
                           at(answer, "/view/result/codes/537"));
    };
    string february = "33;1;03/02/2025;100;19;;76123456-0\n33;2;28/02/2025;200;38;;76.123.456-0\n";
    EXPECT_EQ(import_of("2025-02", february), "2 0 [] 57");
    string other_supplier = "33;1;28/02/2025;300;57;;11111111-1\n", other_type = "61;1;01/03/2025;10;2;;76123456-0\n",
           march = "33;3;01/03/2025;400;76;;76123456-0\n";
    EXPECT_EQ(import_of("2025-03", february + other_supplier + other_type + march),
              R"(3 1 [{"period":"2025-02","documents":2}] 131)");
    auto before = shop.f29();
    EXPECT_EQ(shop.refused("import_rcv", shop.with_register("compra", february)),
              "Todos los documentos de este archivo ya están en el F29 de febrero 2025:"
              " revisa que sea el registro de marzo 2025");
    EXPECT_EQ(shop.f29(), before);
    EXPECT_EQ(import_of("2025-02", february), "2 0 [] 57");

    // Also when it was typed in, without its RUT and in the same month.
    shop.call("add_tax_document",
              shop.march(R"("input":{"direction":"compra","sii_type":33,"net_minor":500,"tax_minor":95,"folio":"4"})"));
    EXPECT_EQ(import_of("2025-03", "33;4;01/03/2025;500;95;;76123456-0\n33;4;01/03/2025;600;114;;11111111-1"),
              R"(1 0 [{"period":"2025-03","documents":1}] 209)");
    EXPECT_EQ(import_of("2025-03", "33;4;01/03/2025;500;95;;76123456-0"),
              R"(0 0 [{"period":"2025-03","documents":1}] 95)");
    shop.call(
        "delete_tax_document",
        fmt::format(R"({{"id":{}}})", shop.value<int64_t>("SELECT id FROM tax_documents WHERE origin = 'manual'")));

    // A month without a register has the business's own purchases; a declared one, those of its declaration.
    shop.call("update_supplier",
              fmt::format(R"({{"uid":"{}","input":{{"name":"Sur","rut":"76123456-0"}}}})", shop.supplier));
    shop.buy(1000, "Factura", "2025-01-30", "7");
    shop.call("mark_f29_declared", shop.of_month("2025-01", R"("declared77":190,"declared91":0)"));
    stop_clock(*parse_time("2025-03-20T15:00:00Z"));
    shop.buy(2000, "Factura", "2025-01-31", "8");
    shop.buy(3000, "Factura", "2025-04-01", "9");
    string late = "33;7;30/01/2025;1000;190;;76123456-0\n33;8;31/01/2025;2000;380;;76123456-0\n";
    EXPECT_EQ(import_of("2025-03", late + "33;9;01/03/2025;3000;570;;76123456-0"),
              R"(2 1 [{"period":"2025-01","documents":1}] 950)");
}

TEST(F29, ARefusedRegisterLeavesTheEarlierOne) {
    Taxpayer shop;
    auto before = shop.call("import_rcv", shop.with_register("compra", "33;1;01/03/2025;100;19")).at("view");
    string good = "33;2;01/03/2025;200;38\n";
    for (auto [args, message] : vector<std::pair<string, string>>{
             {shop.with_register("Compra", good), "Indica si es el registro de compras o de ventas"},
             {shop.with_register("compra", "Total;;;1"), "El archivo no tiene documentos"},
             {shop.with_register("compra", good + "33;3;31/02/2025;1;0"), "Revisa la línea 3 del archivo: la fecha"},
             {shop.with_register("compra", good + "33;3;;1;99999999999999999999"),
              "Revisa la línea 3 del archivo: el monto"},
             {shop.with_register("compra", good + "33;3;01/03/2025;500000"),
              "Revisa la línea 3 del archivo: termina antes de sus montos"},
             {shop.with_register("compra", good + string(20'000'000, ' ')), "El archivo es demasiado grande"},
             {shop.march(R"("direction":"compra","text":"PK\u0003\u0004")"), "No parece un registro"}}) {
        EXPECT_THAT(shop.refused("import_rcv", args), StartsWith(message));
        EXPECT_EQ(shop.f29(), before);
    }
    shop.db().script(
        "CREATE TEMP TRIGGER fails BEFORE INSERT ON tax_documents WHEN new.folio = '3' BEGIN"
        " SELECT raise(ABORT, 'no'); END");
    shop.refused("import_rcv", shop.with_register("compra", good + "33;3;;1;0"));
    EXPECT_EQ(shop.f29(), before);
}

TEST(F29, DocumentsAreClassifiedAndOnlyThoseTypedInAreRemoved) {
    Taxpayer shop;
    shop.call("save_tax_profile", R"({"profile":{"regime":"14d3","common_use_ppm":500000}})");
    shop.call("import_rcv", shop.with_register("compra", "33;41;;1000;190"));
    shop.call("add_tax_document",
              shop.march(R"("input":{"direction":"venta","sii_type":33,"net_minor":-500,"tax_minor":-95,"folio":" 5 ",)"
                         R"("counterpart_rut":"1-9"})"));
    EXPECT_EQ(shop.value<string>("SELECT folio || ' ' || total_minor FROM tax_documents WHERE id = 2"), "5 -595");
    EXPECT_EQ(at(shop.f29(), "/docs/0/counterpart"), "1-9");

    EXPECT_EQ(at(shop.call("set_tax_document_kind", R"({"id":1,"kind":"uso_comun"})"), "/result/codes/520"), "95");
    EXPECT_EQ(shop.last_note(), "Clasificó la compra folio 41 como uso_comun");
    EXPECT_EQ(
        at(shop.call("save_f29_inputs", shop.march(R"("inputs":{"common_use_ppm":100000})")), "/result/codes/520"),
        "19");
    EXPECT_EQ(shop.refused("set_tax_document_kind", R"({"id":2,"kind":"giro"})"), "Clasificación no válida");
    EXPECT_EQ(shop.refused("set_tax_document_kind", R"({"id":1,"kind":""})"), "Clasificación no válida");
    EXPECT_THAT(shop.refused("delete_tax_document", R"({"id":1})"),
                StartsWith("Solo se quitan documentos ingresados a mano"));
    EXPECT_THAT(documents(shop.call("delete_tax_document", R"({"id":2})")), ElementsAre("rcv compra 33 190 null"));
    EXPECT_EQ(shop.refused("delete_tax_document", R"({"id":2})"), "No se encontró el documento");
}

TEST(F29, OwnPurchasesAreClassifiedToo) {
    Taxpayer shop;
    shop.call("save_tax_profile", R"({"profile":{"regime":"14d3","common_use_ppm":122200}})");
    string goods = shop.buy(10'000), rent = shop.buy(1'000, "Factura", "2025-03-07", "9"),
           power = shop.spend(1'190, true);
    auto classify = [](const string& uid, string_view kind) {
        return fmt::format(R"({{"uid":"{}","kind":"{}"}})", uid, kind);
    };
    EXPECT_EQ(at(shop.f29(), "/result/codes/520"), "2280");
    shop.call("set_own_purchase_kind", classify(rent, "sin_derecho"));
    shop.call("set_own_purchase_kind", classify(rent, "uso_comun"));
    EXPECT_EQ(shop.last_note(), "Clasificó COM-000002 como uso_comun");
    auto march = shop.call("set_own_purchase_kind", classify(power, "uso_comun"));
    EXPECT_EQ(at(march, "/result/codes/520"), "1946");
    EXPECT_THAT(checks(march), Not(Contains(HasSubstr("se tomaron como facturas"))));

    // A register takes their place for as long as it is there, and a correction keeps the kind.
    shop.call("import_rcv", shop.with_register("compra", "33;41;;1000;190"));
    EXPECT_EQ(at(shop.call("clear_rcv", shop.march(R"("direction":"compra")")), "/result/codes/520"), "1946");
    shop.call("void_purchase", fmt::format(R"({{"uid":"{}","reason":"monto"}})", rent));
    string corrected = shop.buy(2'000, "Factura", "2025-03-07", "9", rent);
    EXPECT_EQ(at(shop.f29(), "/result/codes/520"), "1970");
    EXPECT_EQ(at(shop.call("set_own_purchase_kind", classify(corrected, "giro")), "/result/codes/520"), "2303");

    EXPECT_EQ(shop.refused("set_own_purchase_kind", classify(rent, "giro")), "No se encontró el documento");
    EXPECT_EQ(shop.refused("set_own_purchase_kind", classify(goods, "")), "Clasificación no válida");
    stop_clock(*parse_time("2025-04-01T15:00:00Z"));
    shop.call("mark_f29_declared", shop.march(R"("declared77":2303,"declared91":0)"));
    EXPECT_EQ(shop.refused("set_own_purchase_kind", classify(goods, "uso_comun")), declared);
}

TEST(F29, ADeclaredMonthIsLockedAndHandsOnItsRemnant) {
    Taxpayer shop;
    shop.call("save_tax_profile",
              R"({"profile":{"regime":"14d3","ppm_rate_ppm":10000,"due_day":20,"utm_decimals":2}})");
    shop.call("add_tax_document", shop.march(R"("input":{"direction":"compra","sii_type":33,"tax_minor":690})"));
    shop.document(shop.sell(1000), "Factura");
    EXPECT_EQ(shop.refused("mark_f29_declared", shop.march(R"("declared77":500,"declared91":4)")),
              "Solo se declaran meses ya terminados");
    stop_clock(*parse_time("2025-04-01T15:00:00Z"));
    EXPECT_THAT(
        shop.refused("mark_f29_declared", shop.march(R"("declared77":0,"declared91":0,"seen77":0,"seen91":0)")),
        testing::StartsWith("El total del borrador cambió mientras tenías esto abierto: era $0 y ahora es $10."));
    auto march = shop.call("mark_f29_declared", shop.march(R"("declared77":500,"declared91":4,"folio":" 8812 ")"));
    EXPECT_EQ(at(march, "/status") + " " + at(march, "/declared/folio") + " " + at(march, "/due_date"),
              "declarado 8812 2025-04-20");
    EXPECT_EQ(shop.last_note(), "Marcó el F29 como declarado: total $4 · remanente $500 · difiere del borrador en −$6");
    for (auto [command, args] : vector<std::pair<string, string>>{
             {"save_f29_inputs", shop.march(R"("inputs":{})")},
             {"mark_f29_declared", shop.march(R"("declared77":0,"declared91":0)")},
             {"add_tax_document", shop.march(R"("input":{"direction":"venta","sii_type":33})")},
             {"delete_tax_document", R"({"id":1})"},
             {"set_tax_document_kind", R"({"id":1,"kind":"giro"})"},
             {"import_rcv", shop.with_register("venta", "33;1;;1;0")},
             {"clear_rcv", shop.march(R"("direction":"venta")")}})
        EXPECT_EQ(shop.refused(command, args), declared) << command;

    auto april = shop.f29("2025-04");
    EXPECT_EQ(at(april, "/remnant_suggested") + " " + at(april, "/remnant_from") + " " + at(april, "/result/complete"),
              "500 2025-03 false");
    auto typed = [&](string_view inputs) {
        return shop.call("save_f29_inputs", shop.of_month("2025-04", fmt::format(R"("inputs":{{{}}})", inputs)));
    };
    EXPECT_EQ(at(typed(R"("remnant_amount":0)"), "/result/complete"), "true");
    EXPECT_EQ(at(typed(R"("remnant_amount":1000000000000,"utm_prev":1,"utm_cur":10000000)"), "/result/notes/0/code"),
              "504");
    april = typed(R"("utm_prev":300,"utm_cur":330)");
    EXPECT_EQ(at(april, "/result/codes/504"), "551");
    EXPECT_THAT(listed(april.at("periods"), {"period", "status", "declared_91"}),
                ElementsAre("2025-04 borrador null", "2025-03 declarado 4"));

    // A sale of the declared month is voided: its credit note belongs to the month that is open.
    const auto lacks_credit_note =
        Contains(HasSubstr("Anulaste VEN-000001, que ya declaraste en el F29 de marzo 2025"));
    EXPECT_THAT(checks(april), Not(lacks_credit_note));
    shop.annul(shop.value<string>("SELECT uid FROM sales"));
    EXPECT_THAT(checks(shop.f29("2025-04")), lacks_credit_note);
    EXPECT_THAT(checks(shop.f29("2025-05")), Not(lacks_credit_note));
    string note = R"("input":{"direction":"venta","sii_type":61,"net_minor":1000,"tax_minor":190})";
    EXPECT_THAT(checks(shop.call("add_tax_document", shop.of_month("2025-04", note))), Not(lacks_credit_note));

    march = shop.call("reopen_f29", shop.march(R"("reason":" rectifiqué ")"));
    EXPECT_EQ(shop.value<string>("SELECT reason FROM audit_log ORDER BY id DESC"), "rectifiqué");
    EXPECT_EQ(at(march, "/declared") + " " + at(march, "/periods/1/declared_91"), "null null");
    EXPECT_EQ(at(shop.f29("2025-04"), "/remnant_suggested"), "null");
}

TEST(F29, ADeclaredMonthStaysAsItWasDeclared) {
    Taxpayer shop;
    auto october = [&](string_view more = "") { return shop.of_month("2024-10", more); };
    auto set_rate = [&](int rate_ppm) {
        shop.call("save_tax_profile",
                  fmt::format(R"({{"profile":{{"regime":"14d3","ppm_rate_ppm":{},"utm_decimals":2}}}})", rate_ppm));
    };
    auto figures = [](const json::value& month) {
        return fmt::format("{} {} {}", at(month, "/result/codes/91"), at(month, "/profile/ppm_rate_ppm"),
                           month.at("declared").is_null() ? "-" : at(month, "/declared/codes/91"));
    };
    set_rate(2500);
    shop.call("add_tax_document",
              october(R"("input":{"direction":"venta","sii_type":39,"net_minor":83949600,"tax_minor":4403200})"));
    shop.call("mark_f29_declared", october(R"("declared77":0,"declared91":4613074)"));
    set_rate(1250);
    EXPECT_EQ(figures(shop.f29("2024-10")), "4613074 2500 4613074");

    // One that was declared before its profile was kept.
    shop.db().script(
        "UPDATE f29_periods SET status = 'borrador';"
        "UPDATE f29_periods SET inputs_json = json_remove(inputs_json, '$.kept_profile');"
        "UPDATE f29_periods SET status = 'declarado'");
    EXPECT_EQ(figures(shop.f29("2024-10")), "4613074 2500 4613074");

    // The records go on, and what the form said stays.
    shop.document(shop.sell(1'000'000, "2024-10-05"), "Factura");
    EXPECT_EQ(figures(shop.f29("2024-10")), "4805574 2500 4613074");

    auto reopened = shop.call("reopen_f29", october(R"("reason":"rectifico")"));
    EXPECT_EQ(figures(reopened), "4805574 2500 -");
    auto inputs = reopened.at("inputs").as_object();
    inputs["kept_profile"] = nullptr;
    EXPECT_EQ(figures(shop.ask("save_f29_inputs", {{"period", "2024-10"}, {"inputs", inputs}})), "4699387 1250 -");
}

TEST(F29, TheRemnantIsReadjustedByTheMonthsInWhichItWasDeclared) {
    Taxpayer shop;
    auto november = [&](string_view inputs) {
        return shop.call("save_f29_inputs", shop.of_month("2024-11", fmt::format(R"("inputs":{{{}}})", inputs)));
    };
    EXPECT_THAT(listed(november(R"("remnant_amount":10000000,"utm_prev":66628)").at("result").at("notes"), {"text"}),
                ElementsAre("Falta la UTM de diciembre 2024 para reajustar el remanente."));
    EXPECT_EQ(at(november(R"("remnant_amount":10000000,"utm_prev":66628,"utm_cur":67294)"), "/result/codes/504"),
              "10099958");
}

TEST(F29, ARemnantLowersWhatIsExpectedBeforeItsUtmIsKnown) {
    Taxpayer shop;
    shop.document(shop.sell(100'000), "Factura");
    auto expected = [&] { return at(shop.call("pending_duties"), "/0/amount_minor"); };
    EXPECT_EQ(expected(), "19000");
    shop.call("mark_f29_declared", shop.of_month("2025-02", R"("declared77":18000,"declared91":0)"));
    EXPECT_EQ(expected(), "1000");
    EXPECT_EQ(at(shop.f29(), "/result/notes/0/text"),
              "Falta la UTM de marzo 2025 y la de abril 2025 para reajustar el remanente.");
    shop.call("save_f29_inputs", shop.march(R"("inputs":{"utm_prev":60000,"utm_cur":61000})"));
    EXPECT_EQ(expected(), "700");
}

TEST(F29, AUtmIsTypedOnce) {
    Taxpayer shop;
    shop.call("save_payroll_indicators", R"({"period":"2024-11","indicators":{"params":{"utm":66628}},"source":null})");
    shop.call("save_f29_inputs", shop.of_month("2024-12", R"("inputs":{"utm_prev":67294,"utm_cur":67429})"));
    auto november = shop.call("save_f29_inputs", shop.of_month("2024-11", R"("inputs":{"remnant_amount":10000000})"));
    EXPECT_EQ(at(november, "/result/codes/504") + " " + at(november, "/utm_own") + " " + at(november, "/utm_next"),
              "10099958 66628 67294");
    EXPECT_EQ(at(shop.f29("2025-01"), "/utm_own") + " " + at(shop.f29("2025-01"), "/utm_next"), "67429 null");
}

TEST(F29, WhatComesAfterItsMonthWasDeclaredCountsOnce) {
    Taxpayer shop;
    auto typed_in_march = [](string_view document) {
        return Taxpayer::march(fmt::format(R"("input":{{{}}})", document));
    };
    auto credit = [&](const char* period) { return at(shop.f29(period), "/result/codes/77"); };
    shop.buy(10'000, "Factura", "2025-02-10", "11");
    string sale = shop.document(shop.sell(3000, "2025-02-20"), "Factura");
    shop.call("mark_f29_declared", shop.of_month("2025-02", R"("declared77":1330,"declared91":0,"folio":"88")"));
    stop_clock(*parse_time("2025-03-15T15:00:00Z"));
    EXPECT_THAT(checks(shop.f29()), ElementsAre(own_data));
    shop.buy(2000, "Factura", "2025-02-28", "12");
    shop.annul(sale);
    shop.document(shop.sell(100, "2025-02-28"), "Factura");

    const auto late = Contains(HasSubstr("después de declarar febrero 2025: COM-000002, con $380 de IVA"));
    EXPECT_THAT(checks(shop.f29()), late);
    EXPECT_THAT(checks(shop.f29("2025-04")), Not(late));
    EXPECT_THAT(checks(shop.f29("2025-02")),
                IsSupersetOf({HasSubstr("COM-000002, con $380 de IVA. Ese crédito no está en lo que declaraste."
                                        " No reabras este mes: agrégalo a mano en el F29 de marzo 2025."),
                              HasSubstr("Documentaste después de declarar: VEN-000002, con $19 de IVA")}));
    EXPECT_THAT(json::serialize(shop.call("alerts")), HasSubstr("Revisa el F29 de febrero 2025"));

    // Reopened and filed again as it was, it still lacks them.
    shop.call("reopen_f29", shop.of_month("2025-02", R"("reason":"para mirar")"));
    stop_clock(*parse_time("2025-03-16T15:00:00Z"));
    shop.call("mark_f29_declared", shop.of_month("2025-02", R"("declared77":1330,"declared91":0,"folio":"88")"));
    EXPECT_THAT(checks(shop.f29()), late);

    // Typed in where they belong, neither counts in February once more.
    string invoice = R"("direction":"compra","sii_type":33,"net_minor":2000,"tax_minor":380)";
    shop.call("add_tax_document", typed_in_march(invoice + R"(,"folio":"12","issue_date":"2025-02-28")"));
    shop.call("add_tax_document",
              typed_in_march(R"("direction":"venta","sii_type":61,"net_minor":3000,"tax_minor":570)"));
    EXPECT_THAT(checks(shop.f29()), Not(late));
    EXPECT_EQ(credit("2025-03") + " " + credit("2025-02"), "950 1311");
    auto february = shop.call("reopen_f29", shop.of_month("2025-02", R"("reason":"me equivoqué")"));
    EXPECT_EQ(at(february, "/result/codes/77") + " " + at(february, "/filed_before"),
              R"(1311 {"declared_77":1330,"declared_91":0,"folio":"88"})");
    EXPECT_THAT(checks(february), Contains(HasSubstr("en el F29 de marzo 2025 lo que ORVANE tiene como COM-000002")));

    // What another month has is not typed in.
    for (auto [document, month] :
         {std::pair(invoice + R"(,"folio":"12")", "marzo 2025"),
          {invoice, "marzo 2025"},
          {R"("direction":"compra","sii_type":33,"tax_minor":1900,"folio":"11")", "febrero 2025 (COM-000001)"}})
        EXPECT_THAT(shop.refused("add_tax_document", typed_in_march(document)),
                    StartsWith(fmt::format("Ese documento ya está en el F29 de {}", month)));
}

TEST(F29, ADeclaredDocumentThatIsNotedAnewCountsOnlyByItsDifference) {
    Taxpayer shop;
    auto buy = [&](int64_t net, string_view folio) { return shop.buy(net, "Factura", "2025-02-10", folio); };
    auto sell = [&](int64_t net, int folio, const string& date = "2025-02-20") {
        shop.next_folio = folio;
        return shop.document(shop.sell(net, date), "Factura");
    };
    auto reject = [&](const string& uid) {
        shop.call("void_purchase", fmt::format(R"({{"uid":"{}","reason":"mal anotada"}})", uid));
    };
    auto declare = [&](int64_t remnant) {
        shop.call("mark_f29_declared",
                  shop.of_month("2025-02", fmt::format(R"("declared77":{},"declared91":0)", remnant)));
    };
    string cheaper = buy(10'000, "11"), same = buy(20'000, "12"), gone = buy(30'000, "13"), unnumbered = buy(400, ""),
           renumbered = shop.buy(5000, "Factura", "2025-02-11", "15");
    string kept = sell(1000, 1), dearer = sell(2000, 2), later = sell(3000, 3), undone = sell(4000, 4);
    declare(9576);
    stop_clock(*parse_time("2025-03-15T15:00:00Z"));
    for (auto& uid : {cheaper, same, gone, unnumbered, renumbered}) reject(uid);
    for (auto& uid : {kept, dearer, later, undone}) shop.annul(uid);
    buy(9000, "11"), buy(20'000, "12"), buy(400, "");
    shop.buy(5000, "Factura", "2025-02-11", "16", renumbered);
    sell(1000, 1), sell(2500, 2), sell(3000, 3, "2025-03-01");

    const auto cheaper_told = HasSubstr(
        "Corregiste COM-000006 después de declarar febrero 2025, y su IVA bajó $190. Si fue por"
        " una nota de crédito (tipo 61), basta con que esté en el F29 de su mes; si estaba mal anotado, rectifica");
    const auto gone_told = HasSubstr("Anulaste COM-000003, con $5.700 de IVA que ya usaste en el F29 de febrero 2025");
    const auto dearer_told = HasSubstr("y su IVA subió $95: falta declararlo");
    const auto later_told = HasSubstr("El F29 de febrero 2025 ya tiene el documento de VEN-000007: cuenta solo allá");
    const auto undone_told = HasSubstr("Anulaste VEN-000004, que ya declaraste en el F29 de febrero 2025");
    EXPECT_THAT(checks(shop.f29()),
                UnorderedElementsAre(own_data, cheaper_told, gone_told, dearer_told, later_told, undone_told));
    EXPECT_THAT(documents(shop.f29()), IsEmpty());
    EXPECT_THAT(checks(shop.f29("2025-04")), ElementsAre(own_data));
    EXPECT_THAT(checks(shop.f29("2025-02")),
                UnorderedElementsAre(own_data, cheaper_told, gone_told, dearer_told,
                                     HasSubstr("1 venta(s) documentada(s) por $4.760 se anularon")));

    // Neither by hand nor with the register of another month is it claimed once more.
    EXPECT_THAT(shop.refused("add_tax_document",
                             shop.march(R"("input":{"direction":"compra","sii_type":33,"folio":"11","net_minor":9000,)"
                                        R"("tax_minor":1710})")),
                StartsWith("Ese documento ya está en el F29 de febrero 2025 (COM-000006)"));
    shop.call("update_supplier",
              fmt::format(R"({{"uid":"{}","input":{{"name":"Sur","rut":"76123456-0"}}}})", shop.supplier));
    string register_lines = "33;0011;10/02/2025;9000;1710;;76123456-0\n33;13;10/02/2025;30000;5700;;76123456-0\n";
    EXPECT_EQ(at(shop.call("import_rcv", shop.with_register("compra", register_lines + "33;14;;1;0")), "/elsewhere"),
              R"([{"period":"2025-02","documents":2}])");
    shop.call("clear_rcv", shop.march(R"("direction":"compra")"));

    shop.buy(30'000, "Nota de crédito", "2025-03-12");
    EXPECT_THAT(checks(shop.f29()), Not(Contains(gone_told)));
    shop.call("reopen_f29", shop.of_month("2025-02", R"("reason":"rectifico")"));
    stop_clock(*parse_time("2025-03-16T15:00:00Z"));
    declare(4921);
    EXPECT_THAT(checks(shop.f29("2025-02")), Not(Contains(AnyOf(cheaper_told, dearer_told, gone_told))));
}

TEST(F29, ADocumentThatIsNotedAnewKeepsTheMonthThatHadDeclaredIt) {
    Taxpayer shop;
    string bought = shop.buy(10'000, "Factura", "2025-02-10", "4410"),
           sold = shop.document(shop.sell(1000, "2025-02-20"), "Factura");
    auto both = [&] {
        string vat;
        for (auto month : {"2025-02", "2025-03"}) {
            auto codes = shop.f29(month).at("result").at("codes");
            vat += fmt::format("{}-{} ", at(codes, "/538"), at(codes, "/537"));
        }
        return vat;
    };
    auto declare = [&](string_view day, int64_t remnant) {
        stop_clock(*parse_time(fmt::format("2025-03-{}T15:00:00Z", day)));
        shop.call("mark_f29_declared",
                  shop.of_month("2025-02", fmt::format(R"("declared77":{},"declared91":0)", remnant)));
    };
    declare("15", 1710);
    stop_clock(*parse_time("2025-03-16T15:00:00Z"));
    shop.call("void_purchase", fmt::format(R"({{"uid":"{}","reason":"mal anotada"}})", bought));
    shop.annul(sold);
    shop.buy(11'000, "Factura", "2025-03-16", "04410");
    shop.next_folio = 77;
    shop.document(shop.sell(900, "2025-03-16"), "Factura");
    EXPECT_EQ(both(), "171-2090 0-0 ");

    // A credit note for the difference is all that the sale still needs.
    const auto less_sold = Contains(HasSubstr("y su IVA bajó $19. Si fue por una nota de crédito (tipo 61)"));
    EXPECT_THAT(checks(shop.f29()), less_sold);
    string note = R"("input":{"direction":"venta","sii_type":61,"net_minor":100,"tax_minor":19,"folio":"1"})";
    auto noted = shop.call("add_tax_document", shop.march(note));
    EXPECT_THAT(checks(noted), Not(less_sold));

    shop.call("reopen_f29", shop.of_month("2025-02", R"("reason":"rectifico")"));
    EXPECT_EQ(both(), "171-2090 -19-0 ");
    declare("17", 1919);
    EXPECT_EQ(both(), "171-2090 -19-0 ");
    EXPECT_THAT(checks(shop.f29()), Not(Contains(HasSubstr("Corregiste"))));
}

TEST(F29, ItsPaymentIsFoundInTheAccounts) {
    Taxpayer shop;
    string bank = at(
        shop.call("create_money_account", R"({"input":{"kind":"banco","name":"Banco","opening_minor":0}})"), "/0/uid");
    shop.call("mark_f29_declared", shop.of_month("2025-01", R"("declared77":0,"declared91":5000)"));
    shop.call("mark_f29_declared", shop.of_month("2025-02", R"("declared77":0,"declared91":5000)"));
    auto transfer = [&](string_view from, string_view to, int64_t amount, string_view notes) {
        shop.call("transfer_money", fmt::format(R"({{"input":{{"from_uid":"{}","to_uid":"{}","date":"2025-03-10",)"
                                                R"("amount_minor":{},"notes":"{}"}}}})",
                                                from, to, amount, notes));
    };
    auto payments = [&] {
        return at(shop.f29("2025-01"), "/declared/payment") + " " + at(shop.f29("2025-02"), "/declared/payment");
    };
    const string taxes = "Sueldos e impuestos";
    transfer(bank, "Retiros del dueño", 5000, "");
    EXPECT_EQ(payments(), "null null");
    transfer(bank, taxes, 5000, "");
    EXPECT_EQ(payments(), R"(null {"date":"2025-03-10","amount_minor":5000})");
    transfer(bank, taxes, 5150, "F29 enero 2025");
    transfer(bank, taxes, 5000, "otra vez");
    EXPECT_EQ(at(shop.f29("2025-02"), "/declared/payment/amount_minor"), "5000");
    string outside = shop.value<string>("SELECT uid FROM money_accounts WHERE name = ?1", taxes);
    transfer(outside, bank, 5000, "me equivoqué");
    EXPECT_EQ(payments(), R"({"date":"2025-03-10","amount_minor":5150} {"date":"2025-03-10","amount_minor":5000})");
    // Its fine is an expense too, paid from there.
    for (auto [description, account, noted] : {std::tuple{"Multa e intereses del F29 enero 2025", outside, 150},
                                               {"Multa del F29 de diciembre 2024", outside, 150},
                                               {"Multa de Previred", outside, 150},
                                               {"Patente", bank, 150},
                                               {"Multa", outside, 300}}) {
        shop.ask("register_expense", {{"input",
                                       {{"category_id", shop.value<int64_t>("SELECT id FROM expense_categories"
                                                                            " WHERE name LIKE 'Impuestos%'")},
                                        {"date", "2025-03-11"},
                                        {"description", description},
                                        {"total_minor", 150},
                                        {"tax_included", false},
                                        {"paid_method", "Transferencia"},
                                        {"paid_account_uid", account}}}});
        EXPECT_EQ(at(shop.f29("2025-01"), "/declared/noted_fines_minor"), std::to_string(noted)) << description;
    }
    EXPECT_EQ(at(shop.f29("2025-02"), "/declared/noted_fines_minor"), "0");  // not due yet
    transfer(outside, bank, 5000, "todo mal");
    EXPECT_EQ(at(shop.f29("2025-02"), "/declared/payment"), "null");
    // One that is undone is the very one, though a later one has its amount.
    transfer(bank, taxes, 5000, "F29 febrero 2025");
    string of_february = shop.value<string>("SELECT uid FROM money_transfers ORDER BY id DESC");
    transfer(bank, taxes, 5000, "Previred febrero 2025");
    EXPECT_EQ(at(shop.f29("2025-02"), "/declared/payment/amount_minor"), "5000");
    shop.call("undo_transfer", Shop::of(of_february));
    EXPECT_EQ(at(shop.f29("2025-02"), "/declared/payment"), "null");
}

TEST(F29, WhatWasTypedInForAVoidedPurchaseIsNamed) {
    Taxpayer shop;
    shop.call("mark_f29_declared", shop.of_month("2025-02", R"("declared77":0,"declared91":0)"));
    stop_clock(*parse_time("2025-03-15T15:00:00Z"));
    string late = shop.buy(2000, "Factura", "2025-02-28", "4588");
    shop.call("add_tax_document", shop.march(R"("input":{"direction":"compra","sii_type":33,"folio":"4588",)"
                                             R"("issue_date":"2025-02-28","net_minor":2000,"tax_minor":380})"));
    const auto named =
        Contains(StartsWith("aviso Anulaste COM-000001, pero su documento 4588 sigue en este F29 con"
                            " $380 de IVA"));
    EXPECT_THAT(checks(shop.f29()), Not(named));
    shop.call("void_purchase", fmt::format(R"({{"uid":"{}","reason":"otro folio"}})", late));
    shop.buy(2000, "Factura", "2025-02-28", "4598");
    EXPECT_THAT(checks(shop.f29()), AllOf(named, Contains(HasSubstr("febrero 2025: COM-000002, con $380 de IVA"))));
    EXPECT_THAT(checks(shop.f29("2025-02")), Not(named));
    shop.buy(2000, "Factura", "2025-02-28", "4588");
    EXPECT_THAT(checks(shop.f29()), Not(named));

    // February was declared without it.
    auto settled = [&](string_view noted) {
        string days = R"("booked":[],"taxed":["2025-02-28"],"notedAt":)";
        return json::serialize(shop.call("settled_months", fmt::format("{{{}{}}}", days, noted)));
    };
    EXPECT_EQ(settled("null"), R"({"closed":[],"declared":["2025-02"],"late":[],"imported":[]})");
    EXPECT_EQ(settled(R"("2025-03-15T15:00:00Z")"), R"({"closed":[],"declared":[],"late":["2025-02"],"imported":[]})");
}

TEST(F29, WhatWasSavedWithoutARateIsNamed) {
    Taxpayer shop;
    auto set_rate = [&](int rate_ppm) {
        shop.call("update_business", fmt::format(R"({{"patch":{{"tax_rate_user_ppm":{}}}}})", rate_ppm));
    };
    set_rate(0);
    shop.document(shop.sell(119'000), "Boleta");
    shop.document(shop.sell(5000), "Factura exenta");
    shop.buy(499'600);
    shop.buy(700, "Factura exenta");
    set_rate(190'000);
    EXPECT_THAT(checks(shop.f29()),
                ElementsAre(StartsWith("aviso 1 venta(s) del mes por $119.000 se guardaron sin IVA, cuando aún no"
                                       " tenías una tasa: VEN-000001."),
                            StartsWith("aviso 1 compra(s) del mes por $499.600 se guardaron sin IVA"), own_data));
    shop.call("update_business", R"({"patch":{"tax_enabled":false}})");
    EXPECT_THAT(checks(shop.f29()), ElementsAre(own_data));
}

TEST(F29, WhatNoRegisterHoldsIsAskedFor) {
    Taxpayer shop;
    shop.document(shop.sell(1000), "Boleta");
    shop.document(shop.sell(2000), "Boleta");
    shop.document(shop.sell(4000), "Factura");
    shop.sell(5000);
    shop.spend(400'000, false, "Honorarios");
    const auto undocumented = StartsWith("aviso 1 venta(s) del mes por $5.950 siguen sin documentar");
    const auto lacks_boletas = StartsWith(
        "aviso El registro de ventas no trae boletas, y en ORVANE hay 2"
        " documentada(s) con $570 de IVA");
    const auto lacks_fees = StartsWith("aviso Hay 1 gasto(s) de Honorarios este mes por $400.000");
    EXPECT_THAT(checks(shop.f29()), ElementsAre(undocumented, own_data, lacks_fees));
    auto imported = shop.call("import_rcv", shop.with_register("venta", "33;1;01/03/2025;4000;760")).at("view");
    EXPECT_THAT(checks(imported), ElementsAre(undocumented, lacks_boletas, own_data, lacks_fees));
    shop.call("save_f29_inputs", shop.march(R"("inputs":{"manual":{"151":61000}})"));
    auto whole =
        shop.call("add_tax_document",
                  shop.march(R"("input":{"direction":"venta","sii_type":39,"net_minor":3000,"tax_minor":570})"));
    EXPECT_THAT(checks(whole), ElementsAre(undocumented, own_data));
}

TEST(F29, ASaleWithoutDocumentCanStillBeGivenOne) {
    Taxpayer shop;
    string sale = shop.sell(1000);
    shop.call("set_documentation_not_applicable", Shop::of(sale));
    shop.document(sale, "Factura");
    EXPECT_THAT(documents(shop.f29()), ElementsAre("orvane venta 33 190 VEN-000001"));
}

TEST(F29, ExemptLinesStandInTheirOwnBox) {
    Taxpayer shop;
    auto sell = [&](const string& lines, string_view kind) {
        string uid = shop.draft(lines, R"(,"customer_uid":"u-ana")", "2025-03-10");
        shop.effect(uid, "credito", "", R"("2025-12-31")");
        shop.document(uid, kind);
    };
    const string exempt = R"({"description":"Clase","qty_milli":1000,"unit_price_minor":25000,"discount_ppm":0,)"
                          R"("taxable":false})";
    sell(exempt, "Factura exenta");
    sell(exempt, "Boleta exenta");
    sell(exempt + "," + Shop::line("Silla", 1, 10'000), "Boleta");
    auto march = shop.f29();
    EXPECT_THAT(documents(march), UnorderedElementsAre("orvane venta 34 0 VEN-000001", "orvane venta 41 0 VEN-000002",
                                                       "orvane venta 39 1900 VEN-000003"));
    vector<string> boxes;
    for (string code : {"586", "142", "110", "111"}) boxes.push_back(at(march, "/result/codes/" + code));
    EXPECT_THAT(boxes, ElementsAre("2", "75000", "1", "1900"));
}

TEST(F29, NoVatIsLostUnderAnExemptDocument) {
    Taxpayer shop;
    string sale = shop.document(shop.sell(1000), "Factura");
    for (string kind : {"Factura exenta", "Boleta exenta"})
        EXPECT_THAT(shop.refused("mark_documented",
                                 fmt::format(R"({{"uid":"{}","reference":{{"doc_kind":"{}"}}}})", sale, kind)),
                    HasSubstr("elige «Factura» o «Boleta»"));
    EXPECT_THAT(
        shop.refused("register_purchase",
                     fmt::format(R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-05","receive_stock":false,)"
                                 R"("doc_kind":"Factura exenta","lines":[{{"description":"Madera","qty_milli":1000,)"
                                 R"("unit_cost_minor":100,"taxable":true}}]}}}})",
                                 shop.supplier)),
        HasSubstr("desmarca el IVA"));

    // One that was noted so before.
    const auto told = Contains(StartsWith("aviso 1 documento(s) exento(s) con IVA por $190")).Times(1);
    shop.make_up("UPDATE external_doc_refs SET doc_kind = 'Factura exenta'");
    EXPECT_THAT(checks(shop.f29()), told);
    shop.document(sale, "Boleta");
    EXPECT_THAT(checks(shop.f29()), Not(told));
}

TEST(F29, WhatIsTypedIsChecked) {
    Taxpayer shop;
    auto profile = [](string_view members) { return fmt::format(R"({{"profile":{{"regime":{}}}}})", members); };
    auto inputs = [&](string_view members) { return shop.march(fmt::format(R"("inputs":{{{}}})", members)); };
    auto document = [&](string_view members) {
        return shop.march(fmt::format(R"("input":{{"direction":"venta","sii_type":{}}})", members));
    };
    for (auto [command, args, message] : vector<std::tuple<string, string, string>>{
             {"f29", shop.of_month("2025-13"), "El período debe tener el formato AAAA-MM"},
             {"save_tax_profile", profile(R"("14D3","due_day":0)"), "Régimen tributario no válido"},
             {"save_tax_profile", profile(R"("14a","ppm_rate_ppm":100001)"), "La tasa de PPM debe estar"},
             {"save_tax_profile", profile(R"("14a","common_use_ppm":-1)"), "La proporción de uso común"},
             {"save_tax_profile", profile(R"("14a","due_day":29)"), "Revisa los decimales de UTM"},
             {"save_tax_profile", profile(R"("14a","utm_decimals":7)"), "Revisa los decimales de UTM"},
             {"save_f29_inputs", inputs(R"("utm_cur":0)"), "Revisa los montos ingresados"},
             {"save_f29_inputs", inputs(R"("ppm_credit":-3)"), "Revisa los montos ingresados"},
             {"save_f29_inputs", inputs(R"("manual":{"49b":1})"), "Código 49b no válido"},
             {"save_f29_inputs", inputs(R"("manual":{"50":-1,"100":1})"), "El código 100 no se ingresa a mano"},
             {"save_f29_inputs", inputs(R"("manual":{"151":-1})"), "Revisa el monto del código 151"},
             {"save_f29_inputs", inputs(R"("kept_profile":{"regime":"14a","due_day":29})"), "Revisa los decimales"},
             {"mark_f29_declared", shop.of_month("2025-02", R"("declared77":-1,"declared91":0)"),
              "Revisa los montos declarados"},
             {"reopen_f29", shop.march(R"("reason":" ")"), "Indica por qué se reabre"},
             {"add_tax_document", document("1000"), "Revisa el tipo de documento"},
             {"add_tax_document", document(R"(33,"purchase_kind":"Giro")"), "Clasificación de compra no válida"},
             {"add_tax_document", document(R"(33,"doc_count":0)"), "Revisa la cantidad y los montos"},
             {"add_tax_document", document(R"(33,"tax_minor":-1000000000001)"), "Revisa la cantidad y los montos"},
             {"add_tax_document", document(R"(61,"net_minor":-100000,"tax_minor":-19000)"),
              "Escribe los montos de la nota de crédito sin signo menos"},
             {"add_tax_document", document(R"(34,"tax_minor":190)"), "Un documento exento no lleva IVA"},
             {"add_tax_document", document(R"(33,"issue_date":" ")"), "La fecha no es una fecha válida"}})
        EXPECT_THAT(shop.refused(command, args), StartsWith(message)) << args;
}

TEST(TaxForms, NothingStoredKeepsADraftFromShowing) {
    Taxpayer shop;
    shop.db().script(
        R"(INSERT INTO settings (key, value_json, updated_at)
            VALUES ('impuestos.perfil', '{"regime":"14a","due_day":-5}', '');
        INSERT INTO f29_periods (period, inputs_json, updated_at) VALUES ('2025-03', '{"ppm_credit":null}', '');
        INSERT INTO f22_years (year, inputs_json, updated_at) VALUES (2025, '{"art21":"x"}', ''))");
    EXPECT_EQ(at(shop.f29(), "/profile/regime") + " " + at(shop.f29(), "/inputs/ppm_credit") + " " +
                  at(shop.f22(), "/inputs/art21"),
              "14d3 0 0");

    for (int made = 0; made < 3; ++made) shop.document(shop.sell(100), "Factura");
    shop.rewrite_sales("UPDATE sales SET net_minor = 4000000000000000000, tax_minor = 4000000000000000000");
    EXPECT_EQ(at(shop.f29(), "/result/codes/91"), std::to_string(INT64_MAX));
}

}  // namespace
}  // namespace orvane
