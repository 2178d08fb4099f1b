#include "areas/inventory/kardex.hpp"

#include "areas/catalog/products.hpp"
#include "areas/inventory/analysis.hpp"
#include "areas/stock/warehouses.hpp"
#include "base/limits.hpp"
#include "base/text.hpp"

#include <unordered_map>

namespace orvane {
namespace {

constexpr int64_t most_days = 3650;

constexpr string_view awaited_sql =
    "SELECT kind, uid, number, sum(qty_milli), day" GOODS_AWAITED("?1") " GROUP BY kind, uid"
    " ORDER BY day NULLS LAST, number";

// The newest 300 movements. A receipt stands for what was received: an order, a purchase or an import.
constexpr string_view kardex_sql =
    "SELECT m.id, m.movement_date, (SELECT name FROM warehouses WHERE id = m.warehouse_id), m.kind,"
    " CASE WHEN m.kind = 'inicial' THEN 'Stock inicial' ELSE ifnull(CASE m.source_type"
    "  WHEN 'VEN' THEN (SELECT number FROM sales WHERE id = m.source_id)"
    "  WHEN 'FV' THEN (SELECT number FROM sales WHERE id = m.source_id)"
    "  WHEN 'REC' THEN (SELECT number FROM receipts WHERE id = m.source_id)"
    "  WHEN 'AJU' THEN (SELECT number FROM stock_adjustments WHERE id = m.source_id)"
    "  WHEN 'TRA' THEN (SELECT number FROM stock_transfers WHERE id = m.source_id)"
    "  WHEN 'ING' THEN (SELECT number FROM stock_entries WHERE id = m.source_id) END, m.source_type) END,"
    " ifnull(CASE m.source_type WHEN 'REC' THEN"
    "  (SELECT CASE WHEN import_id IS NOT NULL THEN 'IMP' WHEN purchase_order_id IS NULL THEN 'COM' ELSE 'OC' END"
    "   FROM receipts WHERE id = m.source_id) END, m.source_type),"
    " CASE m.source_type"
    "  WHEN 'VEN' THEN (SELECT uid FROM sales WHERE id = m.source_id)"
    "  WHEN 'FV' THEN (SELECT uid FROM sales WHERE id = m.source_id)"
    "  WHEN 'REC' THEN (SELECT coalesce((SELECT uid FROM purchase_orders WHERE id = r.purchase_order_id),"
    "   (SELECT c.uid FROM document_links l JOIN purchases c ON c.id = l.source_id"
    "    WHERE l.target_type = 'REC' AND l.target_id = r.id AND l.source_type = 'COM'),"
    "   (SELECT uid FROM imports WHERE id = r.import_id)) FROM receipts r WHERE r.id = m.source_id) END,"
    " m.qty_milli, m.unit_cost_e4 * ?3, m.avg_cost_after_e4 * ?3, 0, m.reason"
    " FROM stock_movements m WHERE m.product_id = ?1 AND {} ORDER BY m.movement_date DESC, m.id DESC LIMIT 300";

vector<KardexEntry> kardex(const View& view, int64_t product_id, const optional<int64_t>& warehouse_id) {
    static const string everywhere = fmt::format(kardex_sql, "?2 IS NULL"),
                        in_one = fmt::format(kardex_sql, "m.warehouse_id = ?2");
    auto entries =
        view.rows<KardexEntry>(warehouse_id ? in_one : everywhere, product_id, warehouse_id, view.can("costos.ver"));
    // Counted back from what is there now, so that the ledger's older part is never read.
    int64_t balance = view.value<int64_t>(
        "SELECT ifnull(sum(on_hand_milli), 0) FROM stock_balances"
        " WHERE product_id = ?1 AND (?2 IS NULL OR warehouse_id = ?2)",
        product_id, warehouse_id);
    for (auto& entry : entries) {
        entry.balance_milli = balance;
        balance -= entry.qty_milli;
    }
    return entries;
}

struct OnHand {
    int64_t product_id, on_hand_milli;
    RECORD(product_id, on_hand_milli)
};

}  // namespace

ProductInventory product_inventory(const View& view, const string& uid, const optional<string>& warehouse_uid) {
    view.require("inventario.ver");
    auto product = require_product(view, uid);
    optional<int64_t> warehouse_id;
    if (given(warehouse_uid)) warehouse_id = require_warehouse(view, *warehouse_uid).id;
    ProductInventory inventory{hide_costs(view, product)};
    inventory.kardex = kardex(view, product.id, warehouse_id);
    inventory.by_warehouse = view.rows<WarehouseBalance>(
        "SELECT w.uid, w.name, ifnull(b.on_hand_milli, 0),"
        " ifnull((SELECT sum(pending_milli) FROM open_reservations"
        "  WHERE product_id = ?1 AND warehouse_id = w.id), 0),"
        " ifnull(b.avg_cost_e4, 0) * ?2"
        " FROM warehouses w LEFT JOIN stock_balances b ON b.warehouse_id = w.id AND b.product_id = ?1"
        " WHERE w.archived_at IS NULL OR b.on_hand_milli <> 0 ORDER BY w.is_default DESC, w.name COLLATE spanish, w.id",
        product.id, view.can("costos.ver"));
    inventory.awaited = view.rows<AwaitedGoods>(awaited_sql, product.id);
    inventory.analysis = analyse_stock(view, product.id);
    auto settings = view.row<ReorderView>(
        "SELECT safety_days, target_coverage_days, excess_coverage_days, lead_time_days"
        " FROM reorder_settings WHERE product_id = ?1",
        product.id);
    inventory.settings = settings.value_or(ReorderView{});
    return inventory;
}

ProductInventory update_reorder_settings(Change& change, const string& uid, const ReorderInput& input) {
    auto product = require_product(change, uid);
    if (!within(input.min_milli, 0, most_milli) || !within(input.safety_days, 0, most_days) ||
        !within(input.target_coverage_days, 0, most_days) || !within(input.excess_coverage_days, 1, most_days) ||
        !within(input.lead_time_days, 0, most_days))
        refuse("revisa los valores: deben ser días entre 0 y 3.650");
    if (input.excess_coverage_days <= input.target_coverage_days)
        refuse("el umbral de exceso debe ser mayor que la cobertura objetivo");
    set_min_stock(change, product.id, input.min_milli);
    change.run(
        "INSERT OR REPLACE INTO reorder_settings (product_id, safety_days, target_coverage_days, excess_coverage_days,"
        " lead_time_days) VALUES (?1, ?2, ?3, ?4, ?5)",
        product.id, input.safety_days, input.target_coverage_days, input.excess_coverage_days, input.lead_time_days);
    change.note("producto.reorden", "producto", uid, "Parámetros de stock y reposición actualizados");
    return product_inventory(change, uid, nullopt);
}

vector<WarehouseStock> warehouse_stock(View& view, const string& uid, const optional<string>& query,
                                       const optional<Stretch>& stretch) {
    std::unordered_map<int64_t, int64_t> on_hand;
    for (auto& row : view.rows<OnHand>("SELECT product_id, on_hand_milli FROM stock_balances WHERE warehouse_id = ?1",
                                       require_warehouse(view, uid).id))
        on_hand[row.product_id] = row.on_hand_milli;
    vector<WarehouseStock> stock;
    for (auto& product : goods(view, query.value_or(""), stretch)) {
        int64_t here = on_hand[product.id];
        stock.push_back({std::move(product), here});
    }
    return stock;
}

}  // namespace orvane
