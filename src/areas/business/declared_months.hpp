// Once a month's F29 is declared, payroll and tax change nothing that it was made from.
#pragma once

#include "store/company.hpp"

namespace orvane {

inline void ensure_f29_open(const View& view, string_view period) {
    if (view.row<int64_t>("SELECT 1 FROM f29_periods WHERE period = ?1 AND status = 'declarado'", period))
        refuse("este F29 está marcado como declarado: reábrelo para cambiarlo");
}

}  // namespace orvane
