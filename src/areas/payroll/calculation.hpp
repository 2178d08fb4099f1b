// The two calculations of payroll. They know no database and never refuse: what is missing becomes a note.
// The page has the same two, in payslip.ts and severance.ts, and both sides run through the same cases.
#pragma once

#include "areas/payroll/records.hpp"

namespace orvane {

PayslipResult calculate_payslip(const PayslipInput& input);
SeveranceResult calculate_severance(const SeveranceInput& input);

constexpr int64_t most_vacation_days_per_year = 365;

inline bool is_part_time(optional<int64_t> weekly_hours) { return weekly_hours && *weekly_hours <= 30; }

optional<uint32_t> lre_cause(TerminationCause cause);
int64_t sum_of(const vector<PayLine>& lines);
optional<int64_t> uf_in_pesos(int64_t amount_uf_e4, int64_t uf_e2);  // none unless both are known
void add_deductions(vector<PayLine>& lines, const vector<DeductionItem>& deductions);

}  // namespace orvane
