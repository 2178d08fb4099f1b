#include "areas/sales/sales.hpp"
#include "shop.hpp"

using testing::ElementsAre;

namespace orvane {
namespace {

string line(string_view change) {  // a good line but for one member
    auto good = json::parse(R"({"product_uid":null,"description":"Corte","qty_milli":1000,"unit_price_minor":100,)"
                            R"("discount_ppm":0,"taxable":true})");
    return json::serialize(changed(good, json::parse(change)));
}

TEST(SaleDraft, RefusesWrongLines) {
    Shop shop;
    string many;
    for (int i = 0; i < 501; ++i) many += (i > 0 ? "," : "") + line("{}");
    struct {
        string lines;
        const char* refusal;
    } cases[] = {
        {"", "Agrega al menos un producto o servicio"},
        {many, "Un documento admite hasta 500 líneas"},
        {line(R"({"description":"  "})"), "Revisa la línea 1: la descripción es obligatoria (hasta 300 caracteres)"},
        {line("{}") + "," + line(R"({"qty_milli":0})"), "Revisa la línea 2: la cantidad debe ser mayor que cero"},
        {line(R"({"qty_milli":1000000000001})"), "Revisa la línea 1: la cantidad debe ser mayor que cero"},
        {line(R"({"unit_price_minor":-1})"), "Revisa la línea 1: el precio no es válido"},
        {line(R"({"discount_ppm":1000001})"), "Revisa la línea 1: el descuento debe estar entre 0 % y 100 %"},
        {line("{}") + "," + line(R"({"product_uid":"nadie"})"), "No se encontró el producto de la línea 2"},
        {line(R"({"qty_milli":1000000000000,"unit_price_minor":10000000000000})"),
         "El monto excede el rango permitido"},
    };
    for (auto& [lines, refusal] : cases)
        EXPECT_EQ(
            shop.refused(
                "save_sale",
                fmt::format(R"({{"input":{{"doc_type":"VEN","issue_date":"2025-03-10","lines":[{}]}},"uid":null}})",
                            lines)),
            refusal);
    EXPECT_EQ(shop.value<int64_t>("SELECT next_number FROM numbering_sequences WHERE doc_type = 'VEN'"), 1);
}

TEST(SaleDraft, EditingReplacesTheLinesAndKeepsTheNumber) {
    Shop shop;
    shop.product("Silla", 1000, 10, 10);
    string uid = shop.draft(Shop::line("Silla", 1, 900) + "," + line("{}") + "," + line(R"({"product_uid":""})"));
    EXPECT_EQ(shop.value<int64_t>("SELECT list_price_minor FROM sale_items WHERE line_no = 1"), 1000);
    string edit =
        fmt::format(R"({{"input":{{"doc_type":"FV","issue_date":"2025-03-11","lines":[{}],"terms":{{}}}},"uid":"{}"}})",
                    line("{}"), uid);
    auto sale = shop.call("save_sale", edit);
    EXPECT_EQ(at(sale, "/number"), "VEN-000001");
    EXPECT_EQ(at(sale, "/doc_type"), "VEN");
    EXPECT_EQ(at(sale, "/terms"), "null");
    EXPECT_EQ(sale.at("lines").as_array().size(), 1);
    EXPECT_THAT(history(sale), ElementsAre("Creada como borrador", "Borrador modificado"));
    shop.effect(uid);
    EXPECT_EQ(shop.refused("save_sale", edit),
              "Una venta efectuada no se modifica: anúlala con motivo y crea una nueva");
}

TEST(SaleTerms, KeepWhatBelongsToTheFormOfPayment) {
    auto checked = [](string_view terms) {
        try {
            return to_json(check_terms(from_json<SaleTerms>(terms), "2024-12-20"));
        } catch (const Error& error) { return error.text; }
    };
    auto form = [](string_view payment, string_view rest) {
        return fmt::format(R"({{"payment":"{}",{},"references":[],"receiver":null}})", payment, rest);
    };
    struct {
        string given, outcome;
    } cases[] = {
        {R"({"payment":" Tarjeta ","card":"Credito","bank":"B","operation":" 7 "})",
         form(
             "tarjeta",
             R"("card":"debito","credit_days":null,"due_date":null,"bank":null,"transfer_date":null,"operation":"7")")},
        {R"({"payment":"credito"})",
         form("credito", R"("card":null,"credit_days":30,"due_date":"2025-01-19","bank":null,"transfer_date":null,)"
                         R"("operation":null)")},
        {R"({"bank":"B","credit_days":5})",
         form("",
              R"("card":null,"credit_days":null,"due_date":null,"bank":null,"transfer_date":null,"operation":null)")},
        {R"({"payment":"debito"})", "forma de pago no válida"},
        {R"({"payment":"credito","credit_days":366})", "los días de crédito van de 1 a 365"},
        {R"({"payment":"credito","due_date":"2024-12-19"})", "el vencimiento no puede ser anterior al documento"},
        {R"({"references":[{"kind":"801"},{"kind":"801","date":"2024-12-01"}]})",
         "cada referencia necesita su número o folio (hasta 40 caracteres)"},
        {R"({"references":[{"kind":"c:Feria","folio":"1"}]})", "tipo de referencia no válido"},
        {R"({"receiver":{"rut":"12.345.678-9"}})",
         "RUT del receptor: el dígito verificador no corresponde (debería ser 5)"},
    };
    for (auto& [given, outcome] : cases) EXPECT_EQ(checked(given), outcome) << given;
    auto terms = json::parse(
        checked(R"({"references":[{"kind":"C: Feria ","folio":" 1 "}],"receiver":{"rut":"12.345.678-5","name":" "}})"));
    EXPECT_EQ(at(terms, "/references/0/kind"), "C:Feria");
    EXPECT_EQ(at(terms, "/receiver/rut"), "12345678-5");
}

TEST(ListSales, FindsByNumberAndCustomer) {
    Shop shop;
    string occasional = shop.draft(line("{}")), known = shop.credit_draft(line("{}"));
    auto found = [&](const string& filter) {
        auto sales = shop.call("list_sales", fmt::format(R"({{"filter":{}}})", filter));
        vector<string> numbers;
        for (auto& sale : sales.as_array()) numbers.push_back(at(sale, "/number"));
        return numbers;
    };
    shop.annul(shop.draft(line("{}")));
    EXPECT_THAT(found("{}"), ElementsAre("VEN-000002", "VEN-000001"));
    EXPECT_THAT(found(R"({"query":" rojas "})"), ElementsAre("VEN-000002"));
    EXPECT_THAT(found(R"({"query":"ocasional","view":"borradores"})"), ElementsAre("VEN-000001"));
    EXPECT_THAT(found(R"({"query":"ven-3"})"), ElementsAre());
    EXPECT_THAT(found(R"({"query":"ven-3","view":"anuladas"})"), ElementsAre("VEN-000003"));
    EXPECT_THAT(found(R"({"view":"pendientes_doc"})"), ElementsAre());
}

}  // namespace
}  // namespace orvane
