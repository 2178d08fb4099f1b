// A sale as lists show it, here and on its customer's page.
#pragma once

#include "store/company.hpp"

namespace orvane {

ENUM(CommercialState, borrador, cotizada, aceptada, efectuada, cerrada, anulada)

ENUM(PaymentState, sin_pago, abonada, pagada)

ENUM(DocumentationState, no_aplica, pendiente, documentada)

struct SaleListRow {
    string uid, doc_type, number, customer_name, issue_date;
    optional<string> due_date;
    CommercialState commercial_state;
    PaymentState payment_state;
    DocumentationState documentation_state;
    int64_t total_minor, paid_minor;
    RECORD(uid, doc_type, number, customer_name, issue_date, due_date, commercial_state, payment_state,
           documentation_state, total_minor, paid_minor)
};

// Its columns, and the tables that they come from: `s`, which is `sales` or some of them, and `c` (customers).
#define SALE_ROW_COLUMNS                                                                                              \
    "s.uid, s.doc_type, s.number, ifnull(c.name, 'Cliente ocasional'), s.issue_date, s.due_date, s.commercial_state," \
    " s.payment_state, s.documentation_state, s.total_minor, s.paid_minor"
#define SALE_ROW_TABLES(sales) " FROM " sales " s LEFT JOIN customers c ON c.id = s.customer_id"

}  // namespace orvane
