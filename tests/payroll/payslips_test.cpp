#include "areas/payroll/emitted.hpp"
#include "employer.hpp"

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace orvane {
namespace {

TEST(Payslips, TheMonthListsWhoeverIsOwedOneOrHasOne) {
    Employer business;
    business.indicators();
    business.hire(R"({"name":"A, since the 15th","start_date":"2025-03-15"})");
    business.hire(R"({"name":"B, until the 1st","end_date":"2025-03-01"})");
    business.hire(R"({"name":"C, gone","end_date":"2025-02-28"})");
    business.hire(R"({"name":"D, to come","start_date":"2025-04-01"})");
    business.hire(R"({"name":"E, inactive","active":false})");
    business.prepare(business.hire(R"({"name":"F, inactive","active":false})"), R"({"days":12})");
    business.hire(R"({"name":"G, inactive since he left","end_date":"2025-03-15","active":false})");
    business.hire(R"({"name":"H, inactive since he left","end_date":"2025-02-28","active":false})");
    auto month = business.of_march("payroll");
    EXPECT_THAT(texts(month.at("rows"), {"/worker/name", "/status", "/total_earnings"}),
                ElementsAre("A, since the 15th: nueva: 340000", "B, until the 1st: nueva: 20000",
                            "F, inactive: borrador: 240000", "G, inactive since he left: nueva: 300000"));
    EXPECT_EQ(at(month, "/total_to_pay"), "736380");
    EXPECT_EQ(at(business.of_march("previred"), "/pending"),
              R"(["A, since the 15th","B, until the 1st","G, inactive since he left"])");
    EXPECT_EQ(at(business.call("payslip", R"({"workerId":3,"period":"2025-02"})"), "/days_suggested"), "30");
}

TEST(Payslips, NoneIsEmittedWhileAnythingIsMissing) {
    Employer business;
    int64_t ana = business.hire(), beto = business.hire(R"({"terms":{"afp":"Modello"}})");
    auto emit = [&](int64_t worker, string_view date = "2025-03-31") {
        return business.refused("emit_payslip", business.slip_args(worker, fmt::format(R"("payDate":"{}")", date)));
    };
    EXPECT_THAT(emit(ana),
                StartsWith("Para emitir la liquidación falta:"
                           " Faltan los indicadores del mes (UF, UTM, topes, tasas de AFP y tabla del impuesto único)."
                           " Falta la tasa de la AFP Modelo en los indicadores del mes. Faltan"));
    business.indicators("2025-01");
    EXPECT_THAT(emit(ana), HasSubstr("se están usando los de 2025-01."));
    business.indicators("2025-03", R"({"afp":[{"name":" AFP MODELO ","rate_ppm":105800}]})");
    EXPECT_EQ(emit(beto),
              "Para emitir la liquidación falta:"
              " Falta la tasa de la AFP Modello en los indicadores del mes (revisa que el nombre coincida).");
    EXPECT_EQ(emit(ana, "2025-02-28"), "La fecha de pago no puede ser anterior al mes de la liquidación");
    EXPECT_EQ(business.value<int64_t>("SELECT count(*) FROM payslips"), 0);
    EXPECT_EQ(at(business.emit(ana), "/status"), "emitida");
    EXPECT_EQ(emit(ana), "Esta liquidación ya está emitida");
}

TEST(Payslips, AnEmittedOneStaysAsItWasUntilItIsVoided) {
    Employer business;
    business.indicators();
    int64_t ana = business.hire(R"({"terms":{"base_salary":3000000,"items":[{"label":"Fijo","amount":1000}]}})");
    business.prepare(ana, R"({"days":1})");
    auto draft = business.prepare(
        ana,
        R"({"items":[{"label":"Del mes","amount":2000},{"label":"Viático","amount":5,"taxable":false}],"advance":9})");
    EXPECT_THAT(texts(draft.at("input").at("items"), {"/lre"}), ElementsAre("2111", "2113", "null"));
    auto emitted = business.emit(ana);
    EXPECT_EQ(emitted.at("result"), draft.at("result"));
    EXPECT_EQ(business.value<string>(
                  "SELECT concat_ws(' ', id, tax_minor, to_pay_minor, employer_cost_minor, emitted_by) FROM payslips"),
              "1 78244 2378807 3186488 1");

    business.call("save_worker", business.worker_args(R"({"name":"Otra","terms":{"base_salary":1}})", ana));
    business.indicators("2025-03", R"({"params":{"utm":1}})");
    EXPECT_EQ(business.refused("save_payslip", business.slip_args(ana, R"("month":{})")),
              "Esta liquidación ya está emitida: anúlala para prepararla de nuevo");
    EXPECT_EQ(business.call("discard_payslip", business.slip_args(ana)), emitted);

    EXPECT_EQ(business.refused("void_payslip", R"({"id":1,"reason":" no "})"), "Indica el motivo de la anulación");
    auto voided = business.call("void_payslip", R"({"id":1,"reason":" mal "})");
    EXPECT_EQ(voided,
              changed(emitted, {{"status", "anulada"}, {"void_reason", "mal"}, {"voided_at", "2025-03-14T18:00:00Z"}}));
    EXPECT_EQ(business.refused("void_payslip", R"({"id":1,"reason":"otra vez"})"),
              "Solo se anulan liquidaciones emitidas");
    EXPECT_THAT(texts(json::array{business.of_march("payroll")}, {"/voided", "/rows/0/status"}),
                ElementsAre("1: nueva"));

    EXPECT_EQ(at(business.prepare(ana, "{}"), "/id"), "2");
    EXPECT_EQ(at(business.call("discard_payslip", business.slip_args(ana)), "/status"), "nueva");
    EXPECT_EQ(business.call("payslip_by_id", R"({"id":1})"), voided);
    EXPECT_THAT(business.db().rows<string>("SELECT after_json ->> 'texto' FROM audit_log WHERE entity = 'liquidacion'"
                                           " AND action NOT LIKE '%borrador' ORDER BY id"),
                ElementsAre("Emitió la liquidación de Ana Muñoz de 2025-03 (pago 2025-03-31, impuesto único 78244)",
                            "Anuló la liquidación de 2025-03"));
}

TEST(Payslips, WhoMayNotSeeThemChangesNone) {
    Employer business;
    int64_t ana = business.hire();
    business.forbid("remuneraciones.ver");
    business.refused("save_payslip", business.slip_args(ana, R"("month":{})"));
    EXPECT_EQ(business.value<int64_t>("SELECT count(*) FROM payslips"), 0);
}

TEST(Payslips, ADeclaredF29HoldsThosePaidInItsMonth) {
    Employer business;
    business.indicators();
    business.emit(business.hire());
    int64_t beto = business.hire();
    business.db().script(
        "INSERT INTO f29_periods (period, status, declared_77, declared_91, updated_at)"
        " VALUES ('2025-03', 'declarado', 0, 0, '')");
    const string declared = "Este F29 está marcado como declarado: reábrelo para cambiarlo";
    EXPECT_EQ(business.refused("void_payslip", R"({"id":1,"reason":"error"})"), declared);
    EXPECT_EQ(business.refused("emit_payslip", business.slip_args(beto, R"("payDate":"2025-03-31")")), declared);
    business.call("emit_payslip", business.slip_args(beto, R"("payDate":"2025-04-30")"));

    View view(business.program.company());
    auto found = [&](string first, string last) { return payslips_of_or_paid_in(view, first, last).readable; };
    EXPECT_EQ(found("2025-03", "2025-04").size(), 2u);
    EXPECT_EQ(found("2024-01", "2025-02").size(), 0u);
    ASSERT_EQ(found("2025-04", "2025-04").size(), 1u);
    EXPECT_EQ(found("2025-04", "2025-04")[0].net_paid(), 490'920);
    EXPECT_EQ(found("2025-04", "2025-04")[0].contributions(), 109'080 + 36'660);
}

// What the payslips leave owed to others is one figure on every screen. The allowance is set off against it.
TEST(Payslips, BooksPreviredAndTheYearsTaxAgree) {
    Employer business;
    business.indicators("2025-03", R"({"params":{"employer":[["sis","SIS",15400,"pension",4155,null],
        ["vida","Expectativa de vida",9000,"pension",null,null],
        ["cuenta","Cuenta individual",1000,"pension",null,null]]}})");
    auto owed = [&] {
        auto balances = business.booked("2025-03-01", "2025-03-31");
        return fmt::format("{} {} {} {}", at(business.of_march("previred"), "/total"),
                           -balances["Retenciones y leyes sociales por pagar"], -balances["Remuneraciones por pagar"],
                           at(business.call("f22", R"({"year":2025})"), "/result/codes/1411"));
    };
    business.prepare(business.hire(R"({"terms":{"base_salary":529000,"gratification":"art50","family_loads":2,
        "allowance_income":529000}})"),
                     R"({"advance":100000})");
    EXPECT_EQ(at(business.emit(1), "/result/employer_cost"), "700065");
    EXPECT_EQ(owed(), "115017 115017 585048 700065");
    EXPECT_EQ(at(business.of_march("payroll"), "/total_employer_cost"), "700065");
    auto older = json::parse(business.value<string>("SELECT snapshot_json FROM payslips"));
    business.replace_snapshot(1, json::serialize(changed(older, {{"result", {{"employer_cost", 744'079}}}})));
    EXPECT_THAT(owed(), EndsWith(" 744079"));  // it keeps the cost that it was emitted with

    auto other = business.emit(business.hire(R"({"terms":{"base_salary":3000000,"deductions":[["Casino",3000,null],
            ["Préstamo de la empresa",5000,3188]]}})"));
    int64_t tax = other.at("result").at("tax").as_int64(),
            previred = business.of_march("previred").at("total").as_int64();
    EXPECT_GT(tax, 0);
    EXPECT_THAT(owed(), StartsWith(fmt::format("{} {} ", previred, previred + tax + 3000)));
}

TEST(Payslips, TheMonthSaysWhichWeekIsFullAndWhoHasServedElevenYears) {
    Employer business;
    business.indicators("2024-01");
    business.hire(R"({"start_date":"2014-03-01","terms":{"base_salary":1,"weekly_hours":20}})");
    business.hire(R"({"start_date":"2014-03-02"})");
    vector<string> seen;
    for (auto period : {"2024-03", "2024-04", "2025-02", "2025-03", "2026-03", "2026-04", "2028-03", "2028-04"})
        for (int worker : {1, 2}) {
            auto slip = business.call("payslip", fmt::format(R"({{"workerId":{},"period":"{}"}})", worker, period));
            seen.push_back(at(slip, "/input/legal_week_hours") +
                           (at(slip, "/input/worker/eleven_years") == "true" ? " after" : ""));
        }
    EXPECT_THAT(seen, ElementsAre("45", "45", "44", "44", "44", "44", "44 after", "44", "44 after", "44 after",
                                  "42 after", "42 after", "42 after", "42 after", "40 after", "40 after"));
}

// The file was written by the first version that emitted payslips. It is never to be changed.
TEST(Payslips, ASnapshotOf2025StillReads) {
    Employer business;
    business.indicators();
    business.emit(business.hire());
    json::value stored = shared_cases("snapshot_2025");
    business.replace_snapshot(1, json::serialize(stored));
    auto shown = business.call("payslip_by_id", R"({"id":1})");
    EXPECT_EQ(changed(shown, stored), shown);
}

TEST(Payslips, OneThatCannotBeReadIsNeverPassedOverInSilence) {
    Employer business;
    business.call("update_business", R"({"patch":{"rut":"76.086.428-5"}})");
    business.indicators();
    for (int i = 0; i < 3; ++i) business.emit(business.hire());
    business.replace_snapshot(1, "{}");
    business.replace_snapshot(2, "[]");

    auto slip = business.call("payslip_by_id", R"({"id":1})");
    EXPECT_THAT(texts(json::array{slip}, {"/status", "/pay_date", "/result/complete", "/result/notes/0/severity"}),
                ElementsAre("emitida: 2025-03-31: false: falta"));
    auto summary = business.of_march("previred"), book = business.of_march("lre");
    EXPECT_EQ(at(summary, "/payslips") + at(summary, "/pending") + at(book, "/rows"), "1[]1");
    EXPECT_THAT(at(summary, "/notes/1/text"), StartsWith("2 liquidaciones emitidas no se pudieron leer"));
    EXPECT_THAT(at(book, "/warnings/0"), StartsWith("2 liquidaciones emitidas no se pudieron leer"));
    EXPECT_EQ(at(business.call("void_payslip", R"({"id":1,"reason":"dañada"})"), "/status"), "anulada");
}

TEST(Payslips, TheLargestFiguresThatAreAcceptedStillShow) {
    Employer business;
    business.call("update_business", R"({"patch":{"rut":"76.086.428-5"}})");
    auto largest = [](string text) {
        for (size_t at; (at = text.find('#')) != string::npos;) text.replace(at, 1, "10000000000");
        return text;
    };
    business.indicators(
        "2025-03",
        largest(R"({"params":{"uf_e2":#,"utm":#,"imm":#,"cap_pension_uf_e4":#,"cap_afc_uf_e4":#,"apv_b_cap_uf_e4":#,
        "gratification":[#,#],"tax_brackets":[[#,1000000,#]],
        "family_allowance":[[[#,#]],#],"overtime_surcharge_ppm":1000000},
        "previred_due_day":4000000000,"severance":[#,#,#,365,#]})"));
    int64_t ana = business.hire(
        largest(R"({"start_date":"1900-01-01","terms":{"base_salary":#,"weekly_hours":1,"gratification":"art50",
        "health":"isapre","isapre_plan_uf_e4":#,"invalid_loads":30,
        "apv":["b",null,#,null],"items":[["Bono",#,true,null]]}})"));
    for (auto month : {R"({"overtime_hours_e2":74401})", R"({"advance":10000000001})"})
        EXPECT_EQ(business.refused("save_payslip", business.slip_args(ana, fmt::format(R"("month":{})", month))),
                  "El monto excede el rango permitido");
    business.prepare(ana, largest(R"({"overtime_hours_e2":74400,"advance":#})"));
    EXPECT_EQ(at(business.emit(ana), "/result/taxable_earnings/1/amount"), "3472000000000");
    for (auto command : {"payroll", "lre"}) business.of_march(command);
    EXPECT_EQ(at(business.of_march("previred"), "/due_date"), "2025-04-30");
    for (auto cause : {"desahucio", "conclusion_obra"})
        business.call("severance",
                      fmt::format(R"({{"workerId":1,"form":{{"end_date":"2025-03-30","cause":"{}"}}}})", cause));
}

TEST(Severance, TakesTheIndicatorsOfTheMonthBeforeAndTheirUf) {
    Employer business;
    business.hire(
        R"({"terms":{"base_salary":4000000,"items":[["Bono",100000,true,null],["Colación",50000,false,null]]}})");
    auto args = [](string_view changes) {
        auto form = changed({{"end_date", "2025-03-14"}, {"cause", "desahucio"}}, json::parse(changes));
        return json::serialize(json::value{{"workerId", 1}, {"form", form}});
    };
    auto settled = [&] {
        return texts(json::array{business.call("severance", args(R"({"afc_offset":-5})"))},
                     {"/indicators_period", "/suggested_base", "/input/vacation_base", "/input/afc_offset",
                      "/result/capped_base", "/result/complete"})[0];
    };
    auto rules_of = [&] {
        string text = at(business.call("severance", args("{}")), "/result/notes");
        size_t from = text.find("La UF y las reglas");
        return from == string::npos ? "" : text.substr(from, text.find('"', from) - from);
    };
    business.indicators("2025-01");
    EXPECT_EQ(settled(), "2025-03: 4150000: 4000000: 0: 3521111: false");
    EXPECT_EQ(rules_of(), "La UF y las reglas de este finiquito son las de enero 2025.");
    business.indicators("2025-03", R"({"params":{"uf_e2":4000000}})");
    EXPECT_EQ(settled(), "2025-03: 4150000: 4000000: 0: 3600000: true");
    EXPECT_EQ(rules_of(), "");
    business.indicators("2025-02", R"({"severance":{"uf_e2":3900000}})");
    EXPECT_EQ(settled(), "2025-02: 4150000: 4000000: 0: 3510000: true");
    EXPECT_EQ(rules_of(), "La UF y las reglas de este finiquito son las de febrero 2025.");

    EXPECT_EQ(business.refused("severance", args(R"({"cause":null})")), "Elige la causal de término");
    EXPECT_EQ(business.refused("severance", args(R"({"pending_vacation_days_e2":100001})")),
              "Revisa los días de feriado");
    for (auto pay : {R"({"base_172":-1})", R"({"vacation_base":-1})"})
        EXPECT_EQ(business.refused("severance", args(pay)), "La remuneración no puede ser negativa");
    EXPECT_THAT(at(business.call("severance", args(R"({"deductions":[["Préstamo",90000000,null]]})")), "/result/notes"),
                HasSubstr("Los descuentos superan lo que corresponde pagar"));
    for (auto date : {R"({"end_date":"0001-01-01"})", R"({"end_date":"9999-12-31"})"})
        EXPECT_THAT(at(business.call("severance", args(date)), "/result/notes/0/text"),
                    StartsWith("Faltan los indicadores del mes anterior"));
}

TEST(Severance, PaysOnAllThatEveryMonthBrings) {
    Employer business;
    business.hire(R"({"start_date":"2018-01-01","terms":{"base_salary":900000,"gratification":"art50","family_loads":2,
        "allowance_income":1,"items":[["Colación",45000,false,2301],["Movilización",30000,false,2302],
        ["Sobretiempo",1000,true,2102]]}})");
    auto settle = [&] {
        auto view = business.call("severance",
                                  R"({"workerId":1,"form":{"end_date":"2025-03-31","cause":"necesidades_empresa"}})");
        string notes = at(view, "/result/notes");
        return fmt::format("{} {} {} {}", at(view, "/suggested_base"), at(view, "/result/to_pay"),
                           at(view, "/result/complete"),
                           notes.contains("Sueldo base $900.000 + Gratificación legal (art. 50) $219.115"
                                          " + Colación $45.000 + Movilización $30.000."));
    };
    business.indicators("2025-02", R"({"params":{"imm":553553}})");
    EXPECT_EQ(settle(), "1194115 9665420 true true");
    business.indicators("2025-02", R"({"params":{"imm":0}})");
    EXPECT_EQ(settle(), "975000 7912500 false false");  // and says what the gratification lacks
}

}  // namespace
}  // namespace orvane
