#include "store/tar.hpp"

#include "base/error.hpp"

#include <cstring>
#include <numeric>

namespace orvane::tar {
namespace {

struct Header {
    char name[100], mode[8], owner[8], group[8], size[12], time[12], checksum[8], type, link[100], magic[8], rest[247];
};
static_assert(sizeof(Header) == block_size);

constexpr char long_name = 'L';
constexpr size_t longest_name = 64 * 1024;

// The sum of the header's bytes, those of the sum itself counted as blanks.
unsigned sum_of(Header header) {
    std::memset(header.checksum, ' ', sizeof header.checksum);
    auto* bytes = reinterpret_cast<const unsigned char*>(&header);
    return std::accumulate(bytes, bytes + block_size, 0u);
}

void write_size(uint64_t size, char (&field)[12]) {
    if (size >> 33 == 0) {
        fmt::format_to(field, "{:011o}", size);
        return;
    }
    field[0] = char(0x80);  // too large for eleven octal digits: binary, its last byte the lowest
    for (int i = 11; i > 3; --i, size >>= 8) field[i] = char(size);
}

uint64_t read_number(const char* field, size_t length) {
    uint64_t number = 0;
    if (field[0] == char(0x80)) {
        for (size_t i = length - 8; i < length; ++i) number = number << 8 | uint8_t(field[i]);
        return number;
    }
    for (size_t i = 0; i < length && field[i] != 0 && field[i] != ' '; ++i) {
        if (field[i] < '0' || field[i] > '7') malformed();
        number = number << 3 | uint64_t(field[i] - '0');
    }
    return number;
}

string block(string_view name, uint64_t size, char type) {
    Header header{};
    std::memcpy(header.name, name.data(), std::min(name.size(), sizeof header.name));
    std::strcpy(header.mode, "0000600");
    write_size(size, header.size);
    std::strcpy(header.time, "00000000000");
    header.type = type;
    std::memcpy(header.magic, "ustar  ", sizeof header.magic);
    fmt::format_to(header.checksum, "{:06o}", sum_of(header));
    header.checksum[7] = ' ';
    return string(reinterpret_cast<const char*>(&header), block_size);
}

}  // namespace

void malformed() { throw Error("archivo", "error de archivo: el contenido del respaldo no se puede leer"); }

string header(const string& name, uint64_t size) {
    string text;
    if (name.size() > sizeof(Header::name)) {
        size_t with_end = name.size() + 1;
        text = block("././@LongLink", with_end, long_name) + name;
        text.append(1 + padding(with_end), '\0');
    }
    return text + block(name, size, '\0');
}

optional<Entry> next_entry(const Take& take) {
    string name;
    for (;;) {
        Header header;
        take(span(reinterpret_cast<unsigned char*>(&header), block_size));
        if (header.name[0] == 0 && header.checksum[0] == 0) return nullopt;
        if (read_number(header.checksum, 7) != sum_of(header)) malformed();
        uint64_t size = read_number(header.size, sizeof header.size);
        if (header.type == long_name) {
            if (size > longest_name) malformed();
            name.resize(size + padding(size));
            take(span(reinterpret_cast<unsigned char*>(name.data()), name.size()));
            name.resize(strnlen(name.data(), size));
            continue;
        }
        if (header.type != '\0' && header.type != '0') malformed();
        if (name.empty()) name.assign(header.name, strnlen(header.name, sizeof header.name));
        return Entry{name, size};
    }
}

}  // namespace orvane::tar
