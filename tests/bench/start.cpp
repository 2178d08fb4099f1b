#include "bench/bench.hpp"

namespace orvane {
namespace {

// The window needs a desktop with a password store, which the tests of the window know how to make.
const Section start("start", [](Bench& bench) {
    path build = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    FILE* said =
        popen(fmt::format("node '{}/bench/start.mjs' '{}'", tests_folder().string(), build.string()).c_str(), "r");
    double first_ms, later_ms;
    bool told = fscanf(said, "%lf %lf", &first_ms, &later_ms) == 2;
    if (pclose(said) != 0 || !told) throw std::runtime_error("the program did not start");
    bench.report("start to the usable page", first_ms, later_ms, 1000);
});

}  // namespace
}  // namespace orvane
