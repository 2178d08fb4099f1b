#include "areas/stock/lines.hpp"
#include "drawn.hpp"

namespace orvane {
namespace {

struct Document {
    vector<LineFigures> lines;
    optional<int64_t> vat_ppm;
    RECORD(lines, vat_ppm)
};

const DrawnCases documents("document", 500, [](Draw& draw) {
    Document document{.vat_ppm = draw.maybe(90, draw.one_of<int64_t>({0, 190'000, 190'000, 190'000, 333'333}))};
    int with_vat = draw.one_of({0, 50, 100, 100});
    for (int64_t lines = draw.between(1, 12); lines-- > 0;) {
        int64_t price = draw.between(0, draw.one_of({9, 5000, 90'000, 10'000'000}));
        document.lines.push_back({draw.chance(70) ? 1000 * draw.between(1, 40) : draw.between(1, 90'000), price,
                                  draw.chance(60) ? 0 : draw.between(0, 1'000'000), draw.chance(90),
                                  draw.maybe(with_vat, price + draw.between(0, 5000))});
    }
    return drawn(document, line_totals(document.lines, document.vat_ppm));
});

}  // namespace
}  // namespace orvane
