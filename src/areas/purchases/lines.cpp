#include "areas/business/profile.hpp"
#include "areas/catalog/products.hpp"
#include "areas/purchases/purchases.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

BuyLine check_buy_line(const View& view, const BuyLineInput& input, size_t number) {
    constexpr int64_t most_cost_minor = 10'000'000'000'000;
    BuyLine checked{input};
    checked.line.description = check_line(number, input.description, input.qty_milli);
    if (input.unit_cost_minor < 0 || input.unit_cost_minor > most_cost_minor)
        refuse("revisa la línea {}: el costo no es válido", number);
    if (given(input.product_uid)) {
        auto product = line_product(view, *input.product_uid, number);
        checked.product_id = product.id;
        checked.stocked = product.track_stock;
    }
    return checked;
}

}  // namespace

PricedBuyLines price_buy_lines(View& view, const vector<BuyLineInput>& lines) {
    check_line_count(lines.size());
    PricedBuyLines priced;
    vector<LineFigures> figures;
    for (auto& line : lines) {
        priced.lines.push_back(check_buy_line(view, line, priced.lines.size() + 1));
        figures.push_back({line.qty_milli, line.unit_cost_minor, 0, line.taxable});
    }
    LineTotals totals = line_totals(figures, vat_rate_ppm(view));
    for (size_t i = 0; i < lines.size(); ++i) priced.lines[i].net_minor = totals.lines[i].net_minor;
    priced.totals = totals.totals;
    return priced;
}

}  // namespace orvane
