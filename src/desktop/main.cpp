#include "base/text.hpp"
#include "desktop/head_start.hpp"
#include "desktop/window.hpp"
#include "platform/folders.hpp"

#include <sys/resource.h>

#include <iostream>

using namespace orvane;

namespace {

// The business stands behind --empresa. The other two are for tests and measurements.
struct Arguments {
    optional<string> company;
    WindowMode mode;

    explicit Arguments(span<char*> given) {
        for (size_t i = 1; i < given.size(); ++i) {
            string_view argument = given[i];
            if (argument == "--empresa" && !company && i + 1 < given.size()) company = given[++i];
            mode.automation |= argument == "--automation";
            mode.until_usable |= argument == "--until-usable";
        }
    }
};

void run(const Arguments& arguments) {
    Window window(arguments.mode);
    auto keys = desktop_key_store();
    Program program({data_folder(), documents_folder(), arguments.company}, *keys, window);
    HeadStart calls(program);
    window.show([&](string_view message, const Reply& reply) { calls.ask(message, reply); });
}

}  // namespace

int main(int count, char** arguments) {
    constexpr rlimit none{};
    setrlimit(RLIMIT_CORE, &none);  // the file that a crash leaves would hold the business's key
    g_set_prgname("orvane-erp");
    g_set_application_name("ORVANE ERP");
    g_setenv("LANGUAGE", "es", true);  // of the desktop's own dialogs
    // The page is drawn without a graphics driver, so the libraries need not start one to see what it can do.
    g_setenv("GDK_GL", "disable", false);
    g_setenv("WEBKIT_DISABLE_DMABUF_RENDERER", "1", false);
    if (!gtk_init_check(nullptr, nullptr)) {
        std::cerr << "no se pudo iniciar ORVANE ERP: no hay una pantalla\n";
        return 1;
    }
    try {
        run(Arguments(span(arguments, size_t(count))));
        return 0;
    } catch (const std::exception& error) {
        std::cerr << "no se pudo iniciar ORVANE ERP: " << error.what() << "\n";
        show_error(nullptr, "No se pudo iniciar ORVANE ERP", upper_first(error.what()));
        return 1;
    }
}
