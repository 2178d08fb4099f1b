// Ten years of a busy shop, made through the program's own commands.
//
// They are made in layers, one file of years/ for each area. A layer finds the business as the layers before it left it
// on the last day, and walks the ten years again to add its own work:
//
//     const Layer expenses("expenses", [](Maker& shop) {
//         shop.walk([&] {
//             if (shop.day_of_month() != 5) return;
//             string uid = at(shop.call("register_expense", {{"input", json::object{{"date", shop.today}, …}}}),
//             "/uid"); shop.later(30, [&shop, uid] { shop.call("pay_expense", {{"uid", uid}, {"date", shop.today}, …});
//             });
//         });
//     });
//
// Each layer is kept in build/ten-years, and made again when its file, a layer before it or a numbered migration
// changes.
#pragma once

#include "base/date.hpp"
#include "support.hpp"

#include <random>

namespace orvane {

inline const string first_day = "2016-12-23", last_day = "2026-12-22";

// In the order in which they are made. The first is the work of all areas up to sales.
inline const vector<string> layer_names = {"trade",   "expenses",   "imports", "bank",
                                           "payroll", "accounting", "tax",     "reports"};

// A throw-away copy of the business with the layers up to the named one, open on the evening of its last day.
struct TenYears : TestProgram {
    string uid;

    explicit TenYears(string_view last_layer = layer_names.back());
    Database& db() { return program.company().db; }
    template <class T = string, class... Args>
    T value(string_view sql, const Args&... args) {
        return db().value<T>(sql, args...);
    }

protected:
    struct From {
        optional<path> layer;
    };  // none for a business that is yet to begin
    explicit TenYears(const From& from);
};

// What a layer works with.
class Maker : public TenYears {
public:
    explicit Maker(const optional<path>& below);

    // The answer. A refusal ends the making, unless the layer catches it.
    json::value call(string_view name, const json::object& args = {}) { return call_with(name, json::serialize(args)); }
    json::value call(string_view name, const std::convertible_to<string_view> auto& args) {
        return call_with(name, args);
    }

    string today = first_day;
    int day_number() const { return days_between(first_day, today); }
    int day_of_month() const { return std::stoi(today.substr(8)); }
    int weekday() const;  // 1 is Monday, 7 Sunday

    void walk(const function<void()>& day);       // every day of the calendar, with the clock
    void later(int days, function<void()> work);  // that many days from today; never, if that is past the last one

    // Drawn from a fixed seed.
    int64_t between(int64_t least, int64_t most) { return least + int64_t(dice_() % uint64_t(most - least + 1)); }
    bool chance(int percent) { return between(1, 100) <= percent; }
    size_t favouring_first(size_t count);  // an index; of some thousands, the first gets every twentieth draw
    auto one_of(const auto& all) { return all[between(0, std::ssize(all) - 1)]; }

    void save(const path& layer);

private:
    json::value call_with(string_view name, string_view args);
    void begin_batch();
    void end_batch();

    std::mt19937_64 dice_{2016};
    std::multimap<string, function<void()>> agenda_;
};

struct Layer {
    Layer(const char* name, void (*make)(Maker&));  // takes its place by itself
};

// Puts the business into the list of another program, and its key into that one's store.
void hand_over(TenYears& years, Program& to);

}  // namespace orvane
