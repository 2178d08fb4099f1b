#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section documents("documents", [](Bench& bench) {
    auto& shop = bench.years();
    for (auto command : {"list_attachments", "count_attachments"})
        for (auto query : {"", "nada de nada"}) bench.read(command, {{"query", query}});
    json::object busiest{{"entity", "cliente"}, {"uid", shop.value("SELECT uid FROM customers WHERE id = 1")}};
    bench.read("list_attachments", {{"query", ""}, {"link", busiest}});
    for (auto command : {"attachment", "attachment_preview"})
        bench.read(command, {{"uid", shop.value("SELECT uid FROM attachments")}});
});

}  // namespace
}  // namespace orvane
