// Buying: orders and their receptions, the suppliers' documents, and what is paid for them.
#pragma once

#include "areas/catalog/pricing.hpp"
#include "areas/purchases/records.hpp"
#include "areas/stock/costs.hpp"
#include "base/stretch.hpp"

namespace orvane {

// --- What the commands do ---

vector<PurchaseSummary> list_purchases(View& view, const PurchaseFilter& filter, const optional<Stretch>& stretch);
PurchaseSums purchase_sums(View& view, const PurchaseFilter& filter);
PurchaseDetail purchase_detail(View& view, const string& uid);
vector<PurchaseSummary> voided_alike(View& view, const string& supplier_uid, const string& date, int64_t total_minor,
                                     const vector<string>& product_uids, const optional<string>& doc_number);
PurchaseDetail register_purchase(Change& change, const PurchaseInput& input);
PurchaseDetail pay_purchase(Change& change, const string& uid, int64_t amount_minor, const string& method,
                            const string& date, const optional<string>& account_uid,
                            const optional<int64_t>& seen_minor);
PurchaseDetail void_purchase_payment(Change& change, const string& uid, const string& number, const string& reason);
// Goods that were counted since: whether the count was without them.
PurchaseDetail void_purchase(Change& change, const string& uid, const string& reason,
                             const optional<int64_t>& seen_minor, const optional<bool>& count_holds);
vector<PriceHistoryEntry> price_history(View& view, const string& product_uid);

vector<PurchaseOrderSummary> list_purchase_orders(View& view, const optional<string>& query,
                                                  const optional<Stretch>& stretch);
int64_t count_purchase_orders(View& view, const string& query);
PurchaseOrderDetail purchase_order_detail(View& view, const string& uid);
PurchaseOrderDetail save_purchase_order(Change& change, const PoInput& input, const optional<string>& uid);
PurchaseOrderDetail issue_purchase_order(Change& change, const string& uid);
PurchaseOrderDetail void_purchase_order(Change& change, const string& uid, const string& reason);
PurchaseOrderDetail receive_purchase_order(Change& change, const string& uid, const vector<ReceiveLine>& lines,
                                           const string& date);

// --- What they share ---

PurchaseDetail find_purchase(const View& view, const string& uid);  // without its lists
PurchaseOrderDetail find_order(const View& view, const string& uid);
vector<PurchaseOrderLine> order_lines(const View& view, int64_t order_id);
string state_told(const View& view, const PurchaseOrderSummary& order);  // for a refusal: what has become of it

// Charges what a document's line names to the lines of its order, first to what has arrived. What they have no room for
// is answered; a line that the order does not know, such as its freight, takes none of it.
int64_t charge(vector<PurchaseOrderLine>& lines, const optional<string>& product_uid, const string& description,
               int64_t qty_milli);

// Also creates the products that the lines ask for. What a boleta charges holds its VAT, so its lines don't tell what
// is exempt.
PricedLines price_buy_lines(Change& change, const vector<BuyLineInput>& lines, bool boleta = false,
                            bool received = true);

// Another thing's name, typed over a product's, would add to the stock of that one.
void doubt_renamed(const vector<PricedLine>& lines, vector<string>& doubts);
void ask_about(const vector<string>& doubts);  // refuses what the user has to confirm first

// pay_purchase for whoever need not see the purchase; answers the payment's id.
int64_t record_purchase_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                                const string& date, const optional<string>& account_uid,
                                const optional<int64_t>& seen_minor);

// Which VAT credit it gives. What is registered in its place keeps that.
void classify_purchase(Change& change, const string& uid, const string& kind);

struct ReceiptOrigin {
    int64_t supplier_id;
    optional<int64_t> order_id = {}, import_id = {};
    optional<int64_t> in_place_of = {};  // the first movement of a receipt that was a mistake
};

struct ReceivedLine {
    int64_t product_id, qty_milli, unit_cost_e4;
    optional<int64_t> line_id = {};  // of the order or the import
    // Of goods that are registered anew: when they came, and the movement that was a mistake.
    optional<string> date = {};
    optional<int64_t> corrects = {};
};

struct Receipt {
    int64_t id;
    string number;
    Sales recosted;
};

// Goods enter the default warehouse at what they cost, and shift its average.
Receipt receive_goods(Change& change, const ReceiptOrigin& origin, const string& date,
                      const vector<ReceivedLine>& lines);

// A supplier may charge another price than he was asked for. His order's goods cost that, also those sold meanwhile.
Sales follow_charged_costs(Change& change, int64_t order_id);

}  // namespace orvane
