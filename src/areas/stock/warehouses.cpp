#include "areas/stock/warehouses.hpp"

#include "areas/stock/value.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

string require_warehouse_name(const string& text) {
    return require_text(text, 80, "el nombre de la bodega es obligatorio (hasta 80 caracteres)");
}

string next_warehouse_code(const View& view) {  // codes are never used twice
    for (int64_t next = view.value<int64_t>("SELECT count(*) FROM warehouses") + 1;; ++next) {
        string code = fmt::format("B{}", next);
        if (view.value<int64_t>("SELECT count(*) FROM warehouses WHERE code = ?1", code) == 0) return code;
    }
}

}  // namespace

Warehouse require_warehouse(const View& view, const string& uid) {
    return found(
        view.row<Warehouse>("SELECT id, name, is_default, archived_at IS NOT NULL FROM warehouses WHERE uid = ?1", uid),
        "la bodega");
}

int64_t default_warehouse(Change& change) {
    if (auto id = change.row<int64_t>("SELECT id FROM warehouses WHERE is_default = 1 AND archived_at IS NULL"))
        return *id;
    return change.insert(
        "INSERT INTO warehouses (uid, code, name, is_default, created_at) VALUES (?1, 'B1', 'Bodega principal', 1, ?2)",
        change.new_uid(), change.now);
}

void reopen_warehouse(Change& change, int64_t id) {
    auto uid = change.row<string>("SELECT uid FROM warehouses WHERE id = ?1 AND archived_at IS NOT NULL", id);
    if (!uid) return;
    auto name = change.value<string>("UPDATE warehouses SET archived_at = NULL WHERE id = ?1 RETURNING name", id);
    change.note("bodega.reabrir", "bodega", *uid, fmt::format("Bodega {} reabierta por una anulación", name));
}

vector<WarehouseSummary> list_warehouses(const View& view) {
    view.require("inventario.ver");
    auto warehouses = view.rows<WarehouseSummary>(
        "SELECT w.id, w.uid, w.code, w.name, w.is_default, w.archived_at IS NOT NULL, 0, count(b.product_id)"
        " FROM warehouses w LEFT JOIN stock_balances b ON b.warehouse_id = w.id AND b.on_hand_milli <> 0"
        " GROUP BY w.id ORDER BY w.archived_at IS NOT NULL, w.is_default DESC, w.name COLLATE spanish, w.id");
    if (!view.can("costos.ver")) return warehouses;
    auto values = warehouse_values(view);
    for (auto& warehouse : warehouses) warehouse.stock_value_minor = values[warehouse.id];
    return warehouses;
}

vector<WarehouseSummary> create_warehouse(Change& change, const string& text) {
    string name = require_warehouse_name(text), uid = change.new_uid();
    default_warehouse(change);
    change.run("INSERT INTO warehouses (uid, code, name, created_at) VALUES (?1, ?2, ?3, ?4)", uid,
               next_warehouse_code(change), name, change.now);
    change.note("bodega.crear", "bodega", uid, fmt::format("Bodega {} creada", name));
    return list_warehouses(change);
}

vector<WarehouseSummary> rename_warehouse(Change& change, const string& uid, const string& text) {
    auto warehouse = require_warehouse(change, uid);
    string name = require_warehouse_name(text);
    change.run("UPDATE warehouses SET name = ?2 WHERE id = ?1", warehouse.id, name);
    change.note("bodega.editar", "bodega", uid, fmt::format("Renombrada: {} → {}", warehouse.name, name));
    return list_warehouses(change);
}

vector<WarehouseSummary> set_default_warehouse(Change& change, const string& uid) {
    auto warehouse = require_warehouse(change, uid);
    // In two steps, since there is never more than one.
    change.run("UPDATE warehouses SET is_default = 0 WHERE is_default = 1");
    change.run("UPDATE warehouses SET is_default = 1, archived_at = NULL WHERE id = ?1", warehouse.id);
    change.note("bodega.principal", "bodega", uid, fmt::format("{} es ahora la bodega principal", warehouse.name));
    return list_warehouses(change);
}

vector<WarehouseSummary> archive_warehouse(Change& change, const string& uid) {
    auto warehouse = require_warehouse(change, uid);
    if (warehouse.is_default) refuse("la bodega principal no se archiva: elige otra como principal primero");
    auto has = [&](string_view sql) { return change.value<bool>(sql, warehouse.id); };
    if (has("SELECT EXISTS (SELECT 1 FROM stock_balances WHERE warehouse_id = ?1 AND on_hand_milli <> 0)"))
        refuse("la bodega tiene stock: transfiérelo antes de archivarla");
    if (has("SELECT EXISTS (SELECT 1 FROM open_reservations WHERE warehouse_id = ?1)"))
        refuse("la bodega tiene ventas por despachar: despáchalas antes de archivarla");
    change.run("UPDATE warehouses SET archived_at = ?2 WHERE id = ?1", warehouse.id, change.now);
    change.note("bodega.archivar", "bodega", uid, fmt::format("Bodega {} archivada", warehouse.name));
    return list_warehouses(change);
}

}  // namespace orvane
