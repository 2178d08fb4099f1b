// What protects files: AES-256-GCM, which encrypts and proves, and SHA-256. Both take a content in pieces.
#pragma once

#include "base/prelude.hpp"

#include <array>

struct evp_cipher_ctx_st;
struct evp_md_ctx_st;

namespace orvane {

class Cipher {
public:
    using Key = std::array<unsigned char, 32>;
    using Nonce = std::array<unsigned char, 12>;
    using Tag = std::array<unsigned char, 16>;

    enum Use { encrypt, decrypt };
    Cipher(Use use, const Key& key, const Nonce& nonce, span<const unsigned char> header);  // the header is proven too

    void apply(span<unsigned char> bytes);  // in place
    Tag tag();                              // after the last piece that was encrypted
    bool proves(const Tag& tag);            // after the last piece that was decrypted

private:
    struct Free {
        void operator()(evp_cipher_ctx_st* context) const;
    };
    unique_ptr<evp_cipher_ctx_st, Free> context_;
};

class Sha256 {
public:
    Sha256();
    Sha256& add(span<const unsigned char> bytes);
    Sha256& add(string_view text) {
        return add(span(reinterpret_cast<const unsigned char*>(text.data()), text.size()));
    }
    Cipher::Key digest();
    string hex_digest();

private:
    struct Free {
        void operator()(evp_md_ctx_st* context) const;
    };
    unique_ptr<evp_md_ctx_st, Free> context_;
};

}  // namespace orvane
