// The road of every call: {"call": NAME, "args": {…}} comes from the page, {"ok": …} or {"refused": …} goes back.
#pragma once

#include "store/command.hpp"

namespace orvane {

const vector<Command>& all_commands();
const Command* find_command(string_view name);
void dispatch(Program& program, string_view message, const Reply& reply);  // answers at once, or later for long work

}  // namespace orvane
