// Months whose F29 is declared or whose books are closed. They keep their figures until they are reopened.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct SettledMonths {
    vector<string> closed, declared;
    vector<string> late;      // declared before it was noted, so without it
    vector<string> imported;  // declared with the authority's register of that side, so whatever the business notes
    RECORD(closed, declared, late, imported)
};

// Of the days on which something stands in the books, and of those on which it stands in an F29, among its purchases
// unless another side is named.
SettledMonths settled_months(View& view, const vector<string>& booked, const vector<string>& taxed,
                             const optional<string>& noted_at, const optional<string>& direction);

// Payroll and tax change nothing that a declared F29 was made from.
inline void ensure_f29_open(const View& view, string_view period) {
    if (view.row<int64_t>("SELECT 1 FROM f29_periods WHERE period = ?1 AND status = 'declarado'", period))
        refuse("este F29 está marcado como declarado: reábrelo para cambiarlo");
}

}  // namespace orvane
