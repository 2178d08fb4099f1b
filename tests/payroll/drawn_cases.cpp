// Payslips and severances for the page to calculate again: mostly likely ones, and now and then with a figure missing.
#include "areas/payroll/calculation.hpp"
#include "base/date.hpp"
#include "drawn.hpp"

namespace orvane {
namespace {

int64_t figure(Draw& draw, int64_t least, int64_t most) { return draw.chance(4) ? 0 : draw.between(least, most); }

int64_t pesos(Draw& draw) {
    return draw.between(0,
                        draw.one_of<int64_t>({20, 300'000, 900'000, 900'000, 4'000'000, 30'000'000, 10'000'000'000}));
}

vector<DeductionItem> deductions(Draw& draw) {
    vector<DeductionItem> items(draw.between(0, 2));
    for (auto& item : items) item = {"Préstamo", figure(draw, 1, 400'000), draw.maybe<uint32_t>(50, 3188)};
    return items;
}

PayrollParams params(Draw& draw) {
    PayrollParams params{
        .uf_e2 = figure(draw, 3'500'000, 4'200'000),
        .utm = figure(draw, 60'000, 72'000),
        .imm = figure(draw, 450'000, 560'000),
        .cap_pension_uf_e4 = figure(draw, 800, 900) * 1000,
        .cap_afc_uf_e4 = figure(draw, 1200, 1360) * 1000,
        .health_ppm = figure(draw, 69'999, 70'001),
        .afc = {figure(draw, 6000, 6000), figure(draw, 24'000, 24'000), figure(draw, 30'000, 30'000),
                draw.one_of({0, 8000})},
        .employer = {{"sis", "SIS", figure(draw, 14'000, 20'000), EmployerRateBase::pension, 4155},
                     {"fondo", "Fondo", figure(draw, 1, 9000), EmployerRateBase::afc}},
        .accident_ppm = figure(draw, 9000, 43'000),
        .gratification = draw.maybe(95, GratificationRule{250'000, 47'500}),
        .overtime_surcharge_ppm = figure(draw, 500'000, 500'000),
        .health_deduction = draw.one_of({HealthDeduction::up_to_cap, HealthDeduction::legal_only}),
        .family_allowance =
            draw.maybe(95, AllowanceRule{{{620'251, 22'007}, {905'941, 13'505}, {1'412'957, 4267}, {nullopt, 0}},
                                         draw.between(24, 31)}),
        .apv_b_cap_uf_e4 = figure(draw, 10'000, 500'000),
    };
    params.tax_brackets = {{135'000, 0},
                           {300'000, 40'000, 5400},
                           {500'000, 80'000, 17'400},
                           {700'000, 135'000, 44'900},
                           {nullopt, 230'000, 111'400}};
    if (draw.chance(20)) params.tax_brackets.resize(draw.between(0, 4));
    return params;
}

WorkerTerms worker(Draw& draw) {
    using enum ContractKind;
    Health isapre{HealthKind::isapre, draw.maybe(60, draw.between(5000, 150'000)), draw.maybe(70, pesos(draw))};
    Apv apv{draw.one_of({ApvRegime::a, ApvRegime::b}), draw.maybe(50, pesos(draw)),
            draw.maybe(70, draw.between(0, 600'000)), draw.maybe<string>(50, "AFP Uno")};
    return {
        .contract = draw.one_of({indefinido, indefinido, plazo_fijo, sin_contrato}),
        .owner_salary = draw.chance(15),
        .afp_ppm = draw.maybe(90, draw.between(10'400, 11'500) * 10),
        .afp_name = draw.maybe<string>(90, "Modelo"),
        .health =
            draw.one_of<Health>({{HealthKind::fonasa}, {HealthKind::fonasa}, isapre, isapre, {HealthKind::ninguna}}),
        .health_name = draw.maybe<string>(70, "Colmena"),
        .afc = draw.chance(80),
        .employer_contrib = draw.chance(85),
        .accident = draw.chance(85),
        .weekly_hours = draw.maybe(90, draw.between(20, 45)),
        .family_loads = draw.one_of({0, 0, 1, 3}),
        .invalid_loads = draw.one_of({0, 0, 0, 1}),
        .allowance_income = draw.maybe(50, draw.between(400'000, 1'600'000)),
        .apv = draw.maybe(40, apv),
        .eleven_years = draw.chance(20),
    };
}

const DrawnCases payslips("payslip", 400, [](Draw& draw) {
    using enum GratificationMode;
    PayslipInput input{
        .params = params(draw),
        .worker = worker(draw),
        .base_salary = pesos(draw),
        .days = draw.chance(60) ? 30 : draw.between(-2, 33),
        .overtime_hours_e2 = draw.chance(50) ? draw.between(0, 6000) : 0,
        .overtime_surcharge_ppm = draw.maybe(20, figure(draw, 1, 1'000'000)),
        .gratification = draw.one_of({art50, art50, fija, ninguna}),
        .gratification_amount = figure(draw, 1, 200'000),
        .items = vector<EarningItem>(draw.between(0, 3)),
        .deductions = deductions(draw),
        .advance = draw.chance(30) ? draw.between(-1000, 500'000) : 0,
        .days_in_service = draw.one_of({30, 30, 12}),
        .legal_week_hours = draw.one_of({45, 44, 42, 40}),
    };
    for (auto& item : input.items)
        item = {"Bono", figure(draw, 1, 300'000), draw.chance(60), draw.maybe<uint32_t>(60, 2111)};
    return drawn(input, calculate_payslip(input));
});

const DrawnCases severances("severance", 300, [](Draw& draw) {
    string start = draw.chance(25) ? draw.one_of<string>({"2020-01-31", "2020-02-29", "2023-03-30"})
                                   : add_days("2008-01-01", draw.between(0, 6000));
    string end = draw.chance(15) ? draw.one_of<string>({"2025-02-28", "2024-02-29", "2025-12-31", "2025-02-30"})
                                 : add_days(start, draw.between(-20, draw.one_of({400, 6000})));
    SeveranceInput input{
        .rules = {figure(draw, 3'500'000, 4'200'000),
                  figure(draw, 900'000, 900'000),
                  figure(draw, 11, 11),
                  figure(draw, 15, 20),
                  figure(draw, 100, 250),
                  {"ayer", "2025-02-30"}},
        .start_date = start,
        .end_date = end,
        .cause = draw.chance(30) ? TerminationCause::necesidades_empresa : TerminationCause(draw.between(0, 7)),
        .notice_given = draw.chance(50),
        .base_172 = pesos(draw),
        .vacation_base = pesos(draw),
        .pending_vacation_days_e2 = draw.chance(50) ? draw.between(0, 4500) : 0,
        .vacation_taken_days_e2 = draw.chance(30) ? draw.between(0, 20) * 100 : 0,
        .afc_offset = draw.chance(50) ? pesos(draw) : 0,
        .deductions = deductions(draw),
    };
    if (parse_date(end))
        for (int64_t left = draw.between(0, 4); left > 0; --left)
            input.rules.holidays.push_back(add_days(end, draw.between(draw.one_of({0, -100}), 30)));
    return drawn(input, calculate_severance(input));
});

}  // namespace
}  // namespace orvane
