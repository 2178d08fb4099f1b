#include "desktop/prefs.hpp"

#include "support.hpp"

#include <fstream>
#include <thread>

namespace orvane {
namespace {

TEST(Prefs, KeepWhatOtherWindowsChoseMeanwhile) {
    TemporaryFolder place;
    vector<std::thread> windows;
    for (int window = 0; window < 4; ++window)
        windows.emplace_back([&, window] {
            for (int i = 0; i < 25; ++i) merge_prefs(place.folder, {{fmt::format("{}-{}", window, i), i}});
        });
    for (auto& window : windows) window.join();
    EXPECT_EQ(read_prefs(place.folder).size(), 100);
}

TEST(Prefs, StartAnewWhereTheFileIsMissingOrDamaged) {
    TemporaryFolder place;
    EXPECT_TRUE(read_prefs(place.folder).empty());
    std::ofstream(place.folder / "prefs.json") << "{\"theme\":\"osc";
    EXPECT_TRUE(read_prefs(place.folder).empty());
    EXPECT_EQ(json::serialize(merge_prefs(place.folder, {{"theme", "claro"}})), R"({"theme":"claro"})");
}

}  // namespace
}  // namespace orvane
