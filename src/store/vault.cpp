#include "store/vault.hpp"

#include "base/random.hpp"

#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/sha.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>

namespace orvane {
namespace {

// A stored file: magic, version and nonce, which are authenticated too; then the encrypted content and its tag.
constexpr string_view magic = "ORVANEAT\x01";
constexpr size_t nonce_size = 12, header_size = magic.size() + nonce_size, tag_size = 16;

using Digest = std::array<unsigned char, SHA256_DIGEST_LENGTH>;

[[noreturn]] void damaged() { throw Error("documento", "el documento guardado está dañado o no corresponde a esta empresa"); }
[[noreturn]] void failed(int code) {
    try {
        file_error(std::error_code(code, std::generic_category()));
    } catch (const Error& error) {
        throw Error("documento", error.text);
    }
}

Digest sha256(span<const unsigned char> bytes) {
    Digest digest;
    SHA256(bytes.data(), bytes.size(), digest.data());
    return digest;
}

// One key encrypts the contents and another hides their names, so that a folder does not tell which known files it holds.
Digest subkey(const DataKey& key, string_view label) {
    Bytes text(label.begin(), label.end());
    text.push_back(0);
    text.insert(text.end(), key.bytes.begin(), key.bytes.end());
    Digest result = sha256(text);
    explicit_bzero(text.data(), text.size());
    return result;
}

// AES-256-GCM in one pass, from `in` to `out`. The tag is written or checked; false when it does not fit.
bool crypt(bool encrypting, const DataKey& key, const unsigned char* header, span<const unsigned char> in, unsigned char* out, unsigned char* tag) {
    unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    Digest secret = subkey(key, "orvane.vault.enc.v1");
    int written = 0;
    auto* c = context.get();
    bool fits = EVP_CipherInit_ex(c, EVP_aes_256_gcm(), nullptr, secret.data(), header + magic.size(), encrypting) &&
                EVP_CipherUpdate(c, nullptr, &written, header, header_size) &&
                EVP_CipherUpdate(c, out, &written, in.data(), int(in.size())) &&
                (encrypting || EVP_CIPHER_CTX_ctrl(c, EVP_CTRL_GCM_SET_TAG, tag_size, tag)) &&
                EVP_CipherFinal_ex(c, out + written, &written) &&
                (!encrypting || EVP_CIPHER_CTX_ctrl(c, EVP_CTRL_GCM_GET_TAG, tag_size, tag));
    explicit_bzero(secret.data(), secret.size());
    return fits;
}

Bytes read_file(const path& file) {
    std::ifstream stream(file, std::ios::binary | std::ios::ate);
    if (!stream) failed(errno);
    Bytes bytes(size_t(std::max<std::streamoff>(stream.tellg(), 0)));
    if (!stream.seekg(0).read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size()))) failed(errno);
    return bytes;
}

// Under its final name only once it is whole and on the disk.
void write_file(const path& file, const Bytes& bytes) {
    std::error_code error;
    std::filesystem::create_directories(file.parent_path(), error);
    if (error) failed(error.value());
    path fresh = file.parent_path() / (new_uid() + ".tmp");
    int handle = open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (handle < 0) failed(errno);
    auto written = write(handle, bytes.data(), bytes.size());
    bool whole = written == ssize_t(bytes.size()) && fsync(handle) == 0;
    int failure = written >= 0 && written < ssize_t(bytes.size()) ? ENOSPC : errno;
    close(handle);
    if (whole && rename(fresh.c_str(), file.c_str()) == 0) return;
    if (whole) failure = errno;
    unlink(fresh.c_str());
    failed(failure);
}

bool is_object_id(string_view id) {
    return id.size() == 64 && std::ranges::all_of(id, [](char c) { return ('0' <= c && c <= '9') || ('a' <= (c | 32) && (c | 32) <= 'f'); });
}

}  // namespace

path Vault::file_of(string_view object_id) const {
    Digest secret = subkey(key_, "orvane.vault.name.v1");
    Bytes text(secret.begin(), secret.end());
    text.insert(text.end(), object_id.begin(), object_id.end());
    string name = hex(sha256(text));
    return folder_ / name.substr(0, 2) / (name + ".bin");
}

string Vault::store(const Bytes& content) {
    if (content.size() > max_attachment_bytes) throw Error("documento", "el archivo supera el máximo de 50 MB");
    string object_id = hex(sha256(content));
    path file = file_of(object_id);
    if (std::filesystem::exists(file)) return object_id;

    Bytes stored(header_size + content.size() + tag_size);
    std::ranges::copy(magic, stored.begin());
    fill_random({stored.data() + magic.size(), nonce_size});
    if (!crypt(true, key_, stored.data(), content, stored.data() + header_size, stored.data() + stored.size() - tag_size))
        throw Error("documento", "no se pudo cifrar el documento");
    write_file(file, stored);
    return object_id;
}

Bytes Vault::read(string_view object_id) const {
    if (!is_object_id(object_id)) damaged();
    Bytes stored = read_file(file_of(object_id));
    if (stored.size() < header_size + tag_size || !std::ranges::equal(magic, span(stored).first(magic.size()))) damaged();
    Bytes content(stored.size() - header_size - tag_size);
    auto encrypted = span(stored).subspan(header_size, content.size());
    if (!crypt(false, key_, stored.data(), encrypted, content.data(), stored.data() + stored.size() - tag_size)) damaged();
    if (hex(sha256(content)) != object_id) damaged();
    return content;
}

}  // namespace orvane
