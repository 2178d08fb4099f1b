#include "areas/stock/costs.hpp"

#include "store/meta.hpp"

#include <algorithm>

namespace orvane {
namespace {

// Where the cost of a movement comes from.
enum class Origin : int64_t {
    average,    // of its warehouse
    told,       // what was paid for it
    warehouse,  // the one that it left, in the movement before
    returned,   // the goods of a voided sale come back with theirs
    mistake,    // its receipt was voided: it never was
};

constexpr int most_rounds = 100;

struct Moved {
    int64_t id, place, warehouse_id, qty_milli, line_id, order_id;
    bool sold;
    int64_t origin, said_e4, cost_e4, average_e4;  // what its document says, and what holds until now
    RECORD(id, place, warehouse_id, qty_milli, line_id, order_id, sold, origin, said_e4, cost_e4, average_e4)

    bool given = false;  // it had a price, and was not charged
    Wide value_e7 = 0;
    int64_t new_average_e4 = 0;
    optional<int64_t> left_for_e4 = {};  // of what went to another warehouse, once it is known

    bool is(Origin one) const { return origin == int64_t(one); }
    int64_t new_cost_e4() const { return int64_t(divide(value_e7, std::abs(qty_milli), Rounding::even)); }
};
using Ledger = vector<Moved>;

// A purchase that is registered again stands where the mistaken one did. What is imported costs what its folder says.
constexpr string_view ledger_sql =
    "SELECT m.id, ifnull(in_place_of, m.id), m.warehouse_id, qty_milli, ifnull(source_line_id, 0),"
    " ifnull(r.purchase_order_id, 0), kind = 'salida',"
    " CASE WHEN r.id IS NOT NULL THEN iif(r.status = 'anulada', 4, 1)"
    "  WHEN kind = 'entrada' THEN NOT ifnull(at_average, m.unit_cost_e4 = 0)"
    "  WHEN kind = 'transferencia_entrada' THEN 2"
    "  WHEN kind = 'ajuste' AND source_type <> 'AJU' AND qty_milli > 0 THEN 3 ELSE 0 END,"
    " ifnull(iif(r.import_id IS NOT NULL,"
    "  (SELECT landed_unit_cost_e4 FROM import_items WHERE id = source_line_id), NULL), m.unit_cost_e4),"
    " ifnull(k.unit_cost_e4, m.unit_cost_e4), ifnull(k.avg_cost_after_e4, m.avg_cost_after_e4)"
    " FROM stock_movements m LEFT JOIN receipts r ON source_type = 'REC' AND r.id = source_id"
    " LEFT JOIN movement_costs k ON k.movement_id = m.id WHERE product_id = ?1";

// What an order's goods cost is what was charged for them, as soon as they are.
struct Charged {
    int64_t order_id;
    BoughtLine line;
    RECORD(order_id, line)
};

void take_charged_costs(const View& view, int64_t product_id, Ledger& ledger) {
    map<int64_t, std::pair<Wide, Wide>> orders;  // how much, and its value
    for (auto& [order, line] :
         view.rows<Charged>("SELECT c.purchase_order_id, i.qty_milli, i.unit_price_minor, i.gross_price_minor,"
                            " i.net_minor"
                            " FROM purchase_items i CROSS JOIN counted_purchases c ON c.id = i.purchase_id"
                            " WHERE i.product_id = ?1 AND c.purchase_order_id IS NOT NULL",
                            product_id)) {
        orders[order].first += line.qty_milli;
        orders[order].second += Wide(line.qty_milli) * bought_cost_e4(line);
    }
    for (auto& one : ledger)
        if (auto order = orders.find(one.order_id); order != orders.end()) {
            auto& [qty_milli, value_e7] = order->second;
            one.given = one.said_e4 > 0 && value_e7 == 0;
            one.said_e4 = int64_t(divide(value_e7, qty_milli, Rounding::even));
        }
}

// What left a warehouse before it was there, at the cost that was expected.
struct Early {
    size_t movement;
    int64_t qty_milli, cost_e4;
};

struct Shelf {
    int64_t on_hand_milli = 0, average_e4 = 0;
    vector<Early> early = {};
};
using Shelves = map<int64_t, Shelf>;

// The first cost that anybody told is the one of all that had moved until then. A typed one was told before any that
// was paid, wherever its purchase stands in the ledger: afterwards none can be typed.
struct FirstCost {
    int64_t cost_e4 = 0;
    size_t movements = 0;
    bool unknown = false;
};

struct TypedCost {
    int64_t movement_id, cost_e4;
    RECORD(movement_id, cost_e4)
};

FirstCost first_cost(const Ledger& ledger, const optional<TypedCost>& typed) {
    if (typed) {
        auto later = std::ranges::upper_bound(ledger, typed->movement_id, {}, &Moved::place);
        return {typed->cost_e4, size_t(later - ledger.begin())};
    }
    optional<FirstCost> free;
    bool first_noted = false;
    int64_t on_hand_milli = 0;
    for (size_t i = 0; i < ledger.size(); ++i) {
        auto& one = ledger[i];
        // What was noted first says what was known then, which is not what a later note of the days before says.
        if (!first_noted && one.id == one.place) {
            first_noted = true;
            if (one.is(Origin::average) && one.said_e4 > 0) return {one.said_e4};
        }
        if (one.is(Origin::mistake)) continue;
        if (one.is(Origin::told) && one.said_e4 > 0) return free.value_or(FirstCost{one.said_e4, i});
        // What comes for nothing says nothing of the goods that it joins.
        if (one.is(Origin::told) && on_hand_milli <= 0 && !free) free = FirstCost{0, i};
        on_hand_milli += one.qty_milli;
    }
    return free.value_or(FirstCost{0, ledger.size(), true});
}

// What all that is there costs on average.
struct Average {
    Wide on_hand_milli = 0, value_e7 = 0;

