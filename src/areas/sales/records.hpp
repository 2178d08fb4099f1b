// What goes in and out of the commands of sales and quotes.
#pragma once

#include "areas/catalog/pricing.hpp"
#include "areas/documents/links.hpp"
#include "areas/documents/sale_row.hpp"
#include "areas/money/payments.hpp"
#include "areas/stock/lines.hpp"

namespace orvane {

struct SaleReference {
    string kind, folio;
    optional<string> date, note;
    RECORD((may_miss, kind), (may_miss, folio), date, note)
};

struct Receiver {
    optional<string> rut, name, trade_name, activity, address, commune, city, region, email, phone, contact;
    RECORD(rut, name, trade_name, activity, address, commune, city, region, email, phone, contact)
};

// How a sale will be paid, what it refers to and who receives its document. Stored with the sale in this same form.
struct SaleTerms {
    string payment;  // efectivo, tarjeta, transferencia, credito, cheque, otro; empty while nobody chose
    optional<string> card;
    optional<int64_t> credit_days;
    optional<string> due_date, bank, transfer_date, operation;
    vector<SaleReference> references;
    optional<Receiver> receiver;
    RECORD((may_miss, payment), card, credit_days, due_date, bank, transfer_date, operation, (may_miss, references),
           receiver)
};

struct SaleInput {
    string doc_type;
    optional<string> customer_uid;
    string issue_date;
    vector<LineInput> lines;
    optional<string> notes;
    optional<SaleTerms> terms;
    RECORD(doc_type, customer_uid, issue_date, lines, notes, terms)
};

struct QuoteInput {
    optional<string> customer_uid, prospect_name;
    string issue_date;
    optional<string> valid_until;
    vector<LineInput> lines;
    optional<string> notes;
    RECORD(customer_uid, prospect_name, issue_date, valid_until, lines, notes)
};

struct EffectInput {
    string mode, method;  // contado or credito; the method only counts for contado
    optional<string> due_date, account_uid;
    optional<string> paid_on;  // left out, the day that was agreed for the transfer, else today
    RECORD(mode, method, due_date, account_uid, paid_on)
};

struct ExternalRefInput {
    optional<string> doc_kind, external_number, issue_date, observation;
    RECORD(doc_kind, external_number, issue_date, observation)
};

struct SaleFilter {
    optional<string> query, view;
    RECORD(query, view)
};

struct DocLine {
    int64_t line_no;
    optional<string> product_uid;
    string description;
    int64_t qty_milli, unit_price_minor, discount_ppm;
    bool taxable;
    int64_t net_minor, discount_minor;
    optional<int64_t> unit_cost_e4;  // fixed when the sale is effected; none if its goods had none yet
    RECORD(line_no, product_uid, description, qty_milli, unit_price_minor, discount_ppm, taxable, net_minor,
           discount_minor, unit_cost_e4)
};

struct ExternalRef {
    optional<string> doc_kind, external_number, issue_date, observation;
    string marked_at;
    RECORD(doc_kind, external_number, issue_date, observation, marked_at)
};

// Sold goods that wait to be handed over, and how much of them the stock covers once older sales have had theirs.
struct DispatchRow {
    int64_t id;
    string sale_uid, sale_number, issue_date;
    optional<string> customer;
    string product_uid, product_name, sku, unit;
    int64_t ordered_milli, dispatched_milli, pending_milli, reserved_milli, missing_milli, on_hand_milli;
    RECORD(id, sale_uid, sale_number, issue_date, customer, product_uid, product_name, sku, unit, ordered_milli,
           dispatched_milli, pending_milli, reserved_milli, missing_milli, on_hand_milli)
};

struct SaleDetail {
    int64_t id;
    SaleListRow head;
    optional<string> customer_uid, customer_rut;
    vector<DocLine> lines;
    DocTotals totals;
    int64_t cost_minor;
    optional<string> payment_method, notes, quote_uid, quote_number;
    vector<DocPayment> payments;
    optional<ExternalRef> external_ref;
    optional<string> void_reason;
    vector<LinkedDoc> chain;
    vector<TimelineEntry> timeline;
    optional<SaleTerms> terms;
    vector<DispatchRow> dispatch;
    RECORD((row_only, id), (flat, head), customer_uid, customer_rut, lines, totals, cost_minor, payment_method, notes,
           quote_uid, quote_number, payments, external_ref, void_reason, chain, timeline, terms, dispatch)
};

ENUM(QuoteStatus, borrador, enviada, aceptada, rechazada, vencida, convertida, anulada)

struct QuoteListRow {
    string uid, number, customer_name, issue_date;
    optional<string> valid_until;
    QuoteStatus status;  // reads "vencida" once a draft or sent quote is past its last day
    int64_t total_minor;
    RECORD(uid, number, customer_name, issue_date, valid_until, status, total_minor)
};

struct QuoteDetail {
    int64_t id;
    QuoteListRow head;
    optional<string> customer_uid, customer_rut;
    vector<DocLine> lines;
    DocTotals totals;
    optional<string> notes, sale_uid, sale_number;
    optional<int64_t> sale_total_minor;  // none once the sale is voided
    RECORD((row_only, id), (flat, head), customer_uid, customer_rut, lines, totals, notes, sale_uid, sale_number,
           sale_total_minor)
};

}  // namespace orvane
