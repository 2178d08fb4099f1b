// One function records every payment, and one voids it: for sales, purchases, expenses, imports and the bank alike.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct DocPayment {  // as a document lists it
    string number, date;
    int64_t amount_minor;
    string method, account;
    RECORD(number, date, amount_minor, method, account)
};

// What the page sends ("Tarjeta de débito", "efectivo") as the stored method, and back as its label.
string parse_payment_method(string_view text);
string payment_method_label(string_view method);

struct NewPayment {
    enum Target { receivable, payable } target;  // money comes in for a receivable and goes out for a payable
    int64_t target_id;
    optional<int64_t> party_id;  // the customer or the supplier
    int64_t amount_minor;
    string method, date;  // the method as the page sends it; the date is checked already
    optional<string> account_uid;
    optional<string> reference = {};
};

struct RecordedPayment {
    int64_t id;
    string number, method;  // the stored method
};

// The receivable or payable is raised and closed by itself; the document's own paid amount is its area's.
RecordedPayment record_payment(Change& change, const NewPayment& payment);

struct NewPayable {
    const char* source_type;  // COM, GAS or IMP, with the id of the purchase, the expense or the import's cost
    int64_t source_id;
    optional<int64_t> supplier_id;
    string due_date;
    int64_t amount_minor;
};

int64_t open_payable(Change& change, const NewPayable& payable);
optional<int64_t> unpaid_payable(const View& view, string_view source_type, int64_t source_id);
vector<DocPayment> payments_made(const View& view, string_view source_type, int64_t source_id);  // with labels
vector<DocPayment> payments_received(const View& view, int64_t sale_id);
// Voids what is owed for this source and what was paid for it. Answers how many payments those were.
int64_t void_payable(Change& change, string_view source_type, int64_t source_id, const string& reason);

// Voids the payments that settled these receivables or payables, and frees the bank lines that they had settled.
int64_t void_payments(Change& change, NewPayment::Target target, const vector<int64_t>& target_ids,
                      const string& reason);

}  // namespace orvane
