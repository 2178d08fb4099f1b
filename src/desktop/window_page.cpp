#include "desktop/page_files.hpp"
#include "desktop/window.hpp"

#include <brotli/decode.h>

#include <algorithm>

namespace orvane {
namespace {

// The page runs its own scripts only, and reaches nothing but this program.
constexpr const char* content_policy =
    "default-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; font-src 'self' data:;"
    " connect-src 'none'";

const PageFile* find_file(string_view name) {
    auto files = page_files();
    auto at = std::ranges::find(files, name, &PageFile::name);
    return at == files.end() ? nullptr : &*at;
}

GBytes* unpack(const PageFile& file) {
    size_t size = file.size;
    auto* bytes = static_cast<uint8_t*>(g_malloc(size));
    if (BrotliDecoderDecompress(file.packed.size(), file.packed.data(), &size, bytes) != BROTLI_DECODER_RESULT_SUCCESS)
        g_error("the program file is damaged: %s", file.name);
    return g_bytes_new_take(bytes, size);
}

void serve(WebKitURISchemeRequest* request, gpointer) {
    string_view name = webkit_uri_scheme_request_get_path(request);
    const PageFile* file = find_file(name == "/" ? "/index.html" : name);
    if (!file) {
        GError* missing = g_error_new(G_IO_ERROR, G_IO_ERROR_NOT_FOUND, "%s", string(name).c_str());
        webkit_uri_scheme_request_finish_error(request, missing);
        return g_error_free(missing);
    }
    GBytes* bytes = unpack(*file);
    GInputStream* stream = g_memory_input_stream_new_from_bytes(bytes);
    WebKitURISchemeResponse* response = webkit_uri_scheme_response_new(stream, gint64(file->size));
    SoupMessageHeaders* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
    soup_message_headers_append(headers, "Content-Security-Policy", content_policy);
    webkit_uri_scheme_response_set_http_headers(response, headers);
    webkit_uri_scheme_response_set_content_type(response, file->media_type);
    webkit_uri_scheme_request_finish_with_response(request, response);
    g_object_unref(response);
    g_object_unref(stream);
    g_bytes_unref(bytes);
}

}  // namespace

void serve_page(WebKitWebContext* context) {
    webkit_web_context_register_uri_scheme(context, "orvane", serve, nullptr, nullptr);
    WebKitSecurityManager* security = webkit_web_context_get_security_manager(context);
    webkit_security_manager_register_uri_scheme_as_secure(security, "orvane");
    webkit_security_manager_register_uri_scheme_as_cors_enabled(security, "orvane");
}

GdkPixbuf* program_icon() {
    GBytes* bytes = unpack(*find_file("/icon.svg"));
    GInputStream* stream = g_memory_input_stream_new_from_bytes(bytes);
    GdkPixbuf* icon = gdk_pixbuf_new_from_stream_at_scale(stream, 128, 128, true, nullptr, nullptr);
    g_object_unref(stream);
    g_bytes_unref(bytes);
    return icon;
}

}  // namespace orvane
