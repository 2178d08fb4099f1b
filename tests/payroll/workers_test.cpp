#include "employer.hpp"

using testing::ElementsAre;

namespace orvane {
namespace {

const string too_large = "El monto excede el rango permitido";

TEST(Workers, AreStoredTidyAndListedActiveAndOwnersFirst) {
    Employer business;
    business.hire(R"({"name":"zoila","is_owner":true,"active":false})");
    business.hire(R"({"name":"Beto"})");
    auto ana = business.call(
        "save_worker",
        business.worker_args(
            R"({"name":" ana ","rut":" 7.654.321-6","position":" ","end_date":"  ","terms":{"afp":" Uno "}})"));
    business.hire(R"({"name":"Yuri","is_owner":true,"end_date":"2020-03-01"})");
    business.hire(R"({"name":"Álvaro"})");
    EXPECT_THAT(texts(json::array{ana}, {"/rut", "/position", "/end_date", "/terms/afp", "/terms/health"}),
                ElementsAre("7654321-6: null: null: Uno: fonasa"));
    EXPECT_THAT(texts(business.call("workers"), {"/name"}), ElementsAre("Yuri", "Álvaro", "ana", "Beto", "zoila"));

    EXPECT_EQ(business.refused("save_worker", business.worker_args(R"({"rut":"76543216"})", 2)),
              "Ya existe una persona con el RUT 7654321-6 (ana)");
    EXPECT_EQ(business.refused("save_worker", business.worker_args("{}", 9)), "No se encontró esa persona");
    EXPECT_EQ(at(business.call("save_worker", business.worker_args(R"({"name":"Roberto"})", 2)), "/id"), "2");
    EXPECT_THAT(
        business.db().rows<string>(
            "SELECT after_json ->> 'texto' FROM audit_log WHERE entity = 'trabajador' AND entity_id IN ('1', '2')"
            " ORDER BY id"),
        ElementsAre("Agregó a zoila (sueldo empresarial)", "Agregó a Beto", "Actualizó los datos de Roberto"));

    business.db().script("UPDATE workers SET terms_json = '{}'");
    EXPECT_EQ(at(business.call("workers"), "/0/terms/base_salary"), "0");
}

TEST(Workers, WhatCannotBeRightIsRefused) {
    Employer business;
    for (auto [changes, message] : std::initializer_list<std::pair<string, string>>{
             {R"({"rut":"7654321-0"})", "RUT: el dígito verificador no corresponde (debería ser 6)"},
             {R"({"start_date":"2025-02-30"})", "La fecha de ingreso no es una fecha válida"},
             {R"({"end_date":"2020-02-29"})", "La fecha de término no puede ser anterior a la de ingreso"},
             {R"({"terms":{"contract":"Indefinido"}})", "Tipo de contrato no válido"},
             {R"({"terms":{"base_salary":0}})", "Ingresa el sueldo base"},
             {R"({"is_owner":true,"terms":{"base_salary":0}})", "Ingresa el monto del sueldo empresarial"},
             {R"({"terms":{"weekly_hours":61}})", "La jornada semanal debe estar entre 1 y 60 horas"},
             {R"({"terms":{"overtime_surcharge_ppm":-1}})",
              "El recargo de las horas extra debe estar entre 0 % y 100 %"},
             {R"({"terms":{"gratification":"fija"}})", "Ingresa el monto de la gratificación pactada"},
             {R"({"terms":{"health":"isapre","isapre_plan_uf_e4":0}})",
              "Ingresa el valor del plan de Isapre (en UF o en pesos)"},
             {R"({"terms":{"family_loads":20,"invalid_loads":11}})", "Revisa el número de cargas familiares"},
             {R"({"terms":{"apv":{"regime":"b"}}})", "Ingresa el monto del APV (en pesos o en UF)"},
             {R"({"terms":{"region":17}})", "Revisa la región (1 a 16) y el código de discapacidad (0 a 3)"},
             {R"({"terms":{"items":[{"label":" Bono ","amount":-1}]}})", "El haber «Bono» no puede ser negativo"},
             {R"({"terms":{"deductions":[{"label":" ","amount":1}]}})",
              "Cada descuento necesita un nombre (hasta 80 caracteres)"},
             {R"({"terms":{"base_salary":10000000001}})", too_large},
             {R"({"terms":{"apv":{"regime":"a","amount_clp":1,"amount_uf_e4":-10000000001}}})", too_large},
         })
        EXPECT_EQ(business.refused("save_worker", business.worker_args(changes)), message);
    EXPECT_EQ(business.call("workers"), json::array());
}

TEST(PayrollIndicators, AMonthWithoutItsOwnBorrowsTheLatestBeforeIt) {
    Employer business;
    business.indicators("2025-03");
    business.indicators("2025-05", R"({"params":{"utm":1}})");
    business.indicators("2025-05", R"({"params":{"utm":69000}})");
    json::array months;
    for (auto period : {"2025-02", " 2025-03 ", "2025-04", "2026-01"})
        months.push_back(business.call("payroll_indicators", fmt::format(R"({{"period":"{}"}})", period)));
    EXPECT_THAT(texts(months, {"/period", "/saved", "/from_period", "/indicators/params/utm", "/updated_at"}),
                ElementsAre("2025-02: false: null: 0: null", "2025-03: true: null: 68000: 2025-03-14T18:00:00Z",
                            "2025-04: false: 2025-03: 68000: null", "2026-01: false: 2025-05: 69000: null"));
}

TEST(PayrollIndicators, WhatCannotBeRightIsRefused) {
    Employer business;
    const string disorder = "Los tramos del impuesto único deben ir de menor a mayor (solo el último sin límite)";
    for (auto [changes, message] : std::initializer_list<std::pair<string, string>>{
             {R"({"params":{"utm":-1}})", "Los indicadores no pueden ser negativos"},
             {R"({"afp":[{"name":" ","rate_ppm":-1}]})", "Las tasas deben estar entre 0 % y 100 %"},
             {R"({"afp":[{"name":" ","rate_ppm":1000000}]})",
              "Cada AFP y cada aporte del empleador necesita un nombre"},
             {R"({"params":{"tax_brackets":[[10,0],[10,0]]}})", disorder},
             {R"({"params":{"tax_brackets":[[null,0],[10,0]]}})", disorder},
             {R"({"params":{"tax_brackets":[[10,0],[null,0,-1]]}})",
              "Revisa el factor y la cantidad a rebajar del tramo 2"},
             {R"({"params":{"gratification":{"cap_imm_e4":10000000001}}})", too_large},
             {R"({"severance":{"vacation_days_per_year":366}})", "Revisa los días de feriado"},
         })
        EXPECT_EQ(business.refused("save_payroll_indicators", business.indicators_args("2025-03", changes)), message);
    for (auto settings : {R"({"ccaf":5})", R"({"mutual":4})", R"({"region":0})"})
        EXPECT_EQ(business.refused("save_payroll_settings", fmt::format(R"({{"settings":{}}})", settings)),
                  "Revisa la caja de compensación, la mutual y la región");
}

}  // namespace
}  // namespace orvane
