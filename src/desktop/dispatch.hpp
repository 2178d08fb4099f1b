// The road of every call: {"call": NAME, "args": {…}} comes from the page, {"ok": …} or {"refused": …} goes back.
// An answer names the last entry of the audit log that it knows of. With a change of what it showed, the page names
// that entry as "shown": then nothing is overwritten that another window has changed since.
#pragma once

#include "store/command.hpp"

namespace orvane {

const vector<Command>& all_commands();
const Command* find_command(string_view name);
void dispatch(Program& program, string_view message, const Reply& reply);  // answers at once, or later for long work

}  // namespace orvane
