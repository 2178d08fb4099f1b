#include "areas/stock/movements.hpp"

#include "areas/stock/warehouses.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

int64_t write_movement(Change& change, const StockMovement& movement, int64_t unit_cost_e4, int64_t avg_cost_after_e4,
                       bool at_average = false) {
    reopen_warehouse(change, movement.warehouse_id);
    int64_t id = change.insert(
        "INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4,"
        " avg_cost_after_e4, source_type, source_id, source_line_id, reason, created_by, created_at, at_average,"
        " in_place_of) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15)",
        movement.product_id, movement.warehouse_id, movement.date, movement.kind, movement.qty_milli, unit_cost_e4,
        avg_cost_after_e4, movement.source_type, movement.source_id, movement.source_line_id, movement.reason,
        change.user().id, change.now, at_average, movement.in_place_of);
    set_product_cost(change, movement.product_id, avg_cost_after_e4);
    return id;
}

struct Count {
    int64_t movement_id, adjustment_id;
    optional<int64_t> before;  // the last movement before it
    string date;
    RECORD(movement_id, adjustment_id, before, date)
};

// The first one that saw where these goods were.
optional<Count> count_after(const View& view, const StockMovement& movement) {
    return view.row<Count>(
        "SELECT id, source_id, (SELECT max(id) FROM stock_movements WHERE id < c.id), movement_date"
        " FROM count_differences c WHERE product_id = ?1 AND warehouse_id = ?2 AND (movement_date, id) > (?3, ?4)"
        " ORDER BY movement_date, id LIMIT 1",
        movement.product_id, movement.warehouse_id, movement.date,
        movement.corrects.value_or(movement.in_place_of.value_or(INT64_MAX)));
}

// Costs follow the days too. A transfer stays whole.
StockMovement placed_before(const Count& count, StockMovement movement) {
    if (!movement.in_place_of && (movement.kind == "entrada" || movement.kind == "salida"))
        movement.in_place_of = count.before;
    return movement;
}

// It found that much less, since the goods had moved already.
void correct_count(Change& change, const Count& count, const StockMovement& moved) {
    int64_t average_e4 = stock_balance(change, moved.product_id, moved.warehouse_id).avg_cost_e4;
    write_movement(change,
                   {moved.product_id,
                    moved.warehouse_id,
                    -moved.qty_milli,
                    count.date,
                    "ajuste",
                    "AJU",
                    count.adjustment_id,
                    {},
                    "Ya estaba en lo contado" + (moved.reason ? " · " + *moved.reason : ""),
                    count.movement_id},
                   average_e4, average_e4, true);
}

struct Goods {
    int64_t id, line_id, product_id, warehouse_id, qty_milli, unit_cost_e4;
    RECORD(id, line_id, product_id, warehouse_id, qty_milli, unit_cost_e4)
};

struct CountedProduct {
    string name, date;
    RECORD(name, date)
};

struct Moved {
    int64_t product_id, warehouse_id, qty_milli, place;
    string date;
    RECORD(product_id, warehouse_id, qty_milli, place, date)
};

// As if it had moved everything back at once.
vector<StockMovement> moved_back(const View& view, const string& source_type, int64_t source_id, const string& reason) {
    vector<StockMovement> movements;
    for (auto& [product, warehouse, qty_milli, place, date] :
         view.rows<Moved>("SELECT product_id, warehouse_id, -qty_milli, ifnull(in_place_of, id), movement_date"
                          " FROM stock_movements WHERE source_type = ?1 AND source_id = ?2"
                          " AND kind IN ('entrada', 'salida') ORDER BY id",
                          source_type, source_id))
        movements.push_back({product, warehouse, qty_milli, date, "ajuste", source_type, source_id, {}, reason, place});
    return movements;
}

struct Place {
    int64_t id, place;
    string date;
    bool is_own;
    RECORD(id, place, date, is_own)
};

using Starts = map<int64_t, int64_t>;  // by product, from which movement on its costs are to be followed

void start_at(Starts& starts, int64_t product_id, int64_t movement_id) {
    auto [start, is_new] = starts.try_emplace(product_id, movement_id);
    start->second = std::min(start->second, movement_id);
}

// What a voided document moved, for the counts that saw it.
struct Undone {
    bool count_holds;  // without it
    Starts starts;
};

Undone undo_in_counts(Change& change, const string& source_type, int64_t source_id, const string& reason,
                      const optional<bool>& count_holds) {
    auto movements = moved_back(change, source_type, source_id, reason);
    Undone undone{counted_as_moved(change, movements, count_holds).value_or(false), {}};
    if (!undone.count_holds) return undone;
    for (auto& movement : movements)
        if (auto count = count_after(change, movement)) {
            correct_count(change, *count, movement);
            start_at(undone.starts, movement.product_id, count->movement_id);
        }
    return undone;
}

