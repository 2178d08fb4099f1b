#include "areas/stock/lines.hpp"
#include "support.hpp"

namespace orvane {
namespace {

// The page calculates the same documents while the user types. Each is [rate, [[qty, price, discount, taxable, net]…],
// totals].
TEST(DocumentTotals, AgreeWithThePageToThePeso) {
    json::value documents = shared_cases("random_documents");
    for (auto& document : documents.as_array()) {
        auto& rate = document.at(0);
        vector<LineFigures> lines;
        json::array nets, expected;
        for (auto& line : document.at(1).as_array()) {
            lines.push_back(
                {line.at(0).as_int64(), line.at(1).as_int64(), line.at(2).as_int64(), line.at(3).as_bool()});
            expected.push_back(line.at(4));
        }
        auto [amounts, totals] = line_totals(lines, rate.is_null() ? nullopt : optional(rate.as_int64()));
        for (auto& line : amounts) nets.push_back(line.net_minor);
        EXPECT_EQ(nets, expected);
        EXPECT_EQ(json::value({totals.net_minor, totals.exempt_minor, totals.discount_minor, totals.tax_minor,
                               totals.total_minor}),
                  document.at(2));
    }
}

}  // namespace
}  // namespace orvane
