// How far long work has come: told by its worker, asked for by the page.
#pragma once

#include "base/record.hpp"

#include <atomic>

namespace orvane {

struct WorkStep {
    string text;
    uint64_t done_bytes, total_bytes;
    RECORD(text, done_bytes, total_bytes)
};

class Progress {
public:
    void begin(const char* text, uint64_t total_bytes) { done_ = 0, total_ = total_bytes, text_ = text; }
    void add(uint64_t bytes) { done_ += bytes; }
    WorkStep step() const { return {text_.load(), done_, total_}; }

private:
    std::atomic<const char*> text_ = "";
    std::atomic<uint64_t> done_ = 0, total_ = 0;
};

}  // namespace orvane
