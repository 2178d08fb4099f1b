// Buying: orders and their receptions, the suppliers' documents, and what is paid for them.
#pragma once

#include "areas/catalog/pricing.hpp"
#include "areas/purchases/records.hpp"
#include "base/stretch.hpp"

namespace orvane {

// --- What the commands do ---

vector<PurchaseSummary> list_purchases(View& view, const PurchaseFilter& filter, const optional<Stretch>& stretch);
PurchaseSums purchase_sums(View& view, const PurchaseFilter& filter);
PurchaseDetail purchase_detail(View& view, const string& uid);
PurchaseDetail register_purchase(Change& change, const PurchaseInput& input);
PurchaseDetail pay_purchase(Change& change, const string& uid, int64_t amount_minor, const string& method,
                            const string& date, const optional<string>& account_uid);
PurchaseDetail void_purchase(Change& change, const string& uid, const string& reason);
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

PricedLines price_buy_lines(View& view, const vector<BuyLineInput>& lines);

// pay_purchase for whoever need not see the purchase; answers the payment's id.
int64_t record_purchase_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                                const string& date, const optional<string>& account_uid);

struct ReceiptOrigin {
    int64_t supplier_id;
    optional<int64_t> order_id = {}, import_id = {};
};

struct ReceivedLine {
    int64_t product_id, qty_milli, unit_cost_e4;
    optional<int64_t> line_id = {};  // of the order or the import
};

struct Receipt {
    int64_t id;
    string number;
};

// Goods enter the default warehouse at what they cost, and shift its average.
Receipt receive_goods(Change& change, const ReceiptOrigin& origin, const string& date,
                      const vector<ReceivedLine>& lines);

}  // namespace orvane
