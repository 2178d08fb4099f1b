#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section money("money", [](Bench& bench) {
    bench.read("money_accounts");
    for (auto& uid : bench.years().db().rows<string>("SELECT uid FROM money_accounts ORDER BY id LIMIT 2"))
        bench.read("account_ledger", {{"uid", uid}});
    bench.read("money_overview");
    bench.read("money_calendar", {{"days", 90}});
    bench.read("recurring");
});

}  // namespace
}  // namespace orvane
