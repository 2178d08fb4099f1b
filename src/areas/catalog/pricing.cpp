#include "areas/catalog/pricing.hpp"

#include "areas/business/profile.hpp"
#include "base/limits.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

// Lines are counted from 1, so that the user finds the one that is meant.
PricedLine check_line(const View& view, LineInput line, size_t number, string_view price) {
    line.description = trim(line.description);
    if (line.description.empty() || count_chars(line.description) > 300)
        refuse("revisa la línea {}: la descripción es obligatoria (hasta 300 caracteres)", number);
    if (!within(line.qty_milli, 1, most_milli))
        refuse("revisa la línea {}: la cantidad debe ser mayor que cero", number);
    if (!within(line.unit_price_minor, 0, most_money)) refuse("revisa la línea {}: {} no es válido", number, price);
    if (!is_rate(line.discount_ppm)) refuse("revisa la línea {}: el descuento debe estar entre 0 % y 100 %", number);
    return {line, given(line.product_uid) ? optional(line_product(view, *line.product_uid, number)) : nullopt};
}

}  // namespace

void check_document_amount(int64_t amount_minor) {
    if (amount_minor > most_total) out_of_range();
}

PricedLines price_lines(View& view, const vector<LineInput>& lines, string_view price) {
    if (lines.empty()) refuse("agrega al menos un producto o servicio");
    if (lines.size() > 500) refuse("un documento admite hasta 500 líneas");
    PricedLines priced;
    vector<LineFigures> figures;
    for (auto& line : lines) {
        priced.lines.push_back(check_line(view, line, priced.lines.size() + 1, price));
        figures.push_back({line.qty_milli, line.unit_price_minor, line.discount_ppm, line.taxable});
    }
    LineTotals totals = line_totals(figures, vat_rate_ppm(view));
    check_document_amount(totals.totals.total_minor);
    check_document_amount(totals.totals.discount_minor);
    for (size_t i = 0; i < lines.size(); ++i) priced.lines[i].amounts = totals.lines[i];
    priced.totals = totals.totals;
    return priced;
}

}  // namespace orvane
