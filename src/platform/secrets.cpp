#include "platform/secrets.hpp"

#include "base/error.hpp"

#include <libsecret/secret.h>

namespace orvane {
namespace {

const SecretSchema schema = {
    .name = "cl.orvane.erp.key",
    .flags = SECRET_SCHEMA_NONE,
    .attributes = {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"company", SECRET_SCHEMA_ATTRIBUTE_STRING}},
};
constexpr const char* service = "OrvaneERP";

[[noreturn]] void no_answer(string_view reason) { key_store_error(fmt::format("el almacén no respondió: {}", reason)); }

void check(GError* error) {
    if (!error) return;
    unique_ptr<GError, void (*)(GError*)> owned(error, g_error_free);
    bool nobody_there =
        g_error_matches(error, G_DBUS_ERROR, G_DBUS_ERROR_SERVICE_UNKNOWN) || error->domain == G_IO_ERROR;
    if (nobody_there)
        no_answer(fmt::format("este escritorio no ofrece uno; instala gnome-keyring ({})", error->message));
    no_answer(error->message);
}

struct DesktopKeyStore : KeyStore {
    void store(const string& uid, const string& key) override {
        GError* error = nullptr;
        bool stored = secret_password_store_sync(&schema, SECRET_COLLECTION_DEFAULT,
                                                 "Clave de un negocio de ORVANE ERP", key.c_str(), nullptr, &error,
                                                 "service", service, "company", uid.c_str(), nullptr);
        check(error);
        if (!stored) no_answer("sigue bloqueado");
    }

    // A search tells a locked key from a missing one; a plain lookup answers the same for both.
    string load(const string& uid) override {
        GError* error = nullptr;
        auto flags = SecretSearchFlags(SECRET_SEARCH_UNLOCK | SECRET_SEARCH_LOAD_SECRETS);
        GList* items = secret_password_search_sync(&schema, flags, nullptr, &error, "service", service, "company",
                                                   uid.c_str(), nullptr);
        auto free_items = [](GList* list) { g_list_free_full(list, g_object_unref); };
        unique_ptr<GList, void (*)(GList*)> owned(items, free_items);
        check(error);
        if (!items) key_store_error(no_key_stored);

        SecretValue* value = secret_retrievable_retrieve_secret_sync(SECRET_RETRIEVABLE(items->data), nullptr, &error);
        check(error);
        if (!value) no_answer("sigue bloqueado");
        const char* text = secret_value_get_text(value);
        string key = text ? text : "";
        secret_value_unref(value);
        if (!text) key_store_error("clave dañada");
        return key;
    }

    void remove(const string& uid) override {
        GError* error = nullptr;
        bool removed =
            secret_password_clear_sync(&schema, nullptr, &error, "service", service, "company", uid.c_str(), nullptr);
        check(error);
        if (!removed) key_store_error(no_key_stored);
    }
};

}  // namespace

void key_store_error(string_view detail) {
    throw Error("almacen_claves", fmt::format("no se pudo acceder al almacén seguro de claves: {}", detail));
}

unique_ptr<KeyStore> desktop_key_store() { return std::make_unique<DesktopKeyStore>(); }

}  // namespace orvane
