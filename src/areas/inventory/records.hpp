// Quantities are thousandths of a unit, unit costs pesos with four decimals.
#pragma once

#include "areas/catalog/records.hpp"

namespace orvane {

struct WarehouseStock {
    ProductSummary product;
    int64_t on_hand_milli;  // in this warehouse; the product's own is everywhere
    RECORD(product, on_hand_milli)
};

// --- What moves stock without buying or selling ---

struct StockLineInput {
    string product_uid;
    int64_t qty_milli;
    RECORD(product_uid, qty_milli)
};

struct StockEntryLineInput {
    string product_uid;
    int64_t qty_milli;
    optional<int64_t> unit_cost_minor;  // none enters at the current average
    RECORD(product_uid, qty_milli, unit_cost_minor)
};

struct StockEntryInput {
    string warehouse_uid, date;
    optional<string> supplier_uid, reference, notes;
    vector<StockEntryLineInput> lines;
    RECORD(warehouse_uid, date, supplier_uid, reference, notes, lines)
};

struct TransferInput {
    string from_uid, to_uid, date;
    optional<string> notes;
    vector<StockLineInput> lines;
    RECORD(from_uid, to_uid, date, notes, lines)
};

struct AdjustmentInput {
    string warehouse_uid, date;
    string kind;  // ajuste: the lines are differences; conteo: they are what was counted
    string reason;
    vector<StockLineInput> lines;
    RECORD(warehouse_uid, date, kind, reason, lines)
};

struct StockDocumentResult {
    string number;
    int64_t moved_lines;
    RECORD(number, moved_lines)
};

ENUM(StockDocumentKind, ajuste, conteo, transferencia, ingreso)

struct StockDocument {
    string uid, number;
    StockDocumentKind kind;
    string date, description;
    int64_t lines;
    optional<string> created_by;
    RECORD(uid, number, kind, date, description, lines, created_by)
};

// --- How the stock of a product stands, and what to buy ---

struct ReorderView {
    int64_t safety_days = 7, target_coverage_days = 30, excess_coverage_days = 180;
    optional<int64_t> lead_time_days;
    RECORD(safety_days, target_coverage_days, excess_coverage_days, lead_time_days)
};

struct ReorderInput {
    int64_t min_milli, safety_days, target_coverage_days, excess_coverage_days;
    optional<int64_t> lead_time_days;
    RECORD(min_milli, safety_days, target_coverage_days, excess_coverage_days, lead_time_days)
};

ENUM(AdviceKind, comprar, no_comprar, exceso, sin_datos)

struct StockAdvice {
    AdviceKind kind;
    optional<int64_t> quantity_milli;
    string explanation;
    RECORD(kind, quantity_milli, explanation)
};

ENUM(StockStatus, sin_stock, riesgo_quiebre, bajo_minimo, exceso, sin_movimiento, ok)

struct StockRow {
    int64_t id;
    string uid, sku, name, unit;
    int64_t on_hand_milli, reserved_milli;
    int64_t in_purchase_milli;  // ordered from suppliers here and abroad
    int64_t future_milli;       // once all that is promised has left and all that is ordered is here
    int64_t min_milli, avg_cost_e4, stock_value_minor, sold_milli, days_with_stock;
    optional<int64_t> velocity_milli, coverage_days;
    optional<string> next_arrival, last_movement;
    optional<int64_t> lead_time_days;  // of its own
    StockStatus status;
    StockAdvice advice;
    RECORD((row_only, id), uid, sku, name, unit, on_hand_milli, reserved_milli, in_purchase_milli, future_milli,
           min_milli, avg_cost_e4, stock_value_minor, sold_milli, days_with_stock, velocity_milli, coverage_days,
           next_arrival, last_movement, lead_time_days, status, advice)
};

struct StockFilter {
    string query;
    optional<StockStatus> status;
    RECORD((may_miss, query), status)
};

struct StockCounts {
    int64_t all, with_stock, sin_stock, riesgo_quiebre, bajo_minimo, sin_movimiento;
    RECORD(all, with_stock, sin_stock, riesgo_quiebre, bajo_minimo, sin_movimiento)
};

struct InventoryOverview {
    int64_t window_days, total_value_minor, total_sale_value_minor;
    StockCounts products;  // like the totals, whatever the filter leaves
    int64_t count;         // of what it leaves
    vector<StockRow> rows;
    RECORD(window_days, total_value_minor, total_sale_value_minor, products, count, rows)
};

// --- One product ---

struct WarehouseBalance {
    string warehouse_uid, warehouse_name;
    int64_t on_hand_milli, reserved_milli, avg_cost_e4;
    RECORD(warehouse_uid, warehouse_name, on_hand_milli, reserved_milli, avg_cost_e4)
};

ENUM(MovementKind, entrada, salida, ajuste, transferencia_entrada, transferencia_salida, inicial)

struct KardexEntry {
    int64_t id;
    string date, warehouse_name;
    MovementKind kind;
    string document, source_type;
    optional<string> source_uid;
    int64_t qty_milli, unit_cost_e4, avg_cost_after_e4, balance_milli;
    optional<string> reason;
    RECORD(id, date, warehouse_name, kind, document, source_type, source_uid, qty_milli, unit_cost_e4,
           avg_cost_after_e4, balance_milli, reason)
};

// Ordered and not here yet: it is received in its own document, at its own cost.
struct AwaitedGoods {
    string source_type, source_uid, number;
    int64_t qty_milli;
    optional<string> date;
    RECORD(source_type, source_uid, number, qty_milli, date)
};

struct ProductInventory {
    ProductSummary product;
    vector<WarehouseBalance> by_warehouse;
    vector<AwaitedGoods> awaited;
    vector<KardexEntry> kardex;
    optional<StockRow> analysis;
    ReorderView settings;
    RECORD(product, by_warehouse, awaited, kardex, analysis, settings)
};

}  // namespace orvane
