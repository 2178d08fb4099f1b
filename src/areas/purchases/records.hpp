#pragma once

#include "areas/documents/sale_row.hpp"

namespace orvane {

enum class PurchaseStatus { registrada, anulada };
TEXTS(PurchaseStatus, registrada, anulada)

enum class OrderStatus { borrador, emitida, parcial, recibida, anulada };
TEXTS(OrderStatus, borrador, emitida, parcial, recibida, anulada)

struct PurchaseSummary {  // a purchase as lists show it
    string uid, number, supplier_name;
    optional<string> doc_kind, doc_number;
    string issue_date;
    optional<string> due_date;
    PurchaseStatus status;
    PaymentState payment_state;
    int64_t total_minor, paid_minor;
    RECORD(uid, number, supplier_name, doc_kind, doc_number, issue_date, due_date, status, payment_state, total_minor, paid_minor)
};

// Its columns, and the tables `c` (purchases) and `s` (suppliers) that they come from.
#define PURCHASE_SUMMARY_COLUMNS                                                                                                \
    "c.uid, c.number, s.name, c.supplier_doc_kind, c.supplier_doc_number, c.issue_date, c.due_date, c.status, c.payment_state," \
    " c.total_minor, c.paid_minor"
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
