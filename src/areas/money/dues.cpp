#include "areas/money/dues.hpp"

#include "areas/money/settled.hpp"

namespace orvane {

vector<DueRow> receivables_due(const View& view) {
    return view.rows<DueRow>(
        "SELECT 'cobro', r.due_date, ifnull(c.name, 'Cliente ocasional'), s.number, '/ventas/' || s.uid,"
        " r.amount_minor, r.amount_minor - r.paid_minor"
        " FROM receivables r INDEXED BY idx_receivables_owed"
        " JOIN sales s ON s.id = r.sale_id LEFT JOIN customers c ON c.id = s.customer_id"
        " WHERE r.status = 'abierta' AND r.amount_minor > r.paid_minor ORDER BY r.due_date, r.id");
}

vector<DueRow> payables_due(const View& view) {
    return view.rows<DueRow>(
        "SELECT 'pago', o.due_date, coalesce(v.name, e.name, iif(o.source_type = 'IMP', 'Importación', 'Proveedor')),"
        " " PAYABLE_TITLE ", ifnull(" PAYABLE_LINK
        ", '/dinero'), o.amount_minor, o.amount_minor - o.paid_minor"
        " FROM payables o" PAYABLE_SOURCES
        " LEFT JOIN suppliers v ON v.id = o.supplier_id LEFT JOIN expense_categories e ON e.id = g.category_id"
        " WHERE o.status = 'abierta' AND o.amount_minor > o.paid_minor ORDER BY o.due_date, o.id");
}

}  // namespace orvane
