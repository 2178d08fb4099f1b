// Two windows can show one figure. A command is told the one that its user decided by.
#pragma once

#include "base/error.hpp"
#include "base/money.hpp"

namespace orvane {

// Refuses when what is owed, or still to arrive, is no longer what the page showed. Whoever names none is not asked.
inline void require_seen(string_view what, int64_t now, const optional<int64_t>& seen, string (*written)(int64_t)) {
    if (seen.value_or(now) != now)
        throw Error("cambiado",
                    fmt::format("{} cambió mientras tenías esto abierto: era {} y ahora es {}. Revisa qué se"
                                " registró y confirma de nuevo",
                                what, written(*seen), written(now)));
}

}  // namespace orvane
