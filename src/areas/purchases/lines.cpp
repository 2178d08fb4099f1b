#include "areas/business/profile.hpp"
#include "areas/purchases/purchases.hpp"

namespace orvane {
namespace {

struct BoughtProduct {
    int64_t id;
    bool stocked;
    RECORD(id, stocked)
};

BuyLine check_buy_line(const View& view, const BuyLineInput& given, size_t number) {
    constexpr int64_t most_cost_minor = 10'000'000'000'000;
    BuyLine checked{given};
    checked.line.description = check_line(number, given.description, given.qty_milli);
    if (given.unit_cost_minor < 0 || given.unit_cost_minor > most_cost_minor) refuse("revisa la línea {}: el costo no es válido", number);
    if (given.product_uid && !given.product_uid->empty()) {
        auto product = found(view.row<BoughtProduct>("SELECT id, track_stock FROM products WHERE uid = ?1", given.product_uid),
                             fmt::format("el producto de la línea {}", number));
        checked.product_id = product.id;
        checked.stocked = product.stocked;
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
