#include "areas/payroll/calculation.hpp"
#include "areas/payroll/payroll.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/month.hpp"

namespace orvane {
namespace {

// The law takes the UF of the month before the end; its own month does when that one was never saved.
IndicatorsView indicators_for(const View& view, const string& end_date) {
    string month = period_of(end_date);
    IndicatorsView before = load_indicators(view, add_months(month, -1));
    return before.saved ? before : load_indicators(view, month);
}

int64_t fixed_monthly_pay(const Terms& terms) {
    int64_t pay = terms.base_salary;
    for (auto& item : terms.items)
        if (item.taxable) pay = add(pay, item.amount);
    return pay;
}

}  // namespace

SeveranceView severance(View& view, int64_t worker_id, const SeveranceForm& form) {
    Worker worker = worker_by_id(view, worker_id);
    string end_date = require_date("La fecha de término", form.end_date);
    check_severance_form(form);
    IndicatorsView month = indicators_for(view, end_date);
    int64_t suggested_base = fixed_monthly_pay(worker.terms);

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
