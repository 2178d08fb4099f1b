// What is refused when it is saved, so that no payslip has to refuse when it is shown.
#include "areas/payroll/calculation.hpp"
#include "areas/payroll/payroll.hpp"
#include "base/limits.hpp"
#include "base/text.hpp"

#include <boost/json.hpp>

namespace orvane {
namespace {

constexpr int64_t most_figure = 10'000'000'000;  // the product of any two still fits
constexpr int64_t most_overtime_hours = 31 * 24, most_vacation_days = 1000;

void check_figures(const json::value& value) {
    if (auto* number = value.if_int64(); number && !within(*number, -most_figure, most_figure)) out_of_range();
    if (auto* list = value.if_array())
        for (auto& item : *list) check_figures(item);
    if (auto* record = value.if_object())
        for (auto& member : *record) check_figures(member.value());
}

void check_figures(const Record auto& record) { check_figures(json::parse(to_json(record))); }

void check_items(const auto& items, string_view kind) {
    for (auto& item : items) {
        string label = trim(item.label);
        if (label.empty() || count_chars(item.label) > 80)
            refuse("cada {} necesita un nombre (hasta 80 caracteres)", kind);
        if (item.amount < 0) refuse("el {} «{}» no puede ser negativo", kind, label);
    }
}

void check_tax_brackets(const vector<TaxBracket>& brackets) {
    int64_t below = 0;
    for (size_t number = 1; auto& [up_to, factor_ppm, rebate] : brackets) {
        if (up_to ? *up_to <= below : number < brackets.size())
            refuse("los tramos del impuesto único deben ir de menor a mayor (solo el último sin límite)");
        if (!is_rate(factor_ppm) || rebate < 0) refuse("revisa el factor y la cantidad a rebajar del tramo {}", number);
        below = up_to.value_or(below);
        ++number;
    }
}

}  // namespace

Terms checked_terms(Terms terms, bool is_owner) {
    require_choice<ContractKind>(terms.contract, "tipo de contrato no válido");
    require_choice<GratificationMode>(terms.gratification, "tipo de gratificación no válido");
    require_choice<HealthKind>(terms.health, "sistema de salud no válido");
    if (terms.base_salary <= 0) refuse("ingresa el {}", is_owner ? "monto del sueldo empresarial" : "sueldo base");
    if (!within(terms.weekly_hours, 1, 60)) refuse("la jornada semanal debe estar entre 1 y 60 horas");
    if (!is_rate(terms.overtime_surcharge_ppm)) refuse("el recargo de las horas extra debe estar entre 0 % y 100 %");
    if (terms.gratification == "fija" && terms.gratification_amount <= 0)
        refuse("ingresa el monto de la gratificación pactada");
    if (terms.health == "isapre" && !(terms.isapre_plan_uf_e4 > 0 || terms.isapre_plan_clp > 0))
        refuse("ingresa el valor del plan de Isapre (en UF o en pesos)");
    if (!within(terms.family_loads, 0, 30) || !within(terms.invalid_loads, 0, 30 - terms.family_loads))
        refuse("revisa el número de cargas familiares");
    if (terms.allowance_income.value_or(0) < 0) refuse("el ingreso para la asignación familiar no puede ser negativo");
    if (terms.apv && !(terms.apv->amount_clp > 0 || terms.apv->amount_uf_e4 > 0))
        refuse("ingresa el monto del APV (en pesos o en UF)");
    if (!within(terms.region, 1, 16) || terms.disability > 3)
        refuse("revisa la región (1 a 16) y el código de discapacidad (0 a 3)");
    terms.afp = optional_text(terms.afp, 40, "el nombre de la AFP");
    if (terms.afp) terms.afp = fund_name(*terms.afp);
    terms.health_name = optional_text(terms.health_name, 40, "el nombre de la Isapre");
    check_items(terms.items, "haber");
    check_items(terms.deductions, "descuento");
    check_figures(terms);
    return terms;
}

void check_month(const PayslipMonth& month) {
    if (!within(month.days, 0, 30)) refuse("los días trabajados deben estar entre 0 y 30");
    if (month.overtime_hours_e2 < 0 || month.advance < 0)
        refuse("las horas extra y el anticipo no pueden ser negativos");
    check_items(month.items, "haber");
    check_items(month.deductions, "descuento");
    if (month.overtime_hours_e2 > most_overtime_hours * 100) out_of_range();
    check_figures(month);
}

string fund_name(string_view text) {
    string name = trim(text);
    return lower(name).starts_with("afp ") ? trim(string_view(name).substr(4)) : name;
}

void check_indicators(const Indicators& indicators) {
    auto& params = indicators.params;
    if (std::min({params.uf_e2, params.utm, params.imm, params.cap_pension_uf_e4, params.cap_afc_uf_e4}) < 0)
        refuse("los indicadores no pueden ser negativos");

    vector<int64_t> rates = {params.health_ppm,
                             params.afc.worker_indefinite_ppm,
                             params.afc.employer_indefinite_ppm,
                             params.afc.employer_fixed_ppm,
                             params.afc.employer_eleven_years_ppm,
                             params.accident_ppm,
                             params.overtime_surcharge_ppm};
    vector<string> names;
    for (auto& rate : params.employer) rates.push_back(rate.rate_ppm), names.push_back(trim(rate.label));
    for (auto& afp : indicators.afp) rates.push_back(afp.rate_ppm), names.push_back(trim(afp.name));
    if (!std::ranges::all_of(rates, is_rate)) refuse("las tasas deben estar entre 0 % y 100 %");
    if (std::ranges::any_of(names, &string::empty)) refuse("cada AFP y cada aporte del empleador necesita un nombre");

    check_tax_brackets(params.tax_brackets);
    check_figures(indicators);
    if (indicators.severance.vacation_days_per_year > most_vacation_days_per_year) refuse("revisa los días de feriado");
}

void check_severance_form(const SeveranceForm& form) {
    if (!form.cause) refuse("elige la causal de término");
    if (std::max(form.pending_vacation_days_e2, form.vacation_taken_days_e2) > most_vacation_days * 100)
        refuse("revisa los días de feriado");
    if (std::min(form.base_172.value_or(0), form.vacation_base.value_or(0)) < 0)
        refuse("la remuneración no puede ser negativa");
    check_figures(form);
}

}  // namespace orvane
