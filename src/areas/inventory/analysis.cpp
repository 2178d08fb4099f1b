#include "areas/inventory/analysis.hpp"

#include "areas/inventory/advice.hpp"
#include "areas/stock/value.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "store/search.hpp"

#include <algorithm>
#include <unordered_map>

namespace orvane {
namespace {

constexpr int window_days = 90;  // that end today

struct ProductStock {
    int64_t id;
    string uid, sku, name, unit;
    int64_t price_minor, avg_cost_e4, min_milli;
    int64_t on_hand_milli, reserved_milli, ordered_milli, in_receiving_milli;
    optional<string> next_arrival;
    int64_t safety_days, target_coverage_days, excess_coverage_days;
    optional<int64_t> lead_time_days;
    RECORD(id, uid, sku, name, unit, price_minor, avg_cost_e4, min_milli, on_hand_milli, reserved_milli, ordered_milli,
           in_receiving_milli, next_arrival, safety_days, target_coverage_days, excess_coverage_days, lead_time_days)

    ReorderView reorder() const { return {safety_days, target_coverage_days, excess_coverage_days, lead_time_days}; }
    int64_t position_milli() const { return on_hand_milli - reserved_milli + in_receiving_milli + ordered_milli; }
};

// Each query serves all products or one, ?1; the two need different indexes, so they are different statements.
string for_product(string_view sql, string_view column, const optional<int64_t>& product_id) {
    return fmt::format(fmt::runtime(sql), product_id ? fmt::format("{} = ?1", column) : "?1 IS NULL");
}

vector<ProductStock> product_stocks(const View& view, const optional<int64_t>& product_id) {
    static constexpr string_view sql =
        "SELECT p.id, p.uid, ifnull(p.sku, ''), p.name, lower(p.unit_code), p.price_minor, p.avg_cost_e4,"
        " ifnull(p.min_stock_milli, 0), v.on_hand_milli, v.reserved_milli, v.in_purchase_milli + v.in_import_milli,"
        " ifnull(r.qty_milli, 0),"
        " (SELECT min(day)" GOODS_AWAITED("p.id") "),"
        " ifnull(s.safety_days, 7), ifnull(s.target_coverage_days, 30), ifnull(s.excess_coverage_days, 180),"
        " s.lead_time_days"
        " FROM products p JOIN v_stock_position v ON v.product_id = p.id"
        " LEFT JOIN reorder_settings s ON s.product_id = p.id"
        // The view would look through all that was ever received of each product.
        " LEFT JOIN (SELECT product_id, sum(qty_milli - rejected_milli) AS qty_milli FROM receipts c"
        "  CROSS JOIN receipt_items ON receipt_id = c.id WHERE c.status = 'pendiente' GROUP BY 1) r"
        "  ON r.product_id = p.id"
        " WHERE p.archived_at IS NULL AND {} ORDER BY p.name COLLATE spanish, p.id";
    return view.rows<ProductStock>(for_product(sql, "p.id", product_id), product_id);
}

struct MovementDay {
    int64_t product_id, day, net_milli, sold_milli, voided_milli;  // the day counts from the window's first, 0
    RECORD(product_id, day, net_milli, sold_milli, voided_milli)
};

vector<MovementDay> movement_days(const View& view, const optional<int64_t>& product_id, const string& from) {
    static constexpr string_view sql =
        "SELECT product_id, CAST(julianday(movement_date) - julianday(?2) AS INTEGER), sum(qty_milli),"
        " sum(sold_milli),"
        " sum(iif(source_id IN (SELECT id FROM sales WHERE commercial_state = 'anulada'), sold_milli, 0))"
        " FROM (SELECT *, iif(kind = 'salida' AND source_type IN ('VEN', 'FV', 'SRV'), -qty_milli, 0) AS sold_milli"
        "  FROM stock_movements) WHERE movement_date >= ?2 AND {}"
        " GROUP BY movement_date, product_id ORDER BY movement_date, product_id";
    return view.rows<MovementDay>(for_product(sql, "product_id", product_id), product_id, from);
}

struct SalesHistory {
    int64_t balance_milli = 0;  // at the start of `day`
    int64_t day = 0;            // the first one not counted yet
    int64_t days_with_stock = 0, sold_milli = 0;
    optional<int64_t> last_moved;

