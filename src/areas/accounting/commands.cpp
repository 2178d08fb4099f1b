#include "areas/commands.hpp"

namespace orvane {

vector<Command> accounting_commands() { return {}; }

}  // namespace orvane
