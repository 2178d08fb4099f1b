#include "areas/security/passwords.hpp"

#include "base/error.hpp"
#include "base/random.hpp"
#include "base/text.hpp"

#include <argon2.h>

namespace orvane {
namespace {

constexpr size_t most_bytes = 256;
constexpr uint32_t passes = 2, kibibytes = 19456, threads = 1;
constexpr size_t hash_bytes = 32;

}  // namespace

string hash_password(const string& password) {
    if (count_chars(password) < 8) refuse("la contraseña debe tener al menos 8 caracteres");
    if (password.size() > most_bytes) refuse("la contraseña es demasiado larga");
    unsigned char salt[16];
    fill_random(salt);
    string text(argon2_encodedlen(passes, kibibytes, threads, sizeof salt, hash_bytes, Argon2_id), '\0');
    int code = argon2id_hash_encoded(passes, kibibytes, threads, password.data(), password.size(), salt, sizeof salt,
                                     hash_bytes, text.data(), text.size());
    if (code != ARGON2_OK) throw Error("interno", argon2_error_message(code));
    text.resize(text.find('\0'));
    return text;
}

bool verify_password(const string& password, const string& hash) {
    return password.size() <= most_bytes &&
           argon2id_verify(hash.c_str(), password.data(), password.size()) == ARGON2_OK;
}

}  // namespace orvane
