#pragma once

#include "areas/documents/sale_row.hpp"

namespace orvane {

// What a customer's form holds beyond who he is.
struct CustomerDetails {
    string kind;  // empresa; anything else is a persona
    optional<string> trade_name, business_activity, address, commune, city, region, contact_name, invoice_email;
    int64_t payment_terms_days = 0;
    optional<int64_t> credit_limit_minor;
    optional<string> notes;
    bool credit_enabled = false;
    optional<string> credit_conditions;
    bool preferred = false;
    RECORD((may_miss, kind), trade_name, business_activity, address, commune, city, region, contact_name, invoice_email,
           (may_miss, payment_terms_days), credit_limit_minor, notes, (may_miss, credit_enabled), credit_conditions,
           (may_miss, preferred))
};

struct NewCustomer {
    optional<string> rut;
    string name;
    optional<string> email, phone;
    CustomerDetails details;
    RECORD(rut, name, email, phone, (flat, details))
};

struct CustomerSummary {
    int64_t id;
    string uid;
    optional<string> rut;
    string name;
    optional<string> email, phone;
    string created_at;
    CustomerDetails details;
    RECORD(id, uid, rut, name, email, phone, created_at, (flat, details))
};

struct CustomerSales {
    int64_t sales_count = 0, revenue_minor = 0, receivable_minor = 0;
    optional<string> last_sale_date;
    optional<int64_t> avg_days_between;
    RECORD(sales_count, revenue_minor, receivable_minor, last_sale_date, avg_days_between)
};

struct CustomerCard {
    CustomerSummary customer;
    CustomerSales sales;
    vector<SaleListRow> recent;
    RECORD((flat, customer), (flat, sales), recent)
};

struct CreditDocInput {
    string status;
    optional<string> attachment_uid, issued_on, verified_on, note;
    RECORD((may_miss, status), attachment_uid, issued_on, verified_on, note)
};

struct CreditDocStatus {
    string kind, label, source, verify, look_for;
    bool company_only;
    int64_t fresh_days;
    string status = "pendiente";
    optional<string> attachment_uid, file_name, issued_on, verified_on, note;
    bool stale = false;
    RECORD(kind, label, source, verify, look_for, company_only, fresh_days, status, attachment_uid, file_name,
           issued_on, verified_on, note, stale)
};

struct CustomerCredit {
    bool enabled;
    int64_t days;
    optional<int64_t> limit_minor;
    optional<string> conditions;
    int64_t debt_minor, overdue_minor;
    optional<int64_t> available_minor;
    vector<CreditDocStatus> docs;
    int64_t docs_ready, docs_applicable;
    vector<string> advice;
    RECORD(enabled, days, limit_minor, conditions, debt_minor, overdue_minor, available_minor, docs, docs_ready,
           docs_applicable, advice)
};

struct ExportedFolder {
    string folder;
    int64_t files;
    RECORD(folder, files)
};

struct SearchHit {
    string kind, uid, title, subtitle;
    RECORD(kind, uid, title, subtitle)
};

}  // namespace orvane
