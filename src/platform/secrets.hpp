// The keys of the businesses, kept where the desktop keeps its passwords. A key never lies in a plain file.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

// One key text for each business uid. Every failure is an Error "almacen_claves".
struct KeyStore {
    virtual ~KeyStore() = default;
    virtual void store(const string& uid, const string& key) = 0;  // replaces the one that is there
    virtual string load(const string& uid) = 0;
    virtual void remove(const string& uid) = 0;
};

[[noreturn]] void key_store_error(string_view detail);
inline constexpr string_view no_key_stored = "no hay una clave guardada para este negocio";

unique_ptr<KeyStore> desktop_key_store();

}  // namespace orvane
