// A sale as the rules look at it, and what the commands of this area share.
#pragma once

#include "areas/sales/records.hpp"
#include "base/stretch.hpp"

namespace orvane {

struct Sale {
    int64_t id;
    string uid, doc_type, number;
    optional<int64_t> customer_id, warehouse_id;
    string issue_date;
    CommercialState commercial_state;
    PaymentState payment_state;
    DocumentationState documentation_state;
    int64_t tax_minor, total_minor, paid_minor;
    optional<string> terms_json;
    RECORD(id, uid, doc_type, number, customer_id, warehouse_id, issue_date, commercial_state, payment_state,
           documentation_state, tax_minor, total_minor, paid_minor, terms_json)

    bool open() const { return commercial_state <= CommercialState::aceptada; }  // still a draft
    bool effected() const {
        return commercial_state == CommercialState::efectuada || commercial_state == CommercialState::cerrada;
    }
    DocRef ref() const { return {doc_type, id}; }
};

Sale sale_by_uid(const View& view, const string& uid);  // refuses when there is none
string state_told(const View& view, const Sale& sale);  // for a refusal: what has become of it
SaleDetail sale_detail(View& view, const string& uid);
vector<LinkedDoc> made_anew(const View& view, const DocRef& voided);  // what stands in its place
// For the voided sale whose place it takes on this day.
vector<DocPayment> paid_before(const View& view, const DocRef& draft, const string& day);
vector<SaleListRow> list_sales(View& view, const SaleFilter& filter, const optional<Stretch>& stretch);
int64_t count_sales(View& view, const SaleFilter& filter);
vector<SaleListRow> voided_sales_alike(View& view, const string& customer_uid, const string& date, int64_t total_minor,
                                       const vector<string>& product_uids);

vector<LineInput> lines_as_typed(const View& view, string_view document, int64_t id);  // of a "quote" or a "sale"
optional<int64_t> customer_for_document(const View& view, const optional<string>& customer_uid);

SaleTerms check_terms(const SaleTerms& terms, const string& issue_date);

struct NewSale {
    string doc_type;
    optional<int64_t> customer_id;
    string issue_date;
    CommercialState state;
    optional<string> notes;
};
Sale create_sale(Change& change, const NewSale& sale, const PricedLines& priced);
SaleDetail save_sale(Change& change, const SaleInput& input, const optional<string>& uid);

SaleDetail effect_sale(Change& change, const string& uid, const EffectInput& input);
// Goods that were counted since: whether they were there all the same.
SaleDetail void_sale(Change& change, const string& uid, const string& reason, const optional<bool>& count_holds);
SaleDetail register_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                            const string& date, const optional<string>& account_uid,
                            const optional<int64_t>& seen_minor);
SaleDetail void_sale_payment(Change& change, const string& uid, const string& number, const string& reason);
// The same for whoever need not see the sale; answers the payment's id.
int64_t record_sale_collection(Change& change, const string& uid, int64_t amount_minor, const string& method,
                               const string& date, const optional<string>& account_uid,
                               const optional<int64_t>& seen_minor);
void set_paid(Change& change, const Sale& sale, int64_t paid_minor);
SaleDetail mark_documented(Change& change, const string& uid, const ExternalRefInput& reference);
SaleDetail set_documentation_not_applicable(Change& change, const string& uid);
PendingBoletas boletas_to_document(View& view, const optional<string>& first, const optional<string>& last);
void document_boletas(Change& change, const string& first, const string& last, int64_t seen_minor);
void close_when_done(Change& change, int64_t sale_id);  // paid, and nothing left to document

// Whether the sale `s` gets an invoice: its customer `c` is a business. A private person may have a RUT too.
#define WANTS_INVOICE                                                                                              \
    "(s.doc_type = 'FV' OR ifnull(c.kind = 'empresa' OR c.business_activity > '' OR c.rut + 0 >= 50000000, false)" \
    " OR ifnull(s.terms_json ->> '$.receiver.activity' > '', false)"                                               \
    " OR ifnull(replace(s.terms_json ->> '$.receiver.rut', '.', '') + 0 >= 50000000, false))"

// What the services cost in each sale of the days ?1 to ?2: `sale_id` and `cost_minor`. They are found from the
// products' side and between the ids that the days' sales have, not sale by sale.
#define SERVICE_COSTS                                                                                        \
    "(SELECT i.sale_id, sum(i.cost_minor) AS cost_minor"                                                     \
    " FROM (SELECT min(id) AS first, max(id) AS last FROM counted_sales WHERE issue_date BETWEEN ?1 AND ?2)" \
    "  CROSS JOIN products p CROSS JOIN sale_items i"                                                        \
    " WHERE p.track_stock = 0 AND i.product_id = p.id AND i.sale_id BETWEEN first AND last"                  \
    "  AND i.cost_minor > 0 GROUP BY i.sale_id) services"

vector<DispatchRow> pending_dispatches(View& view);
vector<DispatchRow> dispatches_of(const View& view, const DocRef& sale);
vector<DispatchRow> dispatch_items(Change& change, int64_t id, int64_t qty_milli, const optional<string>& date,
                                   const optional<int64_t>& seen_milli);

}  // namespace orvane
