// The ledger of stock. Rows are only ever added; the balance of each product and warehouse follows them by itself.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct StockBalance {
    int64_t on_hand_milli, avg_cost_e4;
    RECORD(on_hand_milli, avg_cost_e4)
};

struct StockMovement {
    int64_t product_id, warehouse_id;
    string date, kind;         // entrada, salida, ajuste, transferencia_entrada, transferencia_salida, inicial
    int64_t qty_milli;         // positive enters, negative leaves
    int64_t unit_cost_e4;      // what entered cost, or the average at which it left
    int64_t avg_cost_after_e4;
    string source_type;        // the document that moves it, and its line
    int64_t source_id;
    optional<int64_t> source_line_id = {};
    optional<string> reason = {};
};

// Without a balance yet, nothing is on hand and the product's own cost stands.
StockBalance stock_balance(const View& view, int64_t product_id, int64_t warehouse_id);

// The average after `qty_milli` enter at `unit_cost_e4`, halves to the even neighbour. An empty or negative balance takes the new cost.
int64_t average_unit_cost(const StockBalance& balance, int64_t qty_milli, int64_t unit_cost_e4);

void move_stock(Change& change, const StockMovement& movement);  // the one writer of the ledger

// Goods that arrive at a known cost: fills in the average after them.
void receive_stock(Change& change, StockMovement movement);

int64_t default_warehouse(const View& view);  // refuses when there is none

}  // namespace orvane
