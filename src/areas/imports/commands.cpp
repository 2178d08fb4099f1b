#include "areas/commands.hpp"

namespace orvane {

vector<Command> imports_commands() { return {}; }

}  // namespace orvane
