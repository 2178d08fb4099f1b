#include "bench/bench.hpp"

#include <iostream>

namespace orvane {
namespace {

void read_the_books(Bench& bench) {
    auto report = [&](string_view id, string_view from, double goal_ms) {
        json::object params{{"id", id}, {"from", from}, {"to", last_day}, {"shown", 2000}};
        bench.read("report", {{"params", params}}, goal_ms);
    };
    report("balance_general", last_day, 250);
    report("balance_comprobacion", first_day, 250);
    report("estado_resultados", first_day, 250);
    for (auto id : {"libro_diario", "libro_mayor"})
        for (auto& from : {add_days(last_day, -364), first_day}) report(id, from, 300);
    bench.read("accounting_periods", {}, 250);
    bench.read("journal", {{"from", "2026-10-01"}, {"to", "2026-10-31"}});
}

const Section accounting("accounting", [](Bench& bench) {
    TenYears& years = bench.years();
    auto closed = years.db().rows<string>(
        "SELECT printf('%04d-%02d', year, month) FROM fiscal_periods WHERE status = 'cerrado' ORDER BY year, month");
    auto turn = [&](string_view command, const string& period) {
        ask(years, command, fmt::format(R"({{"period":"{}","reason":"Para medir"}})", period));
    };
    auto close_last_months = [&] {  // each time another one, of those that are open
        size_t left = closed.size();
        bench.measure("close_period", 500, [&] { turn("close_period", closed.at(--left)); });
    };
    bench.read("ledger_accounts");
    bench.read("accounting_map");

    std::cout << "with all months closed, "
              << years.value<int64_t>("SELECT count(*) FROM journal_entries WHERE status = 'contabilizado'")
              << " entries:\n";
    read_the_books(bench);
    for (size_t i = closed.size() - 5; i < closed.size(); ++i) turn("reopen_period", closed[i]);
    close_last_months();

    for (auto& period : closed) turn("reopen_period", period);
    std::cout << "with all months open:\n";
    read_the_books(bench);
    close_last_months();
});

}  // namespace
}  // namespace orvane
