#include "desktop/prefs.hpp"

#include <boost/json.hpp>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

namespace orvane {
namespace {

struct FolderLock {
    int folder;
    explicit FolderLock(const path& path) : folder(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
        if (folder < 0) file_error_now();
        while (flock(folder, LOCK_EX) != 0)
            if (errno != EINTR) break;  // a file system without locks: the change still arrives whole
    }
    ~FolderLock() { close(folder); }
};

path prefs_file(const path& folder) { return folder / "prefs.json"; }

}  // namespace

json::object read_prefs(const path& folder) {
    std::stringstream text;
    text << std::ifstream(prefs_file(folder)).rdbuf();
    boost::system::error_code unreadable;
    json::value stored = json::parse(text.str(), unreadable);
    return stored.is_object() ? stored.get_object() : json::object();
}

json::object merge_prefs(const path& folder, const json::object& change) {
    FolderLock lock(folder);
    json::object prefs = read_prefs(folder);
    for (auto& [key, value] : change) prefs[key] = value;

    path fresh = prefs_file(folder);
    fresh += ".new";
    std::ofstream file(fresh);
    file << json::serialize(prefs);
    file.close();
    if (!file) file_error_now();
    std::error_code failed;
    std::filesystem::rename(fresh, prefs_file(folder), failed);
    if (failed) file_error(failed);
    return prefs;
}

}  // namespace orvane