    void pass_until(int64_t next) {
        if (balance_milli > 0) days_with_stock += next - day;
        day = next;
    }
};

using Histories = std::unordered_map<int64_t, SalesHistory>;

Histories sales_histories(const View& view, const vector<ProductStock>& products, const optional<int64_t>& product_id) {
    string from = add_days(view.today, 1 - window_days);
    auto days = movement_days(view, product_id, from);
    Histories histories;
    histories.reserve(products.size());
    for (auto& product : products) histories[product.id].balance_milli = product.on_hand_milli;
    for (auto& day : days) {
        auto& history = histories[day.product_id];
        history.balance_milli -= day.net_milli;  // back to where the window begins
        history.last_moved = day.day;
    }
    for (auto& day : days) {
        if (day.day >= window_days) break;  // dated after today
        auto& history = histories[day.product_id];
        history.pass_until(day.day);
        history.days_with_stock += history.balance_milli > 0 || day.sold_milli > 0;
        history.sold_milli += day.sold_milli - day.voided_milli;
        history.balance_milli += day.net_milli;
        ++history.day;
    }
    for (auto& [id, history] : histories) history.pass_until(window_days);
    return histories;
}

StockStatus status_of(const View& view, const ProductStock& product, const StockRow& row, bool moved) {
    if (row.on_hand_milli <= 0) return StockStatus::sin_stock;
    if (row.reserved_milli > row.on_hand_milli) return StockStatus::riesgo_quiebre;  // more is sold than there is
    const auto& arrival = product.next_arrival;
    bool runs_out_first = row.coverage_days && (!arrival || !parse_date(*arrival) ||
                                                std::max(days_between(view.today, *arrival), 0) > *row.coverage_days);
    if (runs_out_first && *row.coverage_days < product.lead_time_days.value_or(usual_lead_days) + product.safety_days)
        return StockStatus::riesgo_quiebre;
    if (row.min_milli > 0 && row.on_hand_milli <= row.min_milli) return StockStatus::bajo_minimo;
    if (row.advice.kind == AdviceKind::exceso) return StockStatus::exceso;
    if (row.sold_milli == 0 && !moved) return StockStatus::sin_movimiento;
    return StockStatus::ok;
}

struct Analysis {
    vector<ProductStock> products;
    vector<StockRow> rows;
};

Analysis analyse(const View& view, const optional<int64_t>& product_id) {
    Analysis analysis{product_stocks(view, product_id), {}};
    auto histories = sales_histories(view, analysis.products, product_id);
    bool costs = view.can("costos.ver");
    auto values = costs ? stock_values(view, product_id) : std::unordered_map<int64_t, int64_t>();
    analysis.rows.reserve(analysis.products.size());
    for (auto& product : analysis.products) {
        auto& history = histories[product.id];
        SalesSpeed speed{history.sold_milli, history.days_with_stock};
        StockRow row{product.id,
                     product.uid,
                     product.sku,
                     product.name,
                     product.unit,
                     product.on_hand_milli,
                     product.reserved_milli,
                     product.ordered_milli,
                     product.position_milli(),
                     product.min_milli};
        row.avg_cost_e4 = costs ? product.avg_cost_e4 : 0;
        row.stock_value_minor = values[product.id];
        row.sold_milli = speed.sold_milli;
        row.days_with_stock = speed.days_with_stock;
        if (speed.known()) row.velocity_milli = speed.milli_per_day();
        if (speed.sells())
            row.coverage_days = speed.days_for(std::max<int64_t>(product.on_hand_milli - product.reserved_milli, 0));
        row.next_arrival = product.next_arrival;
        row.lead_time_days = product.lead_time_days;
        if (history.last_moved) row.last_movement = add_days(view.today, 1 - window_days + int(*history.last_moved));
        row.advice = buying_advice(product.position_milli(), speed, product.reorder());
        row.status = status_of(view, product, row, history.last_moved.has_value());
        analysis.rows.push_back(std::move(row));
    }
    return analysis;
}

// Only for what is answered: it looks at the ledger of each product that has not moved in the window.
void add_last_movements(const View& view, vector<StockRow>& rows) {
    for (auto& row : rows)
        if (!row.last_movement)
            row.last_movement = view.value<optional<string>>(
                "SELECT max(movement_date) FROM stock_movements WHERE product_id = ?1", row.id);
}

}  // namespace

InventoryOverview inventory_overview(const View& view, const optional<StockFilter>& filter,
                                     const optional<Stretch>& stretch) {
    auto [products, rows] = analyse(view, nullopt);
    Wide value = 0, sale_value = 0;
    for (auto& row : rows) value += row.stock_value_minor;
    for (auto& product : products)
        if (product.on_hand_milli > 0)
            sale_value += divide(Wide(product.on_hand_milli) * product.price_minor, 1000, Rounding::nearest);
    auto are = [&](StockStatus status) { return std::ranges::count(rows, status, &StockRow::status); };
    StockCounts counts{
        int64_t(rows.size()),          std::ranges::count_if(rows, [](auto& row) { return row.on_hand_milli > 0; }),
        are(StockStatus::sin_stock),   are(StockStatus::riesgo_quiebre),
        are(StockStatus::bajo_minimo), are(StockStatus::sin_movimiento)};
    if (filter)
        std::erase_if(rows, [typed = Typed(filter->query), &filter](auto& row) {
            return (filter->status && row.status != filter->status) || !typed.is_in(row.name + " " + row.sku);
        });
    auto count = int64_t(rows.size());
    keep_stretch(rows, stretch);
    add_last_movements(view, rows);
    return {window_days, capped(value), capped(sale_value), counts, count, std::move(rows)};
}

optional<StockRow> analyse_stock(const View& view, int64_t product_id) {
    auto rows = analyse(view, product_id).rows;
    add_last_movements(view, rows);
    return rows.empty() ? nullopt : optional(std::move(rows.front()));
}

}  // namespace orvane