Sales follow_from(Change& change, const Starts& starts) {
    Sales changed;
    for (auto& [product, movement] : starts) changed.merge(follow_costs(change, product, movement));
    return changed;
}

Sales enter(Change& change, int64_t unit_cost_e4, const StockMovement& movement, const optional<Count>& count) {
    auto balance = stock_balance(change, movement.product_id, movement.warehouse_id);
    bool told = is_cost_unknown(change, movement.product_id);
    auto placed = count ? placed_before(*count, movement) : movement;
    int64_t id =
        write_movement(change, placed, unit_cost_e4, average_unit_cost(balance, movement.qty_milli, unit_cost_e4));
    if (count) correct_count(change, *count, movement);
    if (!told && !count && !movement.in_place_of && balance.on_hand_milli >= 0) return {};
    int64_t place = placed.in_place_of.value_or(id);
    return follow_costs(change, movement.product_id, count ? std::min(place, count->movement_id) : place);
}

}  // namespace

StockBalance stock_balance(const View& view, int64_t product_id, int64_t warehouse_id) {
    auto balance = view.row<StockBalance>(
        "SELECT on_hand_milli, avg_cost_e4 FROM stock_balances WHERE product_id = ?1 AND warehouse_id = ?2", product_id,
        warehouse_id);
    if (balance) return *balance;
    return {0, view.value<int64_t>("SELECT avg_cost_e4 FROM products WHERE id = ?1", product_id)};
}

bool is_cost_unknown(const View& view, int64_t product_id) {
    return view.value<bool>("SELECT avg_cost_e4 = 0 AND last_cost_e4 IS NULL FROM products WHERE id = ?1", product_id);
}

void type_cost(Change& change, int64_t product_id, int64_t unit_cost_e4) {
    change.run(
        "INSERT INTO typed_costs (product_id, movement_id, unit_cost_e4) SELECT id,"
        " iif(avg_cost_e4 > 0, 0, ifnull((SELECT max(id) FROM stock_movements WHERE product_id = ?1), 0)), ?2"
        " FROM products WHERE id = ?1 ON CONFLICT DO UPDATE SET unit_cost_e4 = ?2,"
        " movement_id = max(movement_id, excluded.movement_id)",
        product_id, unit_cost_e4);
    follow_costs(change, product_id, 0);
}

int64_t move_stock(Change& change, const StockMovement& movement) {
    auto balance = stock_balance(change, movement.product_id, movement.warehouse_id);
    auto count = count_after(change, movement);
    auto placed = count ? placed_before(*count, movement) : movement;
    int64_t id = write_movement(change, placed, balance.avg_cost_e4, balance.avg_cost_e4, true);
    if (count) {
        correct_count(change, *count, movement);
        follow_costs(change, movement.product_id, std::min(placed.in_place_of.value_or(id), count->movement_id));
        return change.value<int64_t>("SELECT cost_e4 FROM costed_movements WHERE id = ?1", id);
    }
    if (movement.qty_milli > 0 && balance.on_hand_milli < 0) follow_costs(change, movement.product_id, id);
    return balance.avg_cost_e4;
}

optional<StockMovement> moved_anew(const View& view, StockMovement movement, const Mistaken& mistaken) {
    auto find = [&](string_view kinds) {
        return view.row<Place>(fmt::format("SELECT id, ifnull(in_place_of, id), movement_date, in_place_of IS NULL"
                                           " FROM stock_movements WHERE source_type = ?1 AND source_id = ?2"
                                           " AND +product_id = ?3 AND +warehouse_id = ?4 AND kind IN ({})"
                                           " ORDER BY id LIMIT 1",
                                           kinds),
                               mistaken.source_type, mistaken.source_id, movement.product_id, movement.warehouse_id);
    };
    auto went = find("'entrada', 'salida'"), back = find("'ajuste'");
    if (!went || !back) return nullopt;
    StockMovement first = movement;
    first.date = went->date;
    first.corrects = went->place;
    auto count = count_after(view, first);
    bool told = count && count->movement_id < back->id;  // by whoever voided it
    if (told && back->is_own) {
        movement.date = std::max(movement.date, back->date);
        movement.corrects = back->id;
        return movement;
    }
    if (mistaken.same_day || (told && movement.date > count->date)) return first;
    movement.corrects = went->place;
    return told || !!count == !!count_after(view, movement) ? optional(movement) : nullopt;
}

