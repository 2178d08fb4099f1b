// The built page, which the program carries inside itself. The build writes the table.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

struct PageFile {
    const char* name;  // as the page asks for it: /index.html
    const char* media_type;
    size_t size;
    span<const uint8_t> packed;  // one brotli stream
};

span<const PageFile> page_files();

}  // namespace orvane
