#include "areas/imports/landed_cost.hpp"
#include "support.hpp"

namespace orvane {
namespace {

TEST(LandedCost, AgreesWithWhatWasWorkedByHand) {  // the page runs through the same cases
    json::value cases = shared_cases("landed_cost");
    for (auto& worked : cases.at("sheets").as_array()) {
        json::object input = cases.at("usual").as_object();
        for (auto& [key, value] : worked.at("but").as_object()) input[key] = value;
        json::value sheet = json::parse(to_json(landed_cost_sheet(from_json<LandedCostInput>(json::serialize(input)))));
        for (auto& [pointer, figure] : worked.at("gives").as_object())
            EXPECT_EQ(sheet.at_pointer("/" + string(pointer)), figure) << worked.at("why") << " " << pointer;
    }
    for (auto& split : cases.at("shares").as_array()) {
        auto weights = json::value_to<vector<int64_t>>(split.at("weights"));
        EXPECT_EQ(allocate_amount(split.at("amount").as_int64(), {weights.begin(), weights.end()}),
                  json::value_to<vector<int64_t>>(split.at("shares")))
            << split;
    }
}

TEST(LandedCost, TheLargestWeightsAreExactAndLargerOnesRefused) {
    Wide heaviest = Wide(1'000'000'000) * 1'000'000'000'000;
    EXPECT_THAT(allocate_amount(9'999'999'999'999, {heaviest - 1, heaviest, 1}),
                testing::ElementsAre(4'999'999'999'999, 5'000'000'000'000, 0));
    EXPECT_EQ(refusal([&] { allocate_amount(INT64_MAX, {heaviest}); }), "el monto excede el rango permitido");
}

}  // namespace
}  // namespace orvane
