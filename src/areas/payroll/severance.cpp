#include "areas/payroll/calculation.hpp"
#include "areas/payroll/payroll.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/month.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

// The law takes the UF of the month before the end; its own month does when that one was never saved.
IndicatorsView indicators_for(const View& view, const string& end_date) {
    string month = period_of(end_date);
    IndicatorsView before = load_indicators(view, add_months(month, -1));
    return before.saved ? before : load_indicators(view, month);
}

constexpr uint32_t overtime_column = 2102, allowance_column = 2311;

// What every month brings, taxable or not. The law leaves out overtime and the family allowance.
vector<PayLine> monthly_pay(const Worker& worker, const IndicatorsView& month) {
    PayslipResult whole_month = draft_payslip(worker, {.days = 30}, month).result;
    vector<PayLine> lines = std::move(whole_month.taxable_earnings);
    std::ranges::move(whole_month.other_earnings, std::back_inserter(lines));
    std::erase_if(lines, [](auto& line) { return line.lre == overtime_column || line.lre == allowance_column; });
    return lines;
}

string list_of(const vector<PayLine>& lines) {
    vector<string> texts;
    for (auto& line : lines) texts.push_back(fmt::format("{} {}", line.label, format_pesos(line.amount)));
    return join(texts, " + ");
}

}  // namespace

SeveranceView severance(View& view, int64_t worker_id, const SeveranceForm& form) {
    Worker worker = worker_by_id(view, worker_id);
    string end_date = require_date("La fecha de término", form.end_date);
    check_severance_form(form);
    IndicatorsView month = indicators_for(view, end_date);
    vector<PayLine> pay = monthly_pay(worker, month);
    int64_t suggested_base = sum_of(pay);

    SeveranceInput input{
        .rules = month.indicators.severance,
        .start_date = worker.start_date,
        .end_date = end_date,
        .cause = *form.cause,
        .notice_given = form.notice_given,
        .base_172 = form.base_172.value_or(suggested_base),
        .vacation_base = form.vacation_base.value_or(worker.terms.base_salary),
        .pending_vacation_days_e2 = not_below_zero(form.pending_vacation_days_e2),
        .vacation_taken_days_e2 = not_below_zero(form.vacation_taken_days_e2),
        .afc_offset = not_below_zero(form.afc_offset),
        .deductions = form.deductions,
    };
    if (input.rules.uf_e2 <= 0) input.rules.uf_e2 = month.indicators.params.uf_e2;

    SeveranceResult result = calculate_severance(input);
    if (!form.base_172) {
        result.info(
            fmt::format("Última remuneración según la ficha: {}. No cuentan las horas extra ni la asignación familiar.",
                        list_of(pay)));
        if (worker.terms.gratification == "art50" && std::ranges::count(pay, "gratificacion", &PayLine::key) == 0)
            result.falta(
                "A la última remuneración le falta la gratificación del art. 50:"
                " ingresa el ingreso mínimo y su regla en los indicadores del mes.");
    }
    if (string used = month.from_period.value_or(month.period); used != period_of(end_date))
        result.info(fmt::format("La UF y las reglas de este finiquito son las de {}.", month_name(used)));
    if (worker.is_owner)
        result.add_first(NoteSeverity::aviso,
                         "El sueldo empresarial no nace de un contrato de trabajo:"
                         " normalmente no hay finiquito ni indemnizaciones. Confírmalo con tu contador.");
    if (!month.saved)
        result.add_first(NoteSeverity::falta,
                         "Faltan los indicadores del mes anterior al término (UF y reglas del finiquito).");
    return {worker, form, input, result, suggested_base, month.period, month.saved};
}

}  // namespace orvane
