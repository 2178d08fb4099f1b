// Months whose F29 is declared or whose books are closed. They keep their figures until they are reopened.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct SettledMonths {
    vector<string> closed, declared;
    RECORD(closed, declared)
};

// Of the days on which something stands in the books, and of those on which it stands in an F29.
SettledMonths settled_months(View& view, const vector<string>& booked, const vector<string>& taxed);

// Payroll and tax change nothing that a declared F29 was made from.
inline void ensure_f29_open(const View& view, string_view period) {
    if (view.row<int64_t>("SELECT 1 FROM f29_periods WHERE period = ?1 AND status = 'declarado'", period))
        refuse("este F29 está marcado como declarado: reábrelo para cambiarlo");
}

}  // namespace orvane
