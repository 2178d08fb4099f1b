// Files that the program writes where the user chose.
#pragma once

#include "store/program.hpp"

namespace orvane {

// The chosen file or folder. One inside the data folder is refused: it could take the place of a business.
path export_place(const Program& program, const string& chosen);

// The whole file at such a place, or nothing. It gets its name last, once what is noted about it is noted.
void write_export(const path& place, const Bytes& content, const function<void()>& note = {});

// What was written at a place goes again when the rest fails: nothing half done must look complete.
template <class Work>
auto or_remove(const path& written, const Work& work) {
    try {
        return work();
    } catch (...) {
        std::error_code ignored;
        std::filesystem::remove_all(written, ignored);
        throw;
    }
}

// An export's entry in the audit log, in a change of its own.
void note_export(OpenCompany& company, string_view action, string_view entity, const string& entity_id,
                 optional<string> after_json = {});

}  // namespace orvane
