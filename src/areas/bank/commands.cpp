#include "areas/commands.hpp"

namespace orvane {

vector<Command> bank_commands() { return {}; }

}  // namespace orvane
