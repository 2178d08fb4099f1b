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
    int64_t total_minor, paid_minor;
    optional<string> terms_json;
    RECORD(id, uid, doc_type, number, customer_id, warehouse_id, issue_date, commercial_state, payment_state,
           documentation_state, total_minor, paid_minor, terms_json)

    bool open() const { return commercial_state <= CommercialState::aceptada; }  // still a draft
    bool effected() const {
        return commercial_state == CommercialState::efectuada || commercial_state == CommercialState::cerrada;
    }
    DocRef ref() const { return {doc_type, id}; }
};

Sale sale_by_uid(const View& view, const string& uid);  // refuses when there is none
SaleDetail sale_detail(View& view, const string& uid);
vector<SaleListRow> list_sales(View& view, const SaleFilter& filter, const optional<Stretch>& stretch);
int64_t count_sales(View& view, const SaleFilter& filter);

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
SaleDetail void_sale(Change& change, const string& uid, const string& reason);
SaleDetail register_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                            const string& date, const optional<string>& account_uid);
// The same for whoever need not see the sale; answers the payment's id.
int64_t record_sale_collection(Change& change, const string& uid, int64_t amount_minor, const string& method,
                               const string& date, const optional<string>& account_uid);
SaleDetail mark_documented(Change& change, const string& uid, const ExternalRefInput& reference);
SaleDetail set_documentation_not_applicable(Change& change, const string& uid);
void close_when_done(Change& change, int64_t sale_id);  // paid, and nothing left to document

// What the services cost in each sale of the days ?1 to ?2: `sale_id` and `cost_minor`. They are found from the
// products' side and between the ids that the days' sales have, not sale by sale.
#define SERVICE_COSTS                                                                                     \
    "(SELECT i.sale_id, sum(i.cost_minor) AS cost_minor"                                                  \
    " FROM (SELECT min(id) AS first, max(id) AS last FROM live_sales WHERE issue_date BETWEEN ?1 AND ?2)" \
    "  CROSS JOIN products p CROSS JOIN sale_items i"                                                     \
    " WHERE p.track_stock = 0 AND i.product_id = p.id AND i.sale_id BETWEEN first AND last"               \
    "  AND i.cost_minor > 0 GROUP BY i.sale_id) services"

vector<DispatchRow> pending_dispatches(View& view);
vector<DispatchRow> dispatches_of(const View& view, const DocRef& sale);
vector<DispatchRow> dispatch_items(Change& change, int64_t id, int64_t qty_milli, const optional<string>& date);

}  // namespace orvane
