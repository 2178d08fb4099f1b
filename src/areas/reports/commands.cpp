#include "areas/commands.hpp"

namespace orvane {

vector<Command> reports_commands() { return {}; }

}  // namespace orvane
