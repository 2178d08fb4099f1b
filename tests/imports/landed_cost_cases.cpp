#include "areas/imports/landed_cost.hpp"
#include "drawn.hpp"

namespace orvane {
namespace {

using enum AllocationBasis;

LandedCostInput draw_import(Draw& draw) {
    auto up_to = [&](std::initializer_list<int64_t> sizes) { return draw.between(0, draw.one_of(sizes)); };
    auto basis = [&] { return draw.one_of({valor, peso, volumen, unidades}); };
    LandedCostInput input{.currency_decimals = draw.one_of({0, 2, 2, 2}),
                          .rate_e6 = draw.chance(8) ? 0 : draw.between(1'000'000, 1'100'000'000),
                          .basis = basis(),
                          .vat_ppm = draw.maybe(80, draw.one_of<int64_t>({0, 190'000, 190'000, 333'333})),
                          .vat_recoverable = draw.chance(60),
                          .notional_insurance_ppm = draw.maybe(50, up_to({0, 20'000, 1'000'000})),
                          .customs_freight_clp = draw.maybe(35, up_to({0, 100, 5'000'000}))};
    int measured = draw.one_of({50, 100, 100});
    for (int64_t lines = up_to({2, 6, 20}); lines-- > 0;) {
        if (!input.items.empty() && draw.chance(25)) input.items.push_back(input.items.back());  // equal remainders
        else
            input.items.push_back({draw.chance(3) ? 0 : 1000 + up_to({0, 9000, 50'000'000}), up_to({3, 5000, 100'000}),
                                   draw.maybe(measured, up_to({20, 1'000'000'000})),
                                   draw.maybe(measured, up_to({500'000})),
                                   draw.maybe(60, up_to({0, 60'000, 1'000'000}))});
    }
    for (int64_t costs = up_to({3, 12}); costs-- > 0;)
        input.costs.push_back({ImportCostKind(up_to({3, 9})), up_to({0, 7, 3'000'000, 20'000'000}),
                               draw.maybe(40, basis()), draw.chance(30)});
    return input;
}

const DrawnCases sheets("landed_cost", 600, [](Draw& draw) {
    LandedCostInput input = draw_import(draw);
    return drawn(input, landed_cost_sheet(input));
});

}  // namespace
}  // namespace orvane
