#include "bench/bench.hpp"

namespace orvane {
namespace {

using json::object;

const Section expenses("expenses", [](Bench& bench) {
    for (auto command : {"list_expenses", "expense_sums"})
        for (auto& filter : {object{{"from", "2026-12-01"}, {"to", "2026-12-31"}}, object{{"include_void", true}},
                             object{{"query", "porton"}}, object{{"category_id", 1}}})
            bench.read(command, {{"filter", filter}});
    bench.read("expense", {{"uid", bench.years().value("SELECT uid FROM expenses WHERE id = 5000")}});
    bench.read("expense_categories");
    bench.read("expense_categories_all");
    for (int months : {6, 12, 24}) bench.read("expense_insights", {{"months", months}});
});

}  // namespace
}  // namespace orvane
