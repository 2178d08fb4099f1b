#include "areas/business/profile.hpp"
#include "areas/catalog/products.hpp"
#include "areas/sales/sales.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

PricedLine check_sale_line(const View& view, const LineInput& input, size_t number) {
    constexpr int64_t most_price_minor = 10'000'000'000'000;
    PricedLine checked{.line = input, .list_price_minor = input.unit_price_minor};
    LineInput& line = checked.line;
    line.description = check_line(number, line.description, line.qty_milli);
    if (line.unit_price_minor < 0 || line.unit_price_minor > most_price_minor)
        refuse("revisa la línea {}: el precio no es válido", number);
    if (line.discount_ppm < 0 || line.discount_ppm > 1'000'000)
        refuse("revisa la línea {}: el descuento debe estar entre 0 % y 100 %", number);
    if (given(line.product_uid)) {
        auto product = line_product(view, *line.product_uid, number);
        checked.product_id = product.id;
        checked.list_price_minor = product.price_minor;
    }
    return checked;
}

}  // namespace

PricedLines price_lines(View& view, const vector<LineInput>& lines) {
    check_line_count(lines.size());
    PricedLines priced;
    vector<LineFigures> figures;
    for (auto& line : lines) {
        priced.lines.push_back(check_sale_line(view, line, priced.lines.size() + 1));
        figures.push_back({line.qty_milli, line.unit_price_minor, line.discount_ppm, line.taxable});
    }
    LineTotals totals = line_totals(figures, vat_rate_ppm(view));
    for (size_t i = 0; i < lines.size(); ++i) priced.lines[i].amounts = totals.lines[i];
    priced.totals = totals.totals;
    return priced;
}

optional<int64_t> customer_for_document(const View& view, const optional<string>& customer_uid) {
    if (!given(customer_uid)) return nullopt;
    return found(view.row<int64_t>("SELECT id FROM customers WHERE uid = ?1", customer_uid), "el cliente");
}

}  // namespace orvane
