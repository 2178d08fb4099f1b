// Everything that can go wrong is one thrown type: a code, and a lower-case Spanish text that the user reads.
#pragma once

#include "base/prelude.hpp"

#include <fmt/format.h>

namespace orvane {

struct Error : std::exception {
    string code, text;

    Error(string code, string text) : code(std::move(code)), text(std::move(text)) {}
    const char* what() const noexcept override { return text.c_str(); }
};

template <class... Args>
[[noreturn]] void refuse(fmt::format_string<Args...> text, Args&&... args) {
    throw Error("validacion", fmt::format(text, std::forward<Args>(args)...));
}

// The thing comes with its article: not_found("el cliente").
[[noreturn]] inline void not_found(string_view thing) {
    throw Error("no_encontrado", fmt::format("no se encontró {}", thing));
}

template <class T>
T found(optional<T> value, string_view thing) {
    if (!value) not_found(thing);
    return std::move(*value);
}

// A failure of a file operation. A full disk gets a text of its own.
[[noreturn]] void file_error(const std::error_code& error);
[[noreturn]] void file_error_now();  // from errno

}  // namespace orvane
