// Files in pieces, and files and folders that are there whole or not at all.
#pragma once

#include "base/error.hpp"

namespace orvane {

void make_folders(const path& folder);  // with all that it lies in

class File {
public:
    enum Use { read_only, write_new };  // write_new empties what is there

    File(path name, Use use);
    File(const File&) = delete;
    ~File();

    uint64_t size() const;
    size_t read(span<unsigned char> into);  // fills it; less only at the end of the file
    void write(span<const unsigned char> bytes);
    void go_to(uint64_t offset);
    void flush();  // onto the disk

protected:
    const path name_;

private:
    int handle_;
    size_t unflushed_ = 0;
};

// Written beside its place, and moved there once it is whole.
class NewFile : public File {
public:
    explicit NewFile(path place);
    ~NewFile();
    void keep();  // in place of whatever stood there

private:
    const path place_;
    bool kept_ = false;
};

bool is_half_written(const path& file);               // by a NewFile, perhaps of a process that was killed
bool move_if_free(const path& from, const path& to);  // false when something has that name

// A folder whose owner is at work. Unless it is kept it goes with its owner, or at the next start when he was killed.
class UnfinishedFolder {
public:
    explicit UnfinishedFolder(path folder);  // makes it, for this user alone
    UnfinishedFolder(UnfinishedFolder&& other) noexcept;
    ~UnfinishedFolder();
    void flush();  // all that is in it, onto the disk
    void keep() noexcept;

    const path folder;

    static bool is(const path& folder);
    // What killed processes left there. Only folders named by the prefix and a uid can be ours.
    static vector<UnfinishedFolder> abandoned(const path& parent, string_view prefix = "");

private:
    UnfinishedFolder(path folder, int lock) : folder(std::move(folder)), lock_(lock) {}
    int lock_;  // of the folder's mark, and held until the end of the process at the latest
};

// A failure of a file takes the code of the work that it ended.
template <class Work>
auto with_file_errors_as(const char* code, const Work& work) {
    try {
        return work();
    } catch (Error& error) {
        if (error.code == "archivo") error.code = code;
        throw;
    }
}

}  // namespace orvane
