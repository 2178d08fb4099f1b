// Goods that are sold and still in the warehouse: promised to a document's line until they are dispatched or released.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct Reservation {
    int64_t product_id, warehouse_id, qty_milli;
    string source_type;
    int64_t source_id, source_line_id;
};

void reserve_stock(Change& change, const Reservation& reservation);

struct Dispatch {
    string source_type;
    int64_t source_id;
    string product_name, unit;  // the unit's code in lower case
    int64_t remaining_milli;    // still to dispatch
};

// The goods leave now, at today's average, as far as they are there. Without a date it is today.
Dispatch dispatch_stock(Change& change, int64_t reservation_id, int64_t qty_milli, const optional<string>& date);

// How many reservations the document still had.
int64_t release_stock(Change& change, const string& source_type, int64_t source_id);

}  // namespace orvane
