#include "store/data_key.hpp"

#include "base/random.hpp"
#include "base/text.hpp"

#include <cstring>

namespace orvane {
namespace {

constexpr string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";
constexpr size_t key_characters = 52;  // 256 bits in steps of 5

}  // namespace

DataKey::~DataKey() { explicit_bzero(bytes.data(), bytes.size()); }

DataKey DataKey::random() {
    DataKey key;
    fill_random(key.bytes);
    return key;
}

string format_recovery_key(const DataKey& key) {
    string text;
    for (size_t i = 0; i < key_characters; ++i) {
        if (i > 0 && i % 4 == 0) text += '-';
        unsigned value = 0;
        for (size_t bit = i * 5; bit < i * 5 + 5; ++bit)
            value = value << 1 | (bit < 256 ? key.bytes[bit / 8] >> (7 - bit % 8) & 1 : 0);
        text += alphabet[value];
    }
    return text;
}

optional<DataKey> parse_recovery_key(string_view typed) {
    DataKey key;
    size_t characters = 0;
    for (char byte : typed) {
        if ('a' <= byte && byte <= 'z') byte -= 32;
        if (!('A' <= byte && byte <= 'Z') && !is_digit(byte)) continue;
        size_t value = alphabet.find(byte);
        if (value == string_view::npos || ++characters > key_characters) return nullopt;
        for (size_t i = 0; i < 5; ++i) {
            size_t bit = (characters - 1) * 5 + i;
            bool set = value >> (4 - i) & 1;
            if (bit >= 256 && set) return nullopt;
            if (bit < 256 && set) key.bytes[bit / 8] |= 0x80 >> bit % 8;
        }
    }
    return characters == key_characters ? optional(key) : nullopt;
}

}  // namespace orvane
