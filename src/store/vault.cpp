#include "store/vault.hpp"

#include "base/random.hpp"
#include "platform/files.hpp"
#include "store/cipher.hpp"

#include <algorithm>
#include <cstring>

namespace orvane {
namespace {

// A stored file: the header, which is proven too, the encrypted content, and the tag that proves both.
struct Header {
    std::array<char, 9> magic{'O', 'R', 'V', 'A', 'N', 'E', 'A', 'T', 1};
    Cipher::Nonce nonce{};
};
constexpr size_t header_size = sizeof(Header), tag_size = sizeof(Cipher::Tag);
static_assert(header_size == 21);

[[noreturn]] void damaged() {
    throw Error("documento", "el documento guardado está dañado o no corresponde a esta empresa");
}

// One key encrypts the contents and another hides their names: a folder must not tell which known files it holds.
Cipher::Key subkey(const DataKey& key, string_view label) {
    return Sha256().add(label).add(string_view("\0", 1)).add(key.bytes).digest();
}

Cipher content_cipher(Cipher::Use use, const DataKey& key, span<const unsigned char> header) {
    Cipher::Nonce nonce;
    std::memcpy(nonce.data(), header.data() + offsetof(Header, nonce), nonce.size());
    return {use, subkey(key, "orvane.vault.enc.v1"), nonce, header};
}

bool is_object_id(string_view id) {
    return id.size() == 64 && std::ranges::all_of(id, [](unsigned char c) { return std::isxdigit(c); });
}

}  // namespace

path Vault::file_of(string_view object_id) const {
    string name = Sha256().add(subkey(key_, "orvane.vault.name.v1")).add(object_id).hex_digest();
    return folder_ / name.substr(0, 2) / (name + ".bin");
}

bool Vault::holds(string_view object_id) const {
    try {
        read(object_id);
        return true;
    } catch (const Error&) {
        return false;  // it is not there, or damaged
    }
}

string Vault::store(Bytes content) {
    if (content.size() > max_attachment_bytes) throw Error("documento", "el archivo supera el máximo de 50 MB");
    string object_id = Sha256().add(content).hex_digest();
    if (holds(object_id)) return object_id;

    Header header;
    fill_random(header.nonce);
    span header_bytes(reinterpret_cast<const unsigned char*>(&header), header_size);
    Cipher cipher = content_cipher(Cipher::encrypt, key_, header_bytes);
    cipher.apply(content);
    with_file_errors_as("documento", [&] {
        path place = file_of(object_id);
        make_folders(place.parent_path());
        NewFile file(place);
        file.write(header_bytes);
        file.write(content);
        file.write(cipher.tag());
        file.keep();
    });
    return object_id;
}

Bytes Vault::read(string_view object_id) const {
    if (!is_object_id(object_id)) damaged();
    Bytes stored = with_file_errors_as("documento", [&] {
        File file(file_of(object_id), File::read_only);
        uint64_t size = file.size();
        if (size < header_size + tag_size || size > header_size + max_attachment_bytes + tag_size) damaged();
        Bytes bytes(size);
        bytes.resize(file.read(bytes));
        return bytes;
    });
    Header expected;
    if (stored.size() < header_size + tag_size ||
        std::memcmp(stored.data(), &expected.magic, expected.magic.size()) != 0)
        damaged();

    Cipher cipher = content_cipher(Cipher::decrypt, key_, span(stored).first(header_size));
    Cipher::Tag tag;
    std::ranges::copy(span(stored).last(tag_size), tag.begin());
    stored.resize(stored.size() - tag_size);
    cipher.apply(span(stored).subspan(header_size));
    if (!cipher.proves(tag)) damaged();
    stored.erase(stored.begin(), stored.begin() + header_size);
    if (Sha256().add(stored).hex_digest() != object_id) damaged();
    return stored;
}

}  // namespace orvane
