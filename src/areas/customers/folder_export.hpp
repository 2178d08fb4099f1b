#pragma once

#include "areas/customers/records.hpp"
#include "store/command.hpp"

namespace orvane {

// The customer's documents, readable, in a new folder of his name inside `folder`.
Job<ExportedFolder> export_customer_folder(Program& program, const string& uid, const string& folder);

}  // namespace orvane
