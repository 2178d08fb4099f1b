// The ledger of stock. Rows are only ever added; the balance of each product and warehouse follows them by itself.
#pragma once

#include "areas/stock/costs.hpp"

namespace orvane {

struct StockMovement {
    int64_t product_id, warehouse_id;
    int64_t qty_milli;   // positive enters, negative leaves
    string date, kind;   // entrada, salida, ajuste, transferencia_entrada, transferencia_salida, inicial
    string source_type;  // the document that moves it, and its line
    int64_t source_id;
    optional<int64_t> source_line_id = {};
    optional<string> reason = {};
    optional<int64_t> in_place_of = {};  // a movement that was a mistake, or the last before a count that saw it
    optional<int64_t> corrects = {};     // a mistake too, whose place in the ledger only matters to a count
};

// Without a balance yet, nothing is on hand and the product's own cost stands.
StockBalance stock_balance(const View& view, int64_t product_id, int64_t warehouse_id);

// A count is the truth of its day: what is written afterwards of the days before had moved by then, and only changes
// what the count found. Both functions see to it.

// At the warehouse's average, which stays; it is the answer.
int64_t move_stock(Change& change, const StockMovement& movement);
// Goods arrive at a cost of their own, which shifts the average. Answers the sales whose cost it changed.
Sales move_stock_at(Change& change, int64_t unit_cost_e4, const StockMovement& movement);

struct Mistaken {  // a voided document of this kind
    string source_type;
    int64_t source_id;
    bool same_day;  // as the one that takes its place
    RECORD(source_type, source_id, same_day)
};

// Goods that are registered anew moved when the mistaken ones did: the stock ends as the user said when he voided them.
// None when that tells nothing of these.
optional<StockMovement> moved_anew(const View& view, StockMovement movement, const Mistaken& mistaken);

// Whether nobody has told yet what this product costs. Then its 0 is no cost, but one that is not known.
bool is_cost_unknown(const View& view, int64_t product_id);

// Somebody says what it costs, which holds for all that has moved at no cost so far.
void type_cost(Change& change, int64_t product_id, int64_t unit_cost_e4);

// Whether the shelf was counted after the day of this movement.
bool is_counted_since(const View& view, const StockMovement& movement);

// Whether a later count saw these goods as if they had moved already. Only the user knows: without his answer he is
// asked. None when they were not counted since.
optional<bool> counted_as_moved(const View& view, const vector<StockMovement>& movements, const optional<bool>& answer);

// Both undo what a voided document moved. Where a later count holds without the document, the stock stays.

// Its goods leave again, and everything costs what it would have cost without them. Answers the sales that changed.
Sales take_back_receipt(Change& change, int64_t receipt_id, const string& reason, const optional<bool>& count_holds);

// Brings back, as an adjustment of today, what left with this document, at the cost at which it left. False when
// nothing had left, or it was there all the same.
bool return_stock(Change& change, const string& source_type, int64_t source_id, const string& reason,
                  const optional<bool>& count_holds);

}  // namespace orvane
