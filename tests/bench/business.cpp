#include "bench/bench.hpp"

namespace orvane {
namespace {

const Section business("business", [](Bench& bench) {
    for (auto command : {"business", "sequences", "currencies"}) bench.read(command);
    bench.read("rates", {{"currency", "USD"}});
});

}  // namespace
}  // namespace orvane
