#include "bench/bench.hpp"

#include <iostream>

namespace orvane {
namespace {

const Section start("start", [](Bench& bench) {
    if (!getenv("DISPLAY") && !getenv("WAYLAND_DISPLAY")) {
        std::cout << "start to first usable page: no display here; try xvfb-run build/bench start\n";
        return;
    }
    TemporaryFolder home;
    string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvane-erp";
    string command = fmt::format("XDG_DATA_HOME={0} XDG_CACHE_HOME={0} '{1}' --until-usable 2>/dev/null",
                                 home.folder.string(), program);
    bench.measure("start to first usable page", 1000, [&] {
        if (std::system(command.c_str()) != 0) throw std::runtime_error("the program did not start");
    });
});

}  // namespace
}  // namespace orvane