    void add(int64_t here_milli, int64_t average_e4) {
        if (here_milli <= 0) return;
        on_hand_milli += here_milli;
        value_e7 += Wide(here_milli) * average_e4;
    }
    int64_t or_else(int64_t last_e4) const {
        return on_hand_milli > 0 ? int64_t(divide(value_e7, on_hand_milli, Rounding::even)) : last_e4;
    }
};

// Follows the ledger from one place on, with the shelves as they were before it.
struct Follower {
    Ledger& ledger;
    Shelves shelves;
    int64_t last_average_e4;

    Shelf& shelf_of(const Moved& one) {
        auto [shelf, is_new] = shelves.try_emplace(one.warehouse_id);
        if (is_new) {
            Average average;
            for (auto& [id, other] : shelves) average.add(other.on_hand_milli, other.average_e4);
            shelf->second.average_e4 = average.or_else(last_average_e4);
        }
        return shelf->second;
    }

    void leave(size_t place, Shelf& shelf) {
        auto& one = ledger[place];
        one.value_e7 = Wide(-one.qty_milli) * shelf.average_e4;
        shelf.on_hand_milli += one.qty_milli;
        if (int64_t missing = std::min(-one.qty_milli, -shelf.on_hand_milli); missing > 0)
            shelf.early.push_back({place, missing, shelf.average_e4});
    }

    // The last that left early takes the cost first: the oldest may be of a month long closed.
    void arrive(Shelf& shelf, int64_t qty_milli, int64_t cost_e4) {
        shelf.average_e4 = average_unit_cost({shelf.on_hand_milli, shelf.average_e4}, qty_milli, cost_e4);
        shelf.on_hand_milli += qty_milli;
        while (qty_milli > 0 && !shelf.early.empty()) {
            auto& early = shelf.early.back();
            int64_t covered = std::min(qty_milli, early.qty_milli);
            ledger[early.movement].value_e7 += Wide(covered) * (cost_e4 - early.cost_e4);
            qty_milli -= covered;
            if ((early.qty_milli -= covered) == 0) shelf.early.pop_back();
        }
    }

    // What left early and comes back was never missing.
    void come_back(Moved& one, Shelf& shelf) {
        int64_t qty_milli = one.qty_milli;
        for (auto& other : std::span(ledger).first(&one - ledger.data()))
            if (other.sold && other.line_id == one.line_id) one.value_e7 += other.value_e7;
        Wide value_e7 = one.value_e7;
        std::erase_if(shelf.early, [&](const Early& early) {
            if (ledger[early.movement].line_id != one.line_id) return false;
            qty_milli -= early.qty_milli;
            shelf.on_hand_milli += early.qty_milli;
            value_e7 -= Wide(early.qty_milli) * early.cost_e4;
            return true;
        });
        if (qty_milli > 0) arrive(shelf, qty_milli, int64_t(divide(value_e7, qty_milli, Rounding::even)));
    }

    static int64_t carried_e4(Moved& left) {
        if (!left.left_for_e4) left.left_for_e4 = left.new_cost_e4();
        return *left.left_for_e4;
    }

