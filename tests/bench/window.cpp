#include "bench/bench.hpp"

namespace orvane {
namespace {

// The window needs a desktop with a password store, which the tests of the window know how to make. So a script takes
// the time, and tells "FIRST LATER GOAL NAME" in a line each.
void report_lines(Bench& bench, const char* script) {
    path build = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    string command = fmt::format("node '{}/bench/{}' '{}'", tests_folder().string(), script, build.string());
    FILE* said = popen(command.c_str(), "r");
    double first, later, goal;
    char name[200];
    int told = 0;
    while (fscanf(said, "%lf %lf %lf %199[^\n]", &first, &later, &goal, name) == 4) {
        bench.report(name, first, later, goal);
        ++told;
    }
    if (pclose(said) != 0 || !told) throw std::runtime_error(fmt::format("{} broke off", script));
}

const Section start("start", [](Bench& bench) { report_lines(bench, "start.mjs"); });
const Section pages("pages", [](Bench& bench) { report_lines(bench, "pages.mjs"); });

}  // namespace
}  // namespace orvane
