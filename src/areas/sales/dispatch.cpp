#include "areas/sales/sales.hpp"
#include "areas/stock/reservations.hpp"
#include "base/money.hpp"

namespace orvane {
namespace {

// The stock of each product and warehouse covers its oldest reservations first. `condition` may narrow them, but by
// whole products.
#define DISPATCH_ROWS(condition, rest)                                                                  \
    "SELECT id, sale_uid, number, issue_date, customer, product_uid, product, sku, unit, qty_milli,"    \
    " dispatched_milli, pending_milli, covered, pending_milli - covered, on_hand"                       \
    " FROM (SELECT *, max(0, min(pending_milli, max(on_hand, 0) - older)) AS covered FROM ("            \
    "  SELECT r.*, s.uid AS sale_uid, s.number, s.issue_date, c.name AS customer,"                      \
    "   p.uid AS product_uid, p.name AS product, ifnull(p.sku, '') AS sku, lower(p.unit_code) AS unit," \
    "   ifnull(b.on_hand_milli, 0) AS on_hand,"                                                         \
    "   ifnull(sum(r.pending_milli) OVER ("                                                             \
    "    PARTITION BY r.product_id, r.warehouse_id ORDER BY r.created_at, r.id"                         \
    "    ROWS BETWEEN UNBOUNDED PRECEDING AND 1 PRECEDING), 0) AS older"                                \
    "  FROM open_reservations r JOIN live_sales s ON s.id = r.source_id AND s.doc_type = r.source_type" \
    "  JOIN products p ON p.id = r.product_id LEFT JOIN customers c ON c.id = s.customer_id"            \
    "  LEFT JOIN stock_balances b ON b.product_id = r.product_id AND b.warehouse_id = r.warehouse_id"   \
    "  " condition ")) " rest " ORDER BY created_at, id"

}  // namespace

vector<DispatchRow> pending_dispatches(View& view) {
    view.require("inventario.ver");
    return view.rows<DispatchRow>(DISPATCH_ROWS("", ""));
}

vector<DispatchRow> dispatches_of(const View& view, const DocRef& sale) {
    return view.rows<DispatchRow>(DISPATCH_ROWS("WHERE r.product_id IN (SELECT product_id FROM open_reservations"
                                                " WHERE source_type = ?1 AND source_id = ?2)",
                                                "WHERE source_type = ?1 AND source_id = ?2"),
                                  sale.type, sale.id);
}

vector<DispatchRow> dispatch_items(Change& change, int64_t id, int64_t qty_milli, const optional<string>& date) {
    Dispatch dispatch = dispatch_stock(change, id, qty_milli, date);
    string text = fmt::format("Despachado {} {} de {}", qty_text(qty_milli), dispatch.unit, dispatch.product_name);
    text += dispatch.remaining_milli > 0 ? fmt::format("; quedan {} por despachar", qty_text(dispatch.remaining_milli))
                                         : " (completo)";
    change.note("venta.despachar", "venta",
                change.value<string>("SELECT uid FROM sales WHERE id = ?1", dispatch.source_id), text);
    return pending_dispatches(change);
}

}  // namespace orvane
