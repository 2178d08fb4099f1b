#include "store/exports.hpp"

namespace orvane {
namespace {

// By what the folders are, not by how they are named: links and second mounts lead there too.
bool lies_in(const path& place, const path& folder) {
    std::error_code missing;
    path at = std::filesystem::weakly_canonical(place, missing);
    for (; at.has_relative_path(); at = at.parent_path())
        if (std::filesystem::equivalent(at, folder, missing)) return true;
    return false;
}

}  // namespace

path export_place(const Program& program, const string& chosen) {
    std::error_code empty;
    path place = std::filesystem::absolute(chosen, empty);
    // A new file takes the place of a link, so the folder that it is named in counts as well as where it leads.
    const path& data = program.place.data_folder;
    if (lies_in(place, data) || lies_in(place.parent_path(), data))
        refuse("elige una carpeta fuera de la carpeta de datos de ORVANE");
    return chosen;
}

void write_export(const path& place, const Bytes& content, const function<void()>& note) try {
    NewFile file(place);
    file.write(content);
    file.flush();
    if (note) note();
    file.keep();
} catch (const Error& error) {
    if (error.code != "archivo") throw;
    refuse("no se pudo guardar el archivo: {}", error.text);
}

void note_export(OpenCompany& company, string_view action, string_view entity, const string& entity_id,
                 optional<string> after_json) {
    Change change(company);
    change.audit(action, entity, entity_id, {}, std::move(after_json));
    change.commit();
}

}  // namespace orvane