    void follow(size_t place, bool before_first_cost) {
        auto& one = ledger[place];
        auto& shelf = shelf_of(one);
        one.value_e7 = 0;
        if (one.is(Origin::mistake)) {
            one.value_e7 = Wide(std::abs(one.qty_milli)) * one.said_e4;
        } else if (one.qty_milli < 0) {
            leave(place, shelf);
        } else if (one.is(Origin::returned)) {
            come_back(one, shelf);
        } else {
            int64_t cost_e4 = shelf.average_e4;
            if (one.is(Origin::warehouse)) cost_e4 = carried_e4(ledger[place - 1]);
            else if (one.is(Origin::told) && (one.said_e4 > 0 || one.given || !before_first_cost))
                cost_e4 = one.said_e4;
            one.value_e7 = Wide(one.qty_milli) * cost_e4;
            arrive(shelf, one.qty_milli, cost_e4);
        }
        last_average_e4 = one.new_average_e4 = shelf.average_e4;
    }
};

// Where to begin: at the movement itself, or before what had left too early by then.
size_t first_open(const Ledger& ledger, size_t from, int64_t followed_since) {
    map<int64_t, int64_t> on_hand;
    size_t first = 0, missing = 0;
    for (size_t i = 0; i < from; ++i) {
        if (ledger[i].is(Origin::mistake)) continue;
        int64_t& milli = on_hand[ledger[i].warehouse_id];
        missing -= milli < 0;
        milli += ledger[i].qty_milli;
        missing += milli < 0;
        // What earlier versions recorded keeps its cost.
        if (missing == 0 || ledger[i].place <= followed_since) first = i + 1;
    }
    return first;
}

Follower stand_before(Ledger& ledger, size_t begin) {
    Follower follower{ledger};
    for (auto& one : std::span(ledger).first(begin)) {
        one.value_e7 = Wide(std::abs(one.qty_milli)) * one.cost_e4;
        auto& shelf = follower.shelves[one.warehouse_id];
        if (!one.is(Origin::mistake)) shelf.on_hand_milli += one.qty_milli;
        follower.last_average_e4 = shelf.average_e4 = one.average_e4;
    }
    return follower;
}

// What went to another warehouse before it was there has its cost only in the end, and so has what is sold there.
bool settle_transfers(Ledger& ledger, size_t begin) {
    bool settled = true;
    for (auto& one : std::span(ledger).subspan(begin))
        if (one.left_for_e4 && *one.left_for_e4 != one.new_cost_e4()) {
            one.left_for_e4 = one.new_cost_e4();
            settled = false;
        }
    return settled;
}

void write_costs(Change& change, std::span<const Moved> ledger) {
    for (auto& one : ledger)
        if (one.new_cost_e4() != one.cost_e4 || one.new_average_e4 != one.average_e4)
            change.run(
                "INSERT OR REPLACE INTO movement_costs (movement_id, unit_cost_e4, avg_cost_after_e4)"
                " VALUES (?1, ?2, ?3)",
                one.id, one.new_cost_e4(), one.new_average_e4);
}

struct SoldGoods {
    int64_t left_milli = 0;
    Wide value_e7 = 0;
};

Sales write_sold_costs(Change& change, const Ledger& ledger, size_t begin, bool all, bool unknown) {
    map<int64_t, SoldGoods> lines;
    for (auto& one : std::span(ledger).subspan(begin))
        if (one.sold && (all || one.new_cost_e4() != one.cost_e4)) lines.try_emplace(one.line_id);
    Sales changed;
    if (lines.empty()) return changed;
    for (auto& one : ledger)
        if (auto line = one.sold ? lines.find(one.line_id) : lines.end(); line != lines.end()) {
            line->second.left_milli -= one.qty_milli;
            line->second.value_e7 += Wide(-one.qty_milli) * one.new_cost_e4();
        }
    for (auto& [id, goods] : lines)
        if (auto sale = set_sold_cost(change, id, goods.left_milli, goods.value_e7, unknown)) changed.insert(*sale);
    return changed;
}

void write_averages(Change& change, int64_t product_id, const Shelves& shelves, int64_t last_average_e4) {
    for (auto& [warehouse, shelf] : shelves)
        change.run("UPDATE stock_balances SET avg_cost_e4 = ?3 WHERE product_id = ?1 AND warehouse_id = ?2", product_id,
                   warehouse, shelf.average_e4);
    set_product_cost(change, product_id, last_average_e4);
}

}  // namespace

int64_t bought_cost_e4(const BoughtLine& line) {
    return line.gross_price_minor ? mul_div(line.net_minor, 10'000'000, line.qty_milli)
                                  : multiply(line.unit_price_minor, 10'000);
}

int64_t average_unit_cost(const StockBalance& balance, int64_t qty_milli, int64_t unit_cost_e4) {
    if (balance.on_hand_milli <= 0) return unit_cost_e4;
    Wide value = Wide(balance.on_hand_milli) * balance.avg_cost_e4 + Wide(qty_milli) * unit_cost_e4;
    Wide average = divide(value, Wide(balance.on_hand_milli) + qty_milli, Rounding::even);
    return average <= INT64_MAX ? int64_t(average) : balance.avg_cost_e4;
}

void set_product_cost(Change& change, int64_t product_id, int64_t last_average_e4) {
    Average average;
    for (auto& balance : change.rows<StockBalance>(
             "SELECT on_hand_milli, avg_cost_e4 FROM stock_balances WHERE product_id = ?1", product_id))
        average.add(balance.on_hand_milli, balance.avg_cost_e4);
    change.run("UPDATE products SET avg_cost_e4 = ?2 WHERE id = ?1 AND avg_cost_e4 <> ?2", product_id,
               average.or_else(last_average_e4));
}

optional<int64_t> set_sold_cost(Change& change, int64_t line_id, int64_t left_milli, Wide value_e7, bool unknown) {
    int64_t unit_cost_e4 = int64_t(divide(value_e7, left_milli, Rounding::even));
    auto sale = change.row<int64_t>(
        "UPDATE sale_items SET unit_cost_e4 = ?3, cost_minor = ?4"
        " WHERE id = ?1 AND qty_milli = ?2 AND unit_cost_e4 IS NOT ?3 RETURNING sale_id",
        line_id, left_milli, unknown ? nullopt : optional(unit_cost_e4), mul_div(left_milli, unit_cost_e4, 10'000'000));
    if (!sale) return nullopt;
    return change.row<int64_t>(
        "UPDATE sales SET cost_minor = goods.cost_minor"
        " FROM (SELECT sum(cost_minor) AS cost_minor FROM sale_items WHERE sale_id = ?1) goods"
        " WHERE id = ?1 AND sales.cost_minor <> goods.cost_minor RETURNING id",
        sale);
}

string recosted_text(const Sales& sales) {
    if (sales.empty()) return "";
    return " · cambió el costo de " + counted(std::ssize(sales), "venta", "ventas");
}

Sales follow_costs(Change& change, int64_t product_id, int64_t from_movement) {
    auto ledger = change.rows<Moved>(ledger_sql, product_id);
    std::ranges::sort(ledger, {}, [](auto& one) { return std::pair(one.place, one.id); });  // quicker than the engine
    take_charged_costs(change, product_id, ledger);
    auto typed = change.row<TypedCost>(
        "SELECT movement_id, unit_cost_e4 FROM typed_costs WHERE product_id = ?1 AND unit_cost_e4 > 0", product_id);
    size_t from = std::ranges::lower_bound(ledger, from_movement, {}, &Moved::place) - ledger.begin();
    FirstCost first = first_cost(ledger, typed);
    bool untold = first.unknown || first.movements >= from;
    size_t begin = 0;
    if (!untold) {
        auto since = meta(change.company.db, "costs_followed_since");
        begin = first_open(ledger, from, since ? std::stoll(*since) : 0);
    }
    Shelves shelves;
    for (int times = 0; times < most_rounds; ++times) {
        Follower follower = stand_before(ledger, begin);
        if (begin == 0) follower.last_average_e4 = first.cost_e4;
        for (size_t i = begin; i < ledger.size(); ++i) follower.follow(i, i < first.movements);
        shelves = std::move(follower.shelves);
        if (settle_transfers(ledger, begin)) break;
    }
    write_costs(change, std::span(ledger).subspan(begin));
    Sales changed = write_sold_costs(change, ledger, begin, untold, first.unknown);
    write_averages(change, product_id, shelves, ledger.empty() ? first.cost_e4 : ledger.back().new_average_e4);
    change.run("UPDATE products SET last_cost_e4 = iif(?2, NULL, ifnull(last_cost_e4, avg_cost_e4)) WHERE id = ?1",
               product_id, first.unknown);
    return changed;
}

}  // namespace orvane
