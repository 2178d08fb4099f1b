// The electronic remuneration book: one line an emitted payslip, in the labour directorate's columns and codes.
#pragma once

#include "areas/payroll/emitted.hpp"

namespace orvane {

LreFile write_lre(const string& business_rut, const string& period, const PayrollSettings& employer,
                  const EmittedPayslips& payslips);

}  // namespace orvane
