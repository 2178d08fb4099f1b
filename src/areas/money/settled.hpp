// Pieces of SQL for every list that says what a payment settled or what a payable is for.
#pragma once

// From the payable `o` to its purchase `b`, its expense `g`, or its import's cost `k` and that import `i`.
#define PAYABLE_SOURCES                                                         \
    " LEFT JOIN purchases b ON o.source_type = 'COM' AND b.id = o.source_id"    \
    " LEFT JOIN expenses g ON o.source_type = 'GAS' AND g.id = o.source_id"     \
    " LEFT JOIN import_costs k ON o.source_type = 'IMP' AND k.id = o.source_id" \
    " LEFT JOIN imports i ON i.id = k.import_id"

// From the payment `p` to its sale `s`, or to its payable and that one's source.
#define PAYMENT_SOURCES                                                                                            \
    " LEFT JOIN payment_allocations a ON a.id = (SELECT min(id) FROM payment_allocations WHERE payment_id = p.id)" \
    " LEFT JOIN receivables r ON r.id = a.receivable_id LEFT JOIN sales s ON s.id = r.sale_id"                     \
    " LEFT JOIN payables o ON o.id = a.payable_id" PAYABLE_SOURCES

// How people know each source. NULL where the payable is for another kind.
#define PURCHASE_TITLE "ifnull(b.supplier_doc_kind || ' ' || b.supplier_doc_number, b.number)"
#define EXPENSE_TITLE "g.number || ' · ' || g.description"
#define IMPORT_COST_TITLE "i.number || ' · ' || ifnull(k.description, replace(k.kind, '_', ' '))"
#define PAYABLE_TITLE "coalesce(" PURCHASE_TITLE ", " EXPENSE_TITLE ", " IMPORT_COST_TITLE ", o.source_type)"
#define PAYABLE_LINK "coalesce('/compras/doc/' || b.uid, '/dinero/gasto/' || g.uid, '/comex/importacion/' || i.uid)"
