#include "areas/commands.hpp"

namespace orvane {

vector<Command> tax_commands() { return {}; }

}  // namespace orvane
