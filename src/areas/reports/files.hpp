// The page builds a report's file; here it is put where the user chose.
#pragma once

#include "store/command.hpp"

namespace orvane {

// The bytes come in base64: as a list of numbers, a year of the journal would hold the window for seconds.
Job<void> save_report_file(Program& program, const string& report_id, const string& chosen, const string& bytes);

}  // namespace orvane