Sales move_stock_at(Change& change, int64_t unit_cost_e4, const StockMovement& movement) {
    return enter(change, unit_cost_e4, movement, count_after(change, movement));
}

bool is_counted_since(const View& view, const StockMovement& movement) {
    return count_after(view, movement).has_value();
}

optional<bool> counted_as_moved(const View& view, const vector<StockMovement>& movements,
                                const optional<bool>& answer) {
    map<std::pair<int64_t, int64_t>, int64_t> moved;  // by product and warehouse
    for (auto& movement : movements)
        if (count_after(view, movement)) moved[{movement.product_id, movement.warehouse_id}] += movement.qty_milli;
    if (moved.empty()) return nullopt;
    if (answer) return answer;
    if (std::ranges::any_of(moved, [&](auto& one) {
            auto& [place, qty_milli] = one;
            return stock_balance(view, place.first, place.second).on_hand_milli + qty_milli < 0;
        }))
        return true;  // nobody has less than nothing
    constexpr size_t most_named = 3;
    vector<string> counted, stock;
    for (auto& [place, qty_milli] : moved) {
        auto& [product, warehouse] = place;
        auto [name, date] = view.value<CountedProduct>(
            "SELECT name, (SELECT max(movement_date) FROM count_differences WHERE product_id = p.id"
            " AND warehouse_id = ?2) FROM products p WHERE id = ?1",
            product, warehouse);
        int64_t there = stock_balance(view, product, warehouse).on_hand_milli;
        stock = {qty_text(there), qty_text(there + qty_milli)};
        string day = fmt::format("{} el {}", name, dmy_date_text(date));
        counted.push_back(moved.size() == 1 ? day : fmt::format("{}: hay {} o {}", day, stock[0], stock[1]));
        if (counted.size() == most_named) break;
    }
    if (moved.size() > most_named) counted.push_back(fmt::format("y {} más", moved.size() - most_named));
    string text = "después contaste " + join(counted, "; ");
    // The page offers both as its answers.
    if (moved.size() == 1) text += "\n" + join(stock, "\n");
    throw Error("contado", text);
}

Sales take_back_receipt(Change& change, int64_t receipt_id, const string& reason, const optional<bool>& count_holds) {
    auto [holds, starts] = undo_in_counts(change, "REC", receipt_id, reason, count_holds);
    for (auto& goods : change.rows<Goods>(
             "SELECT ifnull(in_place_of, id), ifnull(source_line_id, 0), product_id, warehouse_id, qty_milli,"
             " unit_cost_e4"
             " FROM stock_movements WHERE source_type = 'REC' AND source_id = ?1 AND kind = 'entrada' ORDER BY id",
             receipt_id)) {
        write_movement(change,
                       {goods.product_id,
                        goods.warehouse_id,
                        -goods.qty_milli,
                        change.today,
                        "ajuste",
                        "REC",
                        receipt_id,
                        {},
                        reason,
                        holds ? optional(goods.id) : nullopt},
                       goods.unit_cost_e4, stock_balance(change, goods.product_id, goods.warehouse_id).avg_cost_e4);
        start_at(starts, goods.product_id, goods.id);
    }
    return follow_from(change, starts);
}

bool return_stock(Change& change, const string& source_type, int64_t source_id, const string& reason,
                  const optional<bool>& count_holds) {
    auto [holds, starts] = undo_in_counts(change, source_type, source_id, reason, count_holds);
    auto left = change.rows<Goods>(
        "SELECT ifnull(in_place_of, id), source_line_id, product_id, warehouse_id, -qty_milli, cost_e4"
        " FROM costed_movements"
        " WHERE source_type = ?1 AND source_id = ?2 AND kind = 'salida' ORDER BY source_line_id, 1, id",
        source_type, source_id);
    for (size_t i = 0; i < left.size();) {
        const Goods& line = left[i];
        int64_t quantity = 0;
        Wide value = 0;
        for (; i < left.size() && left[i].line_id == line.line_id; ++i) {
            quantity += left[i].qty_milli;
            value += Wide(left[i].qty_milli) * left[i].unit_cost_e4;
        }
        // What was counted all the same had never left.
        enter(change, int64_t(divide(value, quantity, Rounding::even)),
              {line.product_id, line.warehouse_id, quantity, change.today, "ajuste", source_type, source_id,
               line.line_id, reason, holds ? optional(left[i - 1].id) : nullopt},
              nullopt);
    }
    follow_from(change, starts);
    return !left.empty() && !holds;
}

}  // namespace orvane
