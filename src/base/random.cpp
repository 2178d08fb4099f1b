#include "base/random.hpp"

#include "base/clock.hpp"
#include "base/error.hpp"

#include <sys/random.h>

namespace orvane {

void fill_random(span<unsigned char> bytes) {
    while (!bytes.empty()) {
        ssize_t got = getrandom(bytes.data(), bytes.size(), 0);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) file_error_now();
        bytes = bytes.subspan(got);
    }
}

string hex(span<const unsigned char> bytes) {
    string text;
    text.reserve(bytes.size() * 2);
    for (unsigned char byte : bytes) {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

string new_uid() {
    unsigned char bytes[16];
    fill_random(bytes);
    uint64_t milliseconds = std::chrono::floor<std::chrono::milliseconds>(now()).time_since_epoch().count();
    // Those of one millisecond are counted, since lists show records in their order.
    thread_local uint64_t last = 0, count = 0;
    count = milliseconds == last ? count + 1 : 0;
    last = milliseconds;
    for (int i = 0; i < 6; ++i) bytes[i] = milliseconds >> (8 * (5 - i));
    bytes[6] = 0x70 | (count >> 14 & 0x0f);
    bytes[7] = count >> 6;
    bytes[8] = 0x80 | (count & 0x3f);
    string text = hex(bytes);
    for (int at : {20, 16, 12, 8}) text.insert(at, "-");
    return text;
}

}  // namespace orvane
