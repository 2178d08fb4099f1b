// What goes in and out of payroll. Amounts without a suffix are whole pesos.
// Terms, indicators, a month's data and snapshots are also stored as JSON, and what was stored once must read for ever:
// a new member needs (may_miss, …) and goes last.
#pragma once

#include "base/notes.hpp"

namespace orvane {

// --- People ---

ENUM(TerminationCause, mutuo_acuerdo, renuncia, muerte, vencimiento_plazo, conclusion_obra, necesidades_empresa,
     desahucio, art160)

ENUM(ApvRegime, a, b)

struct Apv {  // voluntary pension saving
    ApvRegime regime;
    optional<int64_t> amount_clp, amount_uf_e4;
    optional<string> institution;
    RECORD(regime, amount_clp, amount_uf_e4, institution)
};

struct EarningItem {
    string label;
    int64_t amount;
    bool taxable = true;
    optional<uint32_t> lre;  // its column in the book
    RECORD(label, amount, (may_miss, taxable), lre)
};

struct DeductionItem {
    string label;
    int64_t amount;
    optional<uint32_t> lre;
    RECORD(label, amount, lre)
};

struct Terms {
    string contract = "indefinido";
    int64_t base_salary = 0;
    optional<int64_t> weekly_hours;
    string gratification = "ninguna";
    int64_t gratification_amount = 0;
    optional<int64_t> overtime_surcharge_ppm;
    optional<string> afp;
    string health = "fonasa";
    optional<string> health_name;
    optional<int64_t> isapre_plan_uf_e4, isapre_plan_clp;
    bool afc = false, employer_contrib = true, accident = true;
    vector<EarningItem> items;
    vector<DeductionItem> deductions;
    int64_t family_loads = 0, invalid_loads = 0;
    optional<int64_t> allowance_income;
    optional<Apv> apv;
    optional<uint32_t> region, comuna, jornada;
    uint32_t disability = 0;
    bool pensioner = false, young_subsidy = false;
    optional<uint32_t> health_lre_code;
    optional<TerminationCause> end_cause;
    RECORD(contract, base_salary, weekly_hours, (may_miss, gratification), (may_miss, gratification_amount),
           overtime_surcharge_ppm, afp, (may_miss, health), health_name, isapre_plan_uf_e4, isapre_plan_clp,
           (may_miss, afc), (may_miss, employer_contrib), (may_miss, accident), (may_miss, items),
           (may_miss, deductions), (may_miss, family_loads), (may_miss, invalid_loads), allowance_income, apv, region,
           comuna, jornada, (may_miss, disability), (may_miss, pensioner), (may_miss, young_subsidy), health_lre_code,
           end_cause)
};

struct WorkerInput {
    string rut, name;
    bool is_owner = false;
    optional<string> position;
    string start_date;
    optional<string> end_date;
    bool active = true;
    Terms terms;
    RECORD(rut, name, (may_miss, is_owner), position, start_date, end_date, (may_miss, active), terms)
};

struct Worker : WorkerInput {
    int64_t id;
    RECORD(id, rut, name, is_owner, position, start_date, end_date, active, terms)
};

struct PayrollSettings {  // in the codes of the book
    uint32_t ccaf = 0;
    optional<uint32_t> mutual, region, comuna;
    RECORD((may_miss, ccaf), mutual, region, comuna)
};

// --- The month's indicators. A figure of 0 is one that nobody has entered. ---

struct AfcRates {  // unemployment insurance
    int64_t worker_indefinite_ppm = 0, employer_indefinite_ppm = 0, employer_fixed_ppm = 0;
    int64_t employer_eleven_years_ppm = 0;  // for whoever has been employed that long
    RECORD((may_miss, worker_indefinite_ppm), (may_miss, employer_indefinite_ppm), (may_miss, employer_fixed_ppm),
           (may_miss, employer_eleven_years_ppm))
};

ENUM(EmployerRateBase, pension, afc)

struct EmployerRate {
    string code, label;
    int64_t rate_ppm;
    EmployerRateBase base = EmployerRateBase::pension;
    optional<uint32_t> lre;
    optional<string> payee;
    RECORD(code, label, rate_ppm, (may_miss, base), lre, payee)
};

struct TaxBracket {
    optional<int64_t> up_to_utm_e4;
    int64_t factor_ppm, rebate_utm_e4 = 0;
    RECORD(up_to_utm_e4, factor_ppm, (may_miss, rebate_utm_e4))
};

struct GratificationRule {
    int64_t rate_ppm, cap_imm_e4;  // the cap is a year's, in minimum incomes
    RECORD(rate_ppm, cap_imm_e4)
};

struct AllowanceBracket {
    optional<int64_t> up_to_income;
    int64_t amount;
    RECORD(up_to_income, amount)
};

struct AllowanceRule {
    vector<AllowanceBracket> brackets;
    int64_t full_days = 0;
    RECORD((may_miss, brackets), (may_miss, full_days))
};

ENUM(HealthDeduction, up_to_cap, legal_only)

struct PayrollParams {
    int64_t uf_e2 = 0, utm = 0, imm = 0, cap_pension_uf_e4 = 0, cap_afc_uf_e4 = 0, health_ppm = 0;
    AfcRates afc;
    vector<EmployerRate> employer;
    int64_t accident_ppm = 0;
    vector<TaxBracket> tax_brackets;
    optional<GratificationRule> gratification;
    int64_t overtime_surcharge_ppm = 0;
    HealthDeduction health_deduction = HealthDeduction::up_to_cap;
    optional<AllowanceRule> family_allowance;
    int64_t apv_b_cap_uf_e4 = 0;
    RECORD((may_miss, uf_e2), (may_miss, utm), (may_miss, imm), (may_miss, cap_pension_uf_e4),
           (may_miss, cap_afc_uf_e4), (may_miss, health_ppm), (may_miss, afc), (may_miss, employer),
           (may_miss, accident_ppm), (may_miss, tax_brackets), gratification, (may_miss, overtime_surcharge_ppm),
           (may_miss, health_deduction), family_allowance, (may_miss, apv_b_cap_uf_e4))
};

struct SeveranceRules {
    int64_t uf_e2 = 0, cap_uf_e4 = 0, cap_years = 0, vacation_days_per_year = 0, obra_days_per_month_e2 = 0;
    vector<string> holidays;
    RECORD((may_miss, uf_e2), (may_miss, cap_uf_e4), (may_miss, cap_years), (may_miss, vacation_days_per_year),
           (may_miss, obra_days_per_month_e2), (may_miss, holidays))
};

struct AfpRate {
    string name;
    int64_t rate_ppm;
    RECORD(name, rate_ppm)
};

struct Indicators {
    PayrollParams params;
    vector<AfpRate> afp;
    optional<uint32_t> previred_due_day;
    SeveranceRules severance;
    RECORD((may_miss, params), (may_miss, afp), previred_due_day, (may_miss, severance))
};

struct IndicatorsView {
    string period;
    Indicators indicators;
    optional<string> source;
    bool saved = false;
    optional<string> from_period, updated_at;  // the earlier month that lends them, or when the month's own were saved
    RECORD(period, indicators, source, saved, from_period, updated_at)
};

// --- A payslip ---

struct PayslipMonth {  // what the user enters for one month
    optional<int64_t> days;
    int64_t overtime_hours_e2 = 0;
    vector<EarningItem> items;
    vector<DeductionItem> deductions;
    int64_t advance = 0;
    RECORD(days, (may_miss, overtime_hours_e2), (may_miss, items), (may_miss, deductions), (may_miss, advance))
};

ENUM(ContractKind, indefinido, plazo_fijo, sin_contrato)

ENUM(GratificationMode, ninguna, art50, fija)

ENUM(HealthKind, fonasa, isapre, ninguna)

struct Health {
    HealthKind kind = HealthKind::fonasa;
    optional<int64_t> plan_uf_e4, plan_clp;
    static constexpr auto kind_with_members = HealthKind::isapre;
    RECORD(kind, plan_uf_e4, plan_clp)
};

struct WorkerTerms {  // a person as the calculation sees him
    ContractKind contract = ContractKind::indefinido;
    bool owner_salary = false;
    optional<int64_t> afp_ppm;
    optional<string> afp_name;
    Health health;
    optional<string> health_name;
    bool afc = false, employer_contrib = true, accident = true;
    optional<int64_t> weekly_hours;
    int64_t family_loads = 0, invalid_loads = 0;
    optional<int64_t> allowance_income;
    optional<Apv> apv;
    bool eleven_years = false;  // employed, on the month's first day
    RECORD((may_miss, contract), (may_miss, owner_salary), afp_ppm, afp_name, (may_miss, health), health_name,
           (may_miss, afc), (may_miss, employer_contrib), (may_miss, accident), weekly_hours, (may_miss, family_loads),
           (may_miss, invalid_loads), allowance_income, apv, (may_miss, eleven_years))
};

struct PayslipInput {
    PayrollParams params;
    WorkerTerms worker;
    int64_t base_salary, days = 30, overtime_hours_e2 = 0;
    optional<int64_t> overtime_surcharge_ppm;
    GratificationMode gratification = GratificationMode::ninguna;
    int64_t gratification_amount = 0;
    vector<EarningItem> items;
    vector<DeductionItem> deductions;
    int64_t advance = 0;
    int64_t days_in_service = 30, legal_week_hours = 45;  // the month's
    RECORD(params, worker, base_salary, (may_miss, days), (may_miss, overtime_hours_e2), overtime_surcharge_ppm,
           (may_miss, gratification), (may_miss, gratification_amount), (may_miss, items), (may_miss, deductions),
           (may_miss, advance), (may_miss, days_in_service), (may_miss, legal_week_hours))
};

struct PayLine {
    string key, label;
    int64_t amount;
    optional<uint32_t> lre;
    optional<string> detail;  // its own arithmetic
    RECORD(key, label, amount, lre, detail)
};

struct PayslipResult : Notes {
    vector<PayLine> taxable_earnings, other_earnings, legal_deductions, other_deductions, employer;
    int64_t total_taxable = 0, cap_pension = 0, cap_afc = 0, pension_base = 0, afc_base = 0, tax_base = 0, tax = 0;
    uint64_t tax_bracket = 0;
    optional<string> allowance_bracket;
    int64_t total_earnings = 0, total_deductions = 0, net = 0, advance = 0, to_pay = 0, employer_total = 0,
            employer_cost = 0;
    RECORD(taxable_earnings, other_earnings, legal_deductions, other_deductions, employer, total_taxable, cap_pension,
           cap_afc, pension_base, afc_base, tax_base, tax, tax_bracket, allowance_bracket, total_earnings,
           total_deductions, net, advance, to_pay, employer_total, employer_cost, notes, complete)
};

struct Snapshot {  // what emission freezes
    Worker worker;
    PayslipMonth month;
    PayslipInput input;
    PayslipResult result;
    optional<string> indicators_source;
    RECORD(worker, month, input, result, indicators_source)
};

ENUM(PayslipStatus, nueva, borrador, emitida, anulada)  // nothing is stored of a new one

struct PayslipView {
    optional<int64_t> id;
    string period;
    PayslipStatus status = PayslipStatus::nueva;
    Worker worker;
    PayslipMonth month;
    int64_t days_suggested;
    PayslipInput input;
    PayslipResult result;
    bool indicators_saved;
    optional<string> indicators_source, pay_date;
    string default_pay_date;
    optional<string> emitted_at, voided_at, void_reason;
    RECORD(id, period, status, worker, month, days_suggested, input, result, indicators_saved, indicators_source,
           pay_date, default_pay_date, emitted_at, voided_at, void_reason)
};

// --- The month ---

struct PayrollRow {
    Worker worker;
    optional<int64_t> payslip_id;
    PayslipStatus status;
    optional<string> pay_date;
    int64_t total_earnings, tax, to_pay, employer_cost;
    bool complete;
    RECORD(worker, payslip_id, status, pay_date, total_earnings, tax, to_pay, employer_cost, complete)
};

struct PayrollMonth {
    string period;
    bool indicators_saved;
    optional<string> indicators_from;
    vector<PayrollRow> rows;
    int64_t voided = 0, total_to_pay = 0, total_tax = 0, total_employer_cost = 0;
    RECORD(period, indicators_saved, indicators_from, rows, voided, total_to_pay, total_tax, total_employer_cost)
};

ENUM(PreviredKind, afp, apv, salud, afc, seguro_social, mutual, otro, asignacion)  // in the order shown

struct PreviredRow {
    string institution;
    PreviredKind kind;
    int64_t worker = 0, employer = 0, total = 0;
    RECORD(institution, kind, worker, employer, total)
};

struct PreviredSummary {
    string period;
    vector<PreviredRow> rows;
    int64_t total = 0;
    optional<string> due_date;
    int64_t payslips = 0;
    vector<string> pending;
    vector<Note> notes;
    RECORD(period, rows, total, due_date, payslips, pending, notes)
};

struct LreFile {
    string file_name, content;
    int64_t rows;
    string format;
    vector<string> warnings;
    RECORD(file_name, content, rows, format, warnings)
};

// --- Severance ---

struct SeveranceForm {
    string end_date;
    optional<TerminationCause> cause;
    bool notice_given = false;
    optional<int64_t> base_172, vacation_base;
    int64_t pending_vacation_days_e2 = 0, vacation_taken_days_e2 = 0, afc_offset = 0;
    vector<DeductionItem> deductions;
    RECORD(end_date, cause, (may_miss, notice_given), base_172, vacation_base, (may_miss, pending_vacation_days_e2),
           (may_miss, vacation_taken_days_e2), (may_miss, afc_offset), (may_miss, deductions))
};

struct SeveranceInput {
    SeveranceRules rules;
    string start_date, end_date;
    TerminationCause cause;
    bool notice_given;
    int64_t base_172, vacation_base, pending_vacation_days_e2, vacation_taken_days_e2, afc_offset;
    vector<DeductionItem> deductions;
    RECORD(rules, start_date, end_date, cause, notice_given, base_172, vacation_base, pending_vacation_days_e2,
           vacation_taken_days_e2, afc_offset, deductions)
};

struct SeveranceResult : Notes {
    vector<PayLine> earnings, deductions;
    int64_t total_earnings = 0, total_deductions = 0, to_pay = 0, service_years = 0, service_months = 0,
            service_days = 0, ias_years = 0, capped_base = 0, vacation_business_days_e2 = 0,
            vacation_calendar_days_e2 = 0;
    optional<uint32_t> lre_cause;
    RECORD(earnings, deductions, total_earnings, total_deductions, to_pay, service_years, service_months, service_days,
           ias_years, capped_base, vacation_business_days_e2, vacation_calendar_days_e2, lre_cause, notes, complete)
};

struct SeveranceView {
    Worker worker;
    SeveranceForm form;
    SeveranceInput input;
    SeveranceResult result;
    int64_t suggested_base;
    string indicators_period;
    bool indicators_saved;
    RECORD(worker, form, input, result, suggested_base, indicators_period, indicators_saved)
};

}  // namespace orvane
