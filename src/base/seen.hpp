// Two windows can show one record. A command that replaces it, or acts on its balance, is told what the page showed.
#pragma once

#include "base/error.hpp"
#include "base/money.hpp"
#include "base/text.hpp"

namespace orvane {

// For a form that follows what it shows, but for what the user typed.
constexpr string_view changed_under_form =
    "esto cambió en otra ventana. Lo que no tocaste ya muestra lo nuevo, y lo que escribiste sigue aquí: revísalo e"
    " inténtalo otra vez";

// Refuses when the record has changed since the moment that the page shows. Whoever names none is not asked.
inline void require_seen(const string& changed_at, const optional<string>& seen_at, string_view refusal) {
    if (given(seen_at) && *seen_at != changed_at) throw Error("cambiado", string(refusal));
}

// The same for a figure that the user decides by: what is owed, or still to arrive.
inline void require_seen(string_view what, int64_t now, const optional<int64_t>& seen, string (*written)(int64_t)) {
    if (seen.value_or(now) != now)
        throw Error("cambiado",
                    fmt::format("{} cambió mientras tenías esto abierto: era {} y ahora es {}. Revisa qué se"
                                " registró y confirma de nuevo",
                                what, written(*seen), written(now)));
}

}  // namespace orvane
