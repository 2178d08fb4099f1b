#include "platform/process.hpp"

#include "base/error.hpp"

#include <glib.h>

namespace orvane {

void start_another(const vector<string>& arguments) {
    // An update may have put another program in this one's place. Then both windows stay with the one that runs.
    std::error_code replaced;
    string program = std::filesystem::canonical("/proc/self/exe", replaced);
    if (replaced) program = "/proc/self/exe";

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
