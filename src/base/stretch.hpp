// Lists grow with the years, and a screen shows some fifty rows. So a list's command answers any stretch of it, and
// another one counts what it finds. Without a stretch it answers the whole list.
#pragma once

#include "base/record.hpp"

namespace orvane {

struct Stretch {  // in SQL: LIMIT count OFFSET from
    int64_t from, count;
    RECORD(from, count)
};

// For a list that is worked out whole: once it is filtered and ordered, only the stretch crosses to the page.
template <class Row>
void keep_stretch(vector<Row>& rows, const optional<Stretch>& stretch) {
    if (!stretch) return;
    auto size = int64_t(rows.size()), from = std::clamp<int64_t>(stretch->from, 0, size);
    rows.erase(rows.begin() + from + std::clamp<int64_t>(stretch->count, 0, size - from), rows.end());
    rows.erase(rows.begin(), rows.begin() + from);
}

}  // namespace orvane
