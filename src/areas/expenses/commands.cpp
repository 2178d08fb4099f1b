#include "areas/commands.hpp"

namespace orvane {

vector<Command> expenses_commands() { return {}; }

}  // namespace orvane
