// The operations of payroll.
#pragma once

#include "areas/payroll/records.hpp"
#include "store/program.hpp"

namespace orvane {

// workers.cpp
vector<Worker> list_workers(const View& view);
Worker worker_by_id(const View& view, int64_t id);
Worker save_worker(Change& change, optional<int64_t> id, const WorkerInput& input);
int64_t days_in_service(const Worker& worker, const string& period);  // of the commercial month, 0 to 30
// The dates decide. Only of whoever has no last day does the mark say whether he left.
inline bool is_owed_payslip(const Worker& worker, const string& period) {
    return (worker.active || worker.end_date) && days_in_service(worker, period) > 0;
}

// checks.cpp
Terms checked_terms(Terms terms, bool is_owner);
void check_month(const PayslipMonth& month);
void check_indicators(const Indicators& indicators);
string fund_name(string_view text);  // "AFP Habitat" is Habitat
void check_severance_form(const SeveranceForm& form);

// settings.cpp
IndicatorsView load_indicators(const View& view, const string& period);  // the month's own, or the latest before it
IndicatorsView payroll_indicators(View& view, const string& period);
IndicatorsView save_payroll_indicators(Change& change, const string& period, const Indicators& indicators,
                                       const optional<string>& source);
PayrollSettings payroll_settings(const View& view);
PayrollSettings save_payroll_settings(Change& change, const PayrollSettings& settings);

// draft.cpp
PayslipView draft_payslip(const Worker& worker, const PayslipMonth& month, const IndicatorsView& indicators);

// payslips.cpp
PayrollMonth payroll_month(View& view, const string& period);
PayslipView payslip_of(View& view, int64_t worker_id, const string& period);
PayslipView payslip_by_id(View& view, int64_t id);
PayslipView save_payslip(Change& change, int64_t worker_id, const string& period, const PayslipMonth& month);
PayslipView emit_payslip(Change& change, int64_t worker_id, const string& period, const string& pay_date);
PayslipView void_payslip(Change& change, int64_t id, const string& reason);
PayslipView discard_payslip(Change& change, int64_t worker_id, const string& period);

// previred.cpp, book.cpp, severance.cpp
PreviredSummary previred(View& view, const string& period);
LreFile lre_book(View& view, const string& period);
LreFile export_lre(Program& program, const string& period, const string& chosen);
SeveranceView severance(View& view, int64_t worker_id, const SeveranceForm& form);

}  // namespace orvane
