#pragma once

#include "areas/documents/links.hpp"
#include "areas/documents/sale_row.hpp"
#include "areas/money/payments.hpp"
#include "areas/stock/lines.hpp"

namespace orvane {

ENUM(PurchaseStatus, registrada, anulada)

// Nothing here makes an order "despachada_proveedor" or "cerrada",
// but the schema knows them, so one that is must still be shown.
ENUM(OrderStatus, borrador, emitida, despachada_proveedor, parcial, recibida, cerrada, anulada)

struct PurchaseSummary {  // a purchase as lists show it
    string uid, number, supplier_name;
    optional<string> doc_kind, doc_number;
    string issue_date;
    optional<string> due_date;
    PurchaseStatus status;
    PaymentState payment_state;
    int64_t total_minor, paid_minor;
    RECORD(uid, number, supplier_name, doc_kind, doc_number, issue_date, due_date, status, payment_state, total_minor,
           paid_minor)
};

// Its columns, and the tables `c` (purchases) and `s` (suppliers) that they come from.
#define PURCHASE_SUMMARY_COLUMNS                                                                               \
    "c.uid, c.number, s.name, c.supplier_doc_kind, c.supplier_doc_number, c.issue_date, c.due_date, c.status," \
    " c.payment_state, c.total_minor, c.paid_minor"
#define PURCHASE_TABLES " FROM purchases c JOIN suppliers s ON s.id = c.supplier_id"

struct PurchaseOrderSummary {
    string uid, number, supplier_name, issue_date;
    optional<string> expected_date;
    OrderStatus status;
    int64_t total_minor;
    RECORD(uid, number, supplier_name, issue_date, expected_date, status, total_minor)
};

// The same for orders, from `o` (purchase_orders) and `s` (suppliers).
#define ORDER_SUMMARY_COLUMNS "o.uid, o.number, s.name, o.order_date, o.expected_date, o.status, o.total_minor"
#define ORDER_TABLES " FROM purchase_orders o JOIN suppliers s ON s.id = o.supplier_id"

struct BuyLineInput {
    optional<string> product_uid;  // none for a line of free text, which moves no stock
    string description;
    int64_t qty_milli, unit_cost_minor;
    bool taxable;
    RECORD(product_uid, description, qty_milli, unit_cost_minor, taxable)
};

struct PurchaseInput {
    string supplier_uid;
    optional<string> doc_kind, doc_number;  // the supplier's own document
    string issue_date;
    optional<string> due_date, order_uid;
    bool receive_stock;
    vector<BuyLineInput> lines;
    optional<string> notes, paid_method, paid_account_uid;  // with a method, the whole total is paid at once
    RECORD(supplier_uid, doc_kind, doc_number, issue_date, due_date, order_uid, receive_stock, lines, notes,
           paid_method, paid_account_uid)
};

struct PoInput {
    string supplier_uid, issue_date;
    optional<string> expected_date;
    vector<BuyLineInput> lines;
    optional<string> notes;
    RECORD(supplier_uid, issue_date, expected_date, lines, notes)
};

struct ReceiveLine {
    int64_t line_no, qty_milli;
    RECORD(line_no, qty_milli)
};

struct PurchaseFilter {
    optional<string> query, view;  // por_pagar, anuladas; else the registered ones
    RECORD(query, view)
};

struct PurchaseSums {
    int64_t count, owed_minor;
    RECORD(count, owed_minor)
};

struct PurchaseLine {
    int64_t line_no;
    optional<string> product_uid;
    string description;
    int64_t qty_milli, unit_cost_minor;
    bool taxable;
    int64_t net_minor;
    RECORD(line_no, product_uid, description, qty_milli, unit_cost_minor, taxable, net_minor)
};

struct PurchaseDetail {
    int64_t id, supplier_id;
    PurchaseSummary summary;
    string supplier_uid;
    vector<PurchaseLine> lines;
    DocTotals totals;
    optional<string> order_uid, order_number;
    vector<DocPayment> payments;
    bool received_stock;
    optional<string> notes, void_reason;
    vector<TimelineEntry> timeline;
    RECORD((row_only, id), (row_only, supplier_id), (flat, summary), supplier_uid, lines, totals, order_uid,
           order_number, payments, received_stock, notes, void_reason, timeline)
};

struct PurchaseOrderLine {
    int64_t id;
    optional<int64_t> stocked_product_id;  // none where nothing enters stock
    int64_t line_no;
    optional<string> product_uid;
    string description;
    int64_t qty_milli, received_milli, unit_cost_minor;
    bool taxable;
    int64_t net_minor;
    RECORD((row_only, id), (row_only, stocked_product_id), line_no, product_uid, description, qty_milli, received_milli,
           unit_cost_minor, taxable, net_minor)

    int64_t pending_milli() const { return qty_milli - received_milli; }
};

struct ReceiptRef {
    string number, date;
    RECORD(number, date)
};

struct PurchaseOrderDetail {
    int64_t id, supplier_id;
    PurchaseOrderSummary summary;
    string supplier_uid;
    vector<PurchaseOrderLine> lines;
    DocTotals totals;
    optional<string> notes, void_reason;
    vector<ReceiptRef> receipts;
    vector<LinkedDoc> purchases;
    vector<TimelineEntry> timeline;
    RECORD((row_only, id), (row_only, supplier_id), (flat, summary), supplier_uid, lines, totals, notes, void_reason,
           receipts, purchases, timeline)
};

struct PriceHistoryEntry {
    string supplier_uid, supplier_name, date, document;
    optional<string> doc_kind;  // that of a boleta holds its VAT in the price
    int64_t unit_price_minor, qty_milli;
    RECORD(supplier_uid, supplier_name, date, document, doc_kind, unit_price_minor, qty_milli)
};

struct NewSupplier {
    string name;
    optional<string> rut, email, phone;
    optional<int64_t> payment_terms_days;
    RECORD(name, rut, email, phone, payment_terms_days)
};

struct SupplierSummary {
    int64_t id;
    string uid;
    optional<string> rut;
    string name;
    optional<string> email, phone;
    int64_t payment_terms_days;
    string created_at;
    RECORD(id, uid, rut, name, email, phone, payment_terms_days, created_at)
};

struct SupplierPurchases {
    int64_t purchases_count = 0, purchased_minor = 0, payable_minor = 0;
    optional<string> last_purchase_date;
    RECORD(purchases_count, purchased_minor, payable_minor, last_purchase_date)
};

struct SupplierDetail {
    SupplierSummary supplier;
    SupplierPurchases figures;
    vector<PurchaseOrderSummary> orders;
    vector<PurchaseSummary> purchases;
    RECORD((flat, supplier), (flat, figures), orders, purchases)
};

}  // namespace orvane
