#include "areas/payroll/emitted.hpp"
#include "employer.hpp"

using testing::ElementsAre;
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
    auto month = business.of_march("payroll");
    EXPECT_THAT(texts(month.at("rows"), {"/worker/name", "/status", "/total_earnings"}),
                ElementsAre("A, since the 15th: nueva: 340000", "B, until the 1st: nueva: 20000",
                            "F, inactive: borrador: 240000"));
    EXPECT_EQ(at(month, "/total_to_pay"), "490920");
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
    business.indicators("2025-03", R"({"afp":[{"name":" MODELO ","rate_ppm":105800}]})");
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
    business.indicators("2025-01");
    EXPECT_EQ(settled(), "2025-03: 4100000: 4000000: 0: 3521111: false");
    business.indicators("2025-03", R"({"params":{"uf_e2":4000000}})");
    EXPECT_EQ(settled(), "2025-03: 4100000: 4000000: 0: 3600000: true");
    business.indicators("2025-02", R"({"severance":{"uf_e2":3900000}})");
    EXPECT_EQ(settled(), "2025-02: 4100000: 4000000: 0: 3510000: true");

    EXPECT_EQ(business.refused("severance", args(R"({"cause":null})")), "Elige la causal de término");
    EXPECT_EQ(business.refused("severance", args(R"({"pending_vacation_days_e2":100001})")),
              "Revisa los días de feriado");
    for (auto date : {R"({"end_date":"0001-01-01"})", R"({"end_date":"9999-12-31"})"})
        EXPECT_THAT(at(business.call("severance", args(date)), "/result/notes/0/text"),
                    StartsWith("Faltan los indicadores del mes anterior"));
}

}  // namespace
}  // namespace orvane
