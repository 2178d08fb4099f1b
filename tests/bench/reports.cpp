#include "areas/reports/catalogue.hpp"
#include "base/date.hpp"
#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section reports("reports", [](Bench& bench) {
    bench.read("dashboard", {}, 100);
    for (auto command : {"alerts", "alert_settings", "report_catalog"}) bench.read(command);
    const json::object first_rows{{"from", 0}, {"count", 100}};
    for (int days : {30, 90, 365}) bench.read("product_insights", {{"windowDays", days}, {"stretch", first_rows}});
    bench.read("product_trend", {{"uid", bench.years().value("SELECT uid FROM products WHERE id = 1")}}, 100);
    bench.read("customer_insights", {{"stretch", first_rows}});
    for (auto& report : report_definitions()) {
        if (report.group == "Contabilidad") continue;  // they are measured with the books
        for (auto [days, goal_ms] : {std::pair{365, 100}, {3660, 500}})
            bench.read("report", {{"params", {{"id", report.id}, {"from", add_days(today(), -days)}}}}, goal_ms);
    }
});

}  // namespace
}  // namespace orvane
