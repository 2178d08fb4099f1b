#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section security("security", [](Bench& bench) {
    for (auto command : {"session_info", "list_users", "roles", "security"}) bench.read(command);
    for (auto query : {"", "venta"}) bench.read("audit_log", {{"query", query}});
    for (auto query : {"VEN-000012", "nada de nada"}) bench.read("audit_log", {{"query", query}}, 1000);
    bench.read("audit_log", {{"query", "Anuló una venta"}, {"actions", {"venta.anular"}}}, 1000);
    bench.read("verify_audit", {}, 1000);
    bench.read("open_company", {{"uid", bench.years().uid}}, 1000);
});

}  // namespace
}  // namespace orvane
