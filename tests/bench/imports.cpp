#include "bench/bench.hpp"

namespace orvane {
namespace {

using json::object;

// Most writes can be done to an import only once, so copies of the largest live their whole life, step by step.
void measure_writes(Bench& bench, const string& largest) {
    auto& shop = bench.years();
    json::value input = shop.call("import", json::serialize(object{{"uid", largest}}));
    object cost{{"kind", "flete"}, {"currency_code", "CLP"}, {"amount_minor", 900'000}, {"is_estimate", false}};
    map<string, vector<double>> times_ms;
    auto timed = [&](const string& command, object args) {
        if (!args.contains("uid")) args["uid"] = shop.value("SELECT uid FROM imports ORDER BY id DESC");
        string text = json::serialize(args);
        auto start = std::chrono::steady_clock::now();
        ask(shop, command, text);
        times_ms[command].push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    };
    for (int round = 0; round < 9; ++round) {
        timed("save_import", {{"uid", nullptr}, {"input", input}});
        timed("void_import", {{"reason", "Repetida"}});
        timed("save_import", {{"uid", nullptr}, {"input", input}});
        timed("save_import", {{"input", input}});
        timed("set_import_stage", {{"stage", "ordenada"}});
        timed("change_import_eta", {{"eta", last_day}, {"reason", "Transbordo"}});
        cost.erase("payment");
        timed("add_import_cost", {{"input", cost}});
        int64_t id = shop.value<int64_t>("SELECT max(id) FROM import_costs");
        timed("update_import_cost", {{"costId", id}, {"input", cost}});
        timed("remove_import_cost", {{"costId", id}, {"reason", "Repetido"}});
        cost["payment"] = "por_pagar";
        timed("add_import_cost", {{"input", cost}});
        timed("pay_import_cost", {{"costId", id + 1}, {"amountMinor", 1000}, {"method", "Cheque"}, {"date", last_day}});
        timed("receive_import", {{"lines", json::array{}}, {"date", last_day}});
        timed("close_import", {});
    }
    for (auto& [command, times] : times_ms) {
        double first = times.front();
        std::ranges::sort(times);
        bench.report(command + ", 200 lines", first, times[times.size() / 2], command_ms);
    }
}

const Section imports("imports", [](Bench& bench) {
    auto& shop = bench.years();
    for (auto command : {"list_imports", "count_imports"}) {
        for (auto view : {"en_curso", "cerradas", "todas"}) bench.read(command, {{"view", view}, {"query", ""}});
        for (auto query : {"munoz", "nada de nada"}) bench.read(command, {{"view", "todas"}, {"query", query}});
    }
    string largest = shop.value(
        "SELECT uid FROM imports i ORDER BY (SELECT count(*) FROM import_items WHERE import_id = i.id) DESC, id");
    bench.read("import", {{"uid", largest}});
    bench.read("incoterms");
    measure_writes(bench, largest);
});

}  // namespace
}  // namespace orvane
