#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section payroll("payroll", [](Bench& bench) {
    constexpr double key_ms = 16;  // the severance is asked for while the user types
    for (auto period : {"2026-11", "2021-06", "2026-12"}) bench.read("payroll", {{"period", period}});
    bench.read("previred", {{"period", "2026-10"}});
    bench.read("lre", {{"period", "2026-09"}});
    bench.read("workers");
    bench.read("payroll_settings");
    bench.read("payroll_indicators", {{"period", "2026-12"}});
    bench.read("payslip", {{"workerId", 2}, {"period", "2026-12"}}, key_ms);
    bench.read("payslip_by_id", {{"id", 1800}}, key_ms);
    json::object form{{"end_date", last_day}, {"cause", "desahucio"}, {"pending_vacation_days_e2", 100'000}};
    bench.read("severance", {{"workerId", 2}, {"form", form}}, key_ms);
});

}  // namespace
}  // namespace orvane
