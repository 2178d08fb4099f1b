#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section business("business", [](Bench& bench) {
    for (auto command : {"business", "sequences", "currencies"}) bench.read(command);
    bench.read("rates", {{"currency", "USD"}});
    bench.read("settled_months", {{"booked", {"2024-03-05"}}, {"taxed", {"2024-03-05"}}});
});

}  // namespace
}  // namespace orvane
