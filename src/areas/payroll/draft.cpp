// A payslip that is not frozen: the person's terms, the month's data and the month's indicators, calculated anew.
#include "areas/payroll/calculation.hpp"
#include "areas/payroll/payroll.hpp"
#include "base/month.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

constexpr uint32_t fixed_bonus_column = 2111, variable_bonus_column = 2113;

optional<int64_t> afp_rate(const optional<string>& name, const vector<AfpRate>& rates) {
    auto plain = [](string_view text) { return lower(fund_name(text)); };
    if (!name) return nullopt;
    auto rate = std::ranges::find(rates, plain(*name), [&](auto& rate) { return plain(rate.name); });
    return rate == rates.end() ? nullopt : optional(rate->rate_ppm);
}

Health health_of(const Terms& terms) {
    Health health{find_text<HealthKind>(terms.health).value_or(HealthKind::fonasa)};
    if (health.kind != HealthKind::isapre) return health;
    if (terms.isapre_plan_uf_e4 > 0) health.plan_uf_e4 = terms.isapre_plan_uf_e4;
    if (terms.isapre_plan_clp > 0) health.plan_clp = terms.isapre_plan_clp;
    return health;
}

// The law's full week, as it stands on the month's last day.
int64_t legal_week_hours(const string& period) {
    return period < "2024-04" ? 45 : period < "2026-04" ? 44 : period < "2028-04" ? 42 : 40;
}

WorkerTerms worker_terms(const Worker& worker, const string& period, const vector<AfpRate>& rates) {
    auto& terms = worker.terms;
    return {
        .contract = find_text<ContractKind>(terms.contract).value_or(ContractKind::indefinido),
        .owner_salary = worker.is_owner,
        .afp_ppm = afp_rate(terms.afp, rates),
        .afp_name = terms.afp,
        .health = health_of(terms),
        .health_name = terms.health_name,
        .afc = terms.afc,
        .employer_contrib = terms.employer_contrib,
        .accident = terms.accident,
        .weekly_hours = terms.weekly_hours,
        .family_loads = terms.family_loads,
        .invalid_loads = terms.invalid_loads,
        .allowance_income = terms.allowance_income,
        .apv = terms.apv,
        .eleven_years = worker.start_date <= add_months(period, -11 * 12) + "-01",
    };
}

PayslipInput input_of(const Worker& worker, const PayslipMonth& month, const IndicatorsView& given) {
    auto& terms = worker.terms;
    auto& indicators = given.indicators;
    int64_t days_in_service = orvane::days_in_service(worker, given.period);
    PayslipInput input{
        .params = indicators.params,
        .worker = worker_terms(worker, given.period, indicators.afp),
        .base_salary = terms.base_salary,
        .days = month.days.value_or(days_in_service),
        .overtime_hours_e2 = month.overtime_hours_e2,
        .overtime_surcharge_ppm = terms.overtime_surcharge_ppm,
        .gratification = find_text<GratificationMode>(terms.gratification).value_or(GratificationMode::ninguna),
        .gratification_amount = terms.gratification_amount,
        .deductions = terms.deductions,
        .advance = month.advance,
        .days_in_service = days_in_service,
        .legal_week_hours = legal_week_hours(given.period),
    };
    auto add_items = [&](const vector<EarningItem>& items, uint32_t column) {
        for (auto item : items) {
            if (item.taxable && !item.lre) item.lre = column;
            input.items.push_back(item);
        }
    };
    add_items(terms.items, fixed_bonus_column);
    add_items(month.items, variable_bonus_column);
    input.deductions.insert(input.deductions.end(), month.deductions.begin(), month.deductions.end());
    return input;
}

}  // namespace

PayslipView draft_payslip(const Worker& worker, const PayslipMonth& month, const IndicatorsView& given) {
    PayslipView slip{.period = given.period, .worker = worker, .month = month};
    slip.input = input_of(worker, month, given);
    slip.days_suggested = slip.input.days_in_service;
    slip.result = calculate_payslip(slip.input);
    slip.indicators_saved = given.saved;
    slip.indicators_source = given.source;
    slip.default_pay_date = period_bounds(given.period).last;

    auto lacks = [&](string text) { slip.result.add_first(NoteSeverity::falta, std::move(text)); };
    if (worker.terms.afp && !slip.input.worker.afp_ppm)
        lacks(fmt::format("Falta la tasa de la AFP {} en los indicadores del mes{}.", *worker.terms.afp,
                          given.indicators.afp.empty() ? "" : " (revisa que el nombre coincida)"));
    if (given.from_period)
        lacks(
            fmt::format("Los indicadores de este mes no están confirmados: se están usando los de {}."
                        " Revísalos y guárdalos antes de emitir.",
                        *given.from_period));
    else if (!given.saved)
        lacks("Faltan los indicadores del mes (UF, UTM, topes, tasas de AFP y tabla del impuesto único).");
    return slip;
}

}  // namespace orvane
