#include "areas/inventory/kardex.hpp"

#include "areas/catalog/products.hpp"
#include "areas/inventory/analysis.hpp"
#include "areas/stock/movements.hpp"
#include "areas/stock/warehouses.hpp"
#include "base/date.hpp"
#include "base/limits.hpp"
#include "base/text.hpp"

#include <algorithm>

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
    " m.qty_milli, m.cost_e4 * ?3, m.average_e4 * ?3, 0, m.reason"
    " FROM valid_movements m WHERE m.product_id = ?1 AND {}"
    " ORDER BY m.movement_date DESC, m.id DESC LIMIT 300";

vector<KardexEntry> kardex(const View& view, const ProductSummary& product, const optional<int64_t>& warehouse_id) {
    static const string everywhere = fmt::format(kardex_sql, "?2 IS NULL"),
                        in_one = fmt::format(kardex_sql, "m.warehouse_id = ?2");
    auto entries =
        view.rows<KardexEntry>(warehouse_id ? in_one : everywhere, product.id, warehouse_id, view.can("costos.ver"));
    auto now = warehouse_id ? stock_balance(view, product.id, *warehouse_id)
                            : StockBalance{product.on_hand_milli, product.cost_e4};
    // The newest by its day need not be the last that was noted.
    if (!entries.empty() && view.can("costos.ver")) entries.front().avg_cost_after_e4 = now.avg_cost_e4;
    // Counted back from what is there now, so that the ledger's older part is never read.
    for (auto& entry : entries) {
        entry.balance_milli = now.on_hand_milli;
        now.on_hand_milli -= entry.qty_milli;
    }
    return entries;
}

struct Share {
    int64_t product_id;
    DayStock stock;
    RECORD(product_id, stock)
};

// What is there now, and back from it each later movement. A sale that is voided and not made anew may have been real:
// then its goods were away until some day that nobody noted. Of what was counted the user has told.
constexpr string_view day_stock_sql =
    "SELECT product_id, on_hand_milli, NULL, 0 FROM stock_balances WHERE warehouse_id = ?1"
    " UNION ALL SELECT product_id, -qty_milli, CASE source_type WHEN 'AJU' THEN"
    "  (SELECT adjust_date FROM stock_adjustments WHERE id = source_id AND kind = 'conteo') END, 0"
    " FROM valid_movements WHERE movement_date > ?2 AND warehouse_id = ?1 AND kind <> 'inicial'"
    " UNION ALL SELECT product_id, 0, NULL, qty_milli FROM stock_movements m"
    " WHERE movement_date > ?2 AND warehouse_id = ?1 AND kind = 'ajuste' AND +source_type IN ('VEN', 'FV')"
    " AND EXISTS (SELECT 1 FROM stock_movements WHERE source_type = m.source_type AND source_id = m.source_id"
    "  AND +product_id = m.product_id AND kind = 'salida' AND movement_date <= ?2)"
    " AND NOT EXISTS (SELECT 1 FROM document_links WHERE target_type = m.source_type AND target_id = m.source_id"
    "  AND relation = 'referencia')"
    " AND in_place_of IS NULL AND NOT EXISTS (SELECT 1 FROM valid_movements WHERE id = m.id)";

}  // namespace

std::unordered_map<int64_t, DayStock> stock_at_end_of(const View& view, int64_t warehouse_id,
                                                      const optional<string>& date) {
    std::unordered_map<int64_t, DayStock> stock;
    for (auto& [product_id, share] : view.rows<Share>(day_stock_sql, warehouse_id, date)) {
        auto& product = stock[product_id];
        product.on_hand_milli += share.on_hand_milli;
        product.counted_later = std::max(product.counted_later, share.counted_later);
        product.undone_later_milli += share.undone_later_milli;
    }
    return stock;
}

ProductInventory product_inventory(const View& view, const string& uid, const optional<string>& warehouse_uid) {
    view.require("inventario.ver");
    auto product = require_product(view, uid);
    optional<int64_t> warehouse_id;
    if (given(warehouse_uid)) warehouse_id = require_warehouse(view, *warehouse_uid).id;
    ProductInventory inventory{hide_costs(view, product)};
    inventory.kardex = kardex(view, product, warehouse_id);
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

vector<WarehouseStock> warehouse_stock(View& view, const string& uid, const optional<string>& date,
                                       const optional<string>& query, const optional<Stretch>& stretch) {
    auto there = stock_at_end_of(view, require_warehouse(view, uid).id, optional_date("la fecha", date));
    vector<WarehouseStock> stock;
    for (auto& product : goods(view, query.value_or(""), stretch)) {
        auto& here = there[product.id];
        stock.push_back({std::move(product), here});
    }
    return stock;
}

}  // namespace orvane
