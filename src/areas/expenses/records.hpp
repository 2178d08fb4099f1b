#pragma once

#include "areas/documents/links.hpp"
#include "areas/money/payments.hpp"

namespace orvane {

ENUM(ExpenseBehavior, fijo, variable)

struct ExpenseCategory {
    int64_t id;
    string name;
    ExpenseBehavior behavior;
    string group_name;
    optional<int64_t> monthly_budget_minor;
    bool archived;
    RECORD(id, name, behavior, group_name, monthly_budget_minor, archived)
};

struct ExpenseCategoryInput {
    optional<int64_t> id;  // none for a new one
    string name;
    bool fixed;
    optional<string> group_name;
    optional<int64_t> monthly_budget_minor;
    bool archived = false;
    RECORD(id, name, fixed, group_name, monthly_budget_minor, (may_miss, archived))
};

struct ExpenseInput {
    int64_t category_id;
    optional<string> supplier_uid;
    string date, description;
    int64_t total_minor;  // not looked at when there is a unit price
    bool tax_included;
    optional<int64_t> quantity_milli, unit_minor;
    optional<string> due_date;
    optional<string> paid_method, paid_account_uid;  // with a method, it is paid at once
    optional<int64_t> recurring_id;
    optional<string> notes;
    RECORD(category_id, supplier_uid, date, description, total_minor, tax_included, quantity_milli, unit_minor,
           due_date, paid_method, paid_account_uid, recurring_id, notes)
};

struct ExpenseFilter {
    optional<string> query, from, to;
    optional<bool> include_void;
    optional<int64_t> category_id;
    RECORD(query, from, to, include_void, category_id)
};

struct CategorySum {  // of what a list shows; only `count` includes voided expenses
    string category;
    int64_t count, total_minor, owed_minor;
    RECORD(category, count, total_minor, owed_minor)
};

ENUM(ExpenseStatus, registrado, anulado)

ENUM(ExpensePaymentState, por_pagar, abonado, pagado, anulado)

struct ExpenseSummary {
    string uid, number, date;
    optional<string> due_date;
    int64_t category_id;
    string category, group_name;
    optional<string> supplier_name;
    string description;
    int64_t quantity_milli, unit_minor, total_minor, paid_minor;
    ExpenseStatus status;
    ExpensePaymentState payment_state;
    RECORD(uid, number, date, due_date, category_id, category, group_name, supplier_name, description, quantity_milli,
           unit_minor, total_minor, paid_minor, status, payment_state)
};

struct ExpenseDetail {
    int64_t id;
    optional<int64_t> supplier_id;
    ExpenseSummary summary;
    optional<string> supplier_uid;
    int64_t net_minor, tax_minor;
    vector<DocPayment> payments;
    optional<string> void_reason, notes;
    vector<TimelineEntry> timeline;
    RECORD((row_only, id), (row_only, supplier_id), (flat, summary), supplier_uid, net_minor, tax_minor, payments,
           void_reason, notes, timeline)
};

}  // namespace orvane
