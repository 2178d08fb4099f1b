// The archive inside a backup: plain tar with GNU's long names. An entry is its header, its content, and zeros up to a
// full block.
#pragma once

#include "base/prelude.hpp"

namespace orvane::tar {

constexpr size_t block_size = 512;
constexpr size_t end_size = 2 * block_size;  // of the zeros that close an archive

inline size_t padding(uint64_t content_size) { return size_t(-content_size % block_size); }

string header(const string& name, uint64_t size);

struct Entry {
    string name;
    uint64_t size;
};

[[noreturn]] void malformed();

using Take = function<void(span<unsigned char> into)>;  // the archive's next bytes
optional<Entry> next_entry(const Take& take);           // none at the end; refuses what is no plain file

}  // namespace orvane::tar
