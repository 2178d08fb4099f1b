// One function records every payment, and one voids it: for sales, purchases, expenses, imports and the bank alike.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct DocPayment {  // as a document lists it
    int64_t id;
    string number, date;
    int64_t amount_minor;
    string method, account, account_uid;
    RECORD((row_only, id), number, date, amount_minor, method, account, account_uid)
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
    int64_t beyond_minor = 0;  // what was paid on top of the debt, and settles nothing
    bool is_kept = false;      // of a voided document
};

struct RecordedPayment {
    int64_t id;
    string number, method;  // the stored method
};

// The receivable or payable is raised and closed by itself; the document's own paid amount is its area's.
RecordedPayment record_payment(Change& change, const NewPayment& payment);

// What was paid for a voided document was voided with it. This much of it was really paid, and is noted again for the
// one in its place, `debt`, of which it settles `settled_minor`. The rest is still with the other party, or came back.
// Answers the new payments.
vector<int64_t> keep_payments(Change& change, vector<DocPayment> payments, int64_t kept_minor, const NewPayment& debt,
                              int64_t settled_minor);

// What was paid on the voided document's own day was paid on that of the one in its place.
void follow_day(vector<DocPayment>& payments, const string& voided_day, const string& day);

struct GivenBack {
    string date;
    int64_t amount_minor;
    RECORD(date, amount_minor)
};

// What was paid beyond the documents of one customer or supplier. What came back or paid for others is no longer there:
// below zero, so much did of a voided document's payments.
struct PaidBeyond {
    int64_t left_minor = 0;
    vector<GivenBack> given_back;
    RECORD(left_minor, given_back)
};

// With the payments of the document that asks.
PaidBeyond paid_beyond(const View& view, NewPayment::Target target, const optional<int64_t>& party_id,
                       const vector<DocPayment>& payments);

// So much of what is kept of these for another document settles that one: without what came back since.
int64_t settled_by(int64_t kept_minor, const PaidBeyond& beyond, int64_t total_minor);

struct NewPayable {
    const char* source_type;  // COM, GAS or IMP, with the id of the purchase, the expense or the import's cost
    int64_t source_id;
    optional<int64_t> supplier_id;
    string due_date;
    int64_t amount_minor;
};

int64_t open_payable(Change& change, const NewPayable& payable);
optional<int64_t> unpaid_payable(const View& view, string_view source_type, int64_t source_id);
// With labels. Of a voided document, what had been paid for it until then.
vector<DocPayment> payments_made(const View& view, string_view source_type, int64_t source_id, bool voided = false);
vector<DocPayment> payments_received(const View& view, int64_t sale_id, bool voided = false);
// Voids what is owed for this source and what was paid for it. Answers how many payments those were.
int64_t void_payable(Change& change, string_view source_type, int64_t source_id, const string& reason);

struct VoidedPayment {
    int64_t owed_minor;  // again: what it had settled, less what others had paid beyond the debt
    string told;         // for the document's history
};

// Voids one payment among those of a document that stays in force.
VoidedPayment void_payment(Change& change, const vector<DocPayment>& payments, const string& number,
                           const string& reason);

// Voids the payments that settled these receivables or payables, and frees the bank lines that they had settled. Each
// line notes the number of its payment, to be settled again if that is kept.
int64_t void_payments(Change& change, NewPayment::Target target, const vector<int64_t>& target_ids,
                      const string& reason);

}  // namespace orvane
