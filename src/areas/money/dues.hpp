// What is still to be collected and paid, instalment by instalment. Whoever calls has checked the right to see it.
#pragma once

#include "store/company.hpp"

namespace orvane {

ENUM(DueKind, cobro, pago)

struct DueRow {
    DueKind kind;
    string due_date, party, document, link;
    int64_t amount_minor, pending_minor;
    RECORD(kind, due_date, party, document, link, amount_minor, pending_minor)
};

// The earliest first.
vector<DueRow> receivables_due(const View& view);
vector<DueRow> payables_due(const View& view);

}  // namespace orvane
