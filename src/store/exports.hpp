// Files that the program writes where the user chose.
#pragma once

#include "store/program.hpp"

namespace orvane {

// The chosen file or folder. One inside the data folder is refused: it could take the place of a business.
path export_place(const Program& program, const string& chosen);

// The whole file at such a place, or nothing.
void write_export(const path& place, const Bytes& content);

}  // namespace orvane
