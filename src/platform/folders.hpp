// Where this user's desktop keeps things.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

path data_folder();       // the program's own: ~/.local/share/OrvaneERP
path documents_folder();  // the desktop's Documents, or the data folder where the desktop names none

// Whether another computer serves the folder that the file lies (or will lie) in.
bool on_network(const path& file);

}  // namespace orvane
