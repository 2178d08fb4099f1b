#include "store/damage.hpp"

#include <sqlite3.h>

namespace orvane {
namespace {

string answer_to(sqlite3* db, const char* pragma) {
    string answer;
    auto take = [](void* into, int, char** values, char**) { return *static_cast<string*>(into) = values[0], 0; };
    sqlite3_exec(db, pragma, take, &answer, nullptr);
    return answer;
}

}  // namespace

bool met_damage(sqlite3* db) {
    // A file without a key has the status 0 too, but no page size of the cipher.
    return answer_to(db, "PRAGMA cipher_status") == "0" && !answer_to(db, "PRAGMA cipher_page_size").empty();
}

void damaged_file() {
    throw DamagedFile("base_de_datos", "error de base de datos: el archivo está dañado; restaura un respaldo");
}

}  // namespace orvane
