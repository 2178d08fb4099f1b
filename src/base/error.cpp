#include "base/error.hpp"

#include <cerrno>

namespace orvane {

void file_error(const std::error_code& error) {
    if (error == std::errc::no_space_on_device) throw Error("archivo", "no queda espacio en el disco");
    throw Error("archivo", "error de archivo: " + error.message());
}

void file_error_now() { file_error(std::error_code(errno, std::generic_category())); }

}  // namespace orvane
