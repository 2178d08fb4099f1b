#include "platform/process.hpp"

#include "base/error.hpp"

#include <glib.h>

namespace orvane {

void start_another(const vector<string>& arguments) {
    std::error_code failed;
    string program = std::filesystem::read_symlink("/proc/self/exe", failed);
    if (failed) throw Error("interno", failed.message());

    vector<char*> argv{program.data()};
    for (const string& argument : arguments) argv.push_back(const_cast<char*>(argument.c_str()));
    argv.push_back(nullptr);
    GError* error = nullptr;
    if (!g_spawn_async(nullptr, argv.data(), nullptr, G_SPAWN_DEFAULT, nullptr, nullptr, nullptr, &error)) {
        string reason = error->message;
        g_error_free(error);
        throw Error("interno", "no se pudo abrir otra ventana: " + reason);
    }
}

}  // namespace orvane
