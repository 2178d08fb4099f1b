#include "areas/commands.hpp"

namespace orvane {

vector<Command> payroll_commands() { return {}; }

}  // namespace orvane
