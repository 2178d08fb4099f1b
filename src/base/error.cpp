#include "base/error.hpp"

#include <cerrno>

namespace orvane {

// On an English desktop the system's own message would be English.
void file_error(const std::error_code& error) {
    using enum std::errc;
    static const std::pair<std::errc, const char*> reasons[] = {
        {no_such_file_or_directory, "no se encontró"},
        {permission_denied, "no tienes permiso para usarlo"},
        {operation_not_permitted, "no tienes permiso para usarlo"},
        {read_only_file_system, "el disco es de solo lectura"},
        {io_error, "el disco no responde bien"},
        {no_such_device, "el disco ya no está conectado"},
        {file_exists, "ya existe"},
        {not_a_directory, "su carpeta no existe"},
        {is_a_directory, "es una carpeta"},
        {filename_too_long, "su nombre es demasiado largo"},
        {file_too_large, "es demasiado grande para ese disco"},
        {invalid_argument, "ese disco no acepta signos como : o ? en su nombre"},
    };
    if (error == no_space_on_device) throw Error("archivo", "no queda espacio en el disco");
    auto known = std::ranges::find_if(reasons, [&](auto& reason) { return error == reason.first; });
    throw Error("archivo", "error de archivo: " + (known == std::end(reasons) ? error.message() : known->second));
}

void file_error_now() { file_error(std::error_code(errno, std::generic_category())); }

}  // namespace orvane
