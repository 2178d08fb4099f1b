#include "areas/reports/files.hpp"

#include "base/text.hpp"
#include "store/exports.hpp"

#include <openssl/evp.h>

namespace orvane {
namespace {

constexpr size_t most_file_bytes = 200 * 1024 * 1024;

Bytes from_base64(const string& text) {
    const size_t padding = text.ends_with("==") ? 2 : text.ends_with('='), size = text.size() / 4 * 3;
    if (size > most_file_bytes + padding) refuse("el archivo es demasiado grande");
    Bytes bytes(size);
    auto* letters = reinterpret_cast<const unsigned char*>(text.data());
    if (text.size() % 4 != 0 || EVP_DecodeBlock(bytes.data(), letters, int(text.size())) != int(size))
        refuse("el contenido del archivo no es válido");
    bytes.resize(size - padding);
    return bytes;
}

}  // namespace

Job<void> save_report_file(Program& program, const string& report_id, const string& chosen, const string& bytes) {
    string extension = lower(path(chosen).extension().string());
    if (extension != ".csv" && extension != ".xlsx") refuse("el archivo debe terminar en .xlsx o .csv");
    path place = export_place(program, chosen);
    return in_background(program, [=, content = from_base64(bytes)](OpenCompany& company) {
        write_export(place, content, [&] {
            note_export(company, "reporte.exportar", "reporte", report_id, audit_json({{"archivo", place.filename()}}));
        });
    });
}

}  // namespace orvane
