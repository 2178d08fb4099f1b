#include "areas/stock/reservations.hpp"

#include "areas/stock/movements.hpp"
#include "base/date.hpp"

namespace orvane {
namespace {

struct OpenReservation {
    int64_t product_id, warehouse_id, pending_milli;
    string source_type;
    int64_t source_id;
    optional<int64_t> source_line_id;
    string product_name, unit;
    RECORD(product_id, warehouse_id, pending_milli, source_type, source_id, source_line_id, product_name, unit)
};

}  // namespace

void reserve_stock(Change& change, const Reservation& reservation) {
    change.run(
        "INSERT INTO stock_reservations (product_id, warehouse_id, qty_milli, source_type, source_id, source_line_id,"
        " created_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)",
        reservation.product_id, reservation.warehouse_id, reservation.qty_milli, reservation.source_type,
        reservation.source_id, reservation.source_line_id, change.now);
}

Dispatch dispatch_stock(Change& change, int64_t reservation_id, int64_t qty_milli, const optional<string>& date) {
    auto row = change.row<OpenReservation>(
        "SELECT r.product_id, r.warehouse_id, r.pending_milli, r.source_type, r.source_id,"
        " r.source_line_id, p.name, lower(p.unit_code)"
        " FROM open_reservations r JOIN products p ON p.id = r.product_id WHERE r.id = ?1",
        reservation_id);
    auto open = found(row, "el pedido por despachar");
    if (qty_milli < 1 || qty_milli > open.pending_milli)
        refuse("la cantidad a despachar debe ser mayor que cero y no superar lo pendiente");
    string day = optional_date("la fecha", date).value_or(change.today);
    if (stock_balance(change, open.product_id, open.warehouse_id).on_hand_milli < qty_milli)
        refuse("no hay stock suficiente de {} para despachar: registra la compra o la recepción primero",
               open.product_name);
    int64_t remaining = open.pending_milli - qty_milli;
    change.run(
        "UPDATE stock_reservations SET dispatched_milli = dispatched_milli + ?2,"
        " status = iif(?3 = 0, 'consumida', status), closed_at = iif(?3 = 0, ?4, closed_at) WHERE id = ?1",
        reservation_id, qty_milli, remaining, change.now);
    move_stock(change, {open.product_id, open.warehouse_id, -qty_milli, day, "salida", open.source_type, open.source_id,
                        open.source_line_id, "Despacho"});
    return {open.source_type, open.source_id, open.product_name, open.unit, remaining};
}

int64_t release_stock(Change& change, const string& source_type, int64_t source_id) {
    return change.run(
        "UPDATE stock_reservations SET status = 'liberada', closed_at = ?3"
        " WHERE source_type = ?1 AND source_id = ?2 AND status = 'activa'",
        source_type, source_id, change.now);
}

}  // namespace orvane
