#include "areas/stock/lines.hpp"
#include "support.hpp"

namespace orvane {
namespace {

TEST(LineTotals, AgreesWithThePage) {  // which runs through the same cases
    json::value cases = shared_cases("lines");
    for (auto& given : cases.as_array()) {
        vector<LineFigures> lines;
        vector<string> expected, amounts;
        for (auto& line : given.at("lines").as_array()) {
            lines.push_back(from_json<LineFigures>(json::serialize(line)));
            expected.push_back(to_json(from_json<LineAmounts>(json::serialize(line))));
        }
        auto& rate = given.at("rate_ppm");
        auto result = line_totals(lines, rate.is_null() ? nullopt : optional(rate.as_int64()));
        for (auto& line : result.lines) amounts.push_back(to_json(line));
        EXPECT_EQ(amounts, expected) << given.at("why");
        EXPECT_EQ(to_json(result.totals), json::serialize(given.at("totals"))) << given.at("why");
    }
}

string refusal(const vector<LineFigures>& lines, optional<int64_t> vat_ppm = 190'000) {
    try {
        return json::serialize(json::parse(to_json(line_totals(lines, vat_ppm))));
    } catch (const Error& error) { return error.text; }
}

TEST(LineTotals, RefusesTheFirstWrongLine) {
    const int64_t most = INT64_MAX;
    EXPECT_EQ(refusal({{1000, 5, 0, true}, {0, 5, 0, true}, {1000, -1, 0, true}}),
              "la cantidad debe ser mayor que cero");
    EXPECT_EQ(refusal({{1000, -1, 0, true}}), "el precio no puede ser negativo");
    EXPECT_EQ(refusal({{1000, 1, 1'000'001, true}}), "el descuento porcentual debe estar entre 0 y 100");
    EXPECT_EQ(refusal({{1000, 1, 0, true}}, 1'000'000), "la tasa de impuesto no es válida");
    EXPECT_EQ(refusal({{1'000'000'000'000, 10'000'000'000'000, 0, true}}), "el monto excede el rango permitido");
    EXPECT_EQ(refusal({{1000, most, 0, true}, {1000, 1, 0, true}}), "el monto excede el rango permitido");
    EXPECT_EQ(refusal({{1000, most, 0, true}}), "el monto excede el rango permitido");  // with its VAT
    EXPECT_EQ(refusal({{1000, most, 500'000, false}, {1000, most, 500'000, false}}),
              "el monto excede el rango permitido");  // before discounts
}

TEST(LineTotals, CostOfAQuantity) {
    EXPECT_EQ(line_cost_minor(1500, 12345), 2);
    EXPECT_EQ(line_cost_minor(3, 5000), 0);
    EXPECT_EQ(line_cost_minor(5000, 1000), 1);
}

}  // namespace
}  // namespace orvane
