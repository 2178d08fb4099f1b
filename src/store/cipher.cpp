#include "store/cipher.hpp"

#include "base/error.hpp"
#include "base/random.hpp"

#include <openssl/evp.h>

namespace orvane {
namespace {

void check(int success) {
    if (success != 1) throw Error("interno", "no se pudo cifrar");
}

}  // namespace

void Cipher::Free::operator()(evp_cipher_ctx_st* context) const { EVP_CIPHER_CTX_free(context); }
void Sha256::Free::operator()(evp_md_ctx_st* context) const { EVP_MD_CTX_free(context); }

Cipher::Cipher(Use use, const Key& key, const Nonce& nonce, span<const unsigned char> header)
    : context_(EVP_CIPHER_CTX_new()) {
    check(EVP_CipherInit_ex(context_.get(), EVP_aes_256_gcm(), nullptr, key.data(), nonce.data(), use == encrypt));
    int size;
    check(EVP_CipherUpdate(context_.get(), nullptr, &size, header.data(), int(header.size())));
}

void Cipher::apply(span<unsigned char> bytes) {
    int size;
    check(EVP_CipherUpdate(context_.get(), bytes.data(), &size, bytes.data(), int(bytes.size())));
}

Cipher::Tag Cipher::tag() {
    Tag tag;
    int size;
    check(EVP_CipherFinal_ex(context_.get(), tag.data(), &size));
    check(EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_GCM_GET_TAG, tag.size(), tag.data()));
    return tag;
}

bool Cipher::proves(const Tag& tag) {
    Tag expected = tag;
    int size;
    check(EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_GCM_SET_TAG, expected.size(), expected.data()));
    return EVP_CipherFinal_ex(context_.get(), expected.data(), &size) == 1;
}

Sha256::Sha256() : context_(EVP_MD_CTX_new()) { check(EVP_DigestInit_ex(context_.get(), EVP_sha256(), nullptr)); }

Sha256& Sha256::add(span<const unsigned char> bytes) {
    check(EVP_DigestUpdate(context_.get(), bytes.data(), bytes.size()));
    return *this;
}

Cipher::Key Sha256::digest() {
    Cipher::Key digest;
    check(EVP_DigestFinal_ex(context_.get(), digest.data(), nullptr));
    return digest;
}

string Sha256::hex_digest() { return hex(digest()); }

}  // namespace orvane
