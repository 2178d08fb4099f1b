#include "areas/stock/lines.hpp"

#include "base/limits.hpp"
#include "base/money.hpp"

namespace orvane {
namespace {

constexpr int64_t whole_ppm = 1'000'000;

LineAmounts amounts_of(const LineFigures& line, int64_t vat_ppm) {
    if (line.qty_milli <= 0) refuse("la cantidad debe ser mayor que cero");
    if (line.unit_minor < 0) refuse("el precio no puede ser negativo");
    if (!is_rate(line.discount_ppm)) refuse("el descuento porcentual debe estar entre 0 y 100");
    if (vat_ppm < 0 || vat_ppm >= whole_ppm) refuse("la tasa de impuesto no es válida");
    int64_t gross = mul_div(line.qty_milli, line.unit_minor, 1000);
    int64_t discount = mul_div(gross, line.discount_ppm, whole_ppm);
    return {gross - discount, discount};
}

}  // namespace

LineTotals line_totals(const vector<LineFigures>& lines, optional<int64_t> vat_ppm) {
    LineTotals result{};
    auto& totals = result.totals;
    int64_t gross = 0;
    for (auto& line : lines) {
        LineAmounts amounts = amounts_of(line, vat_ppm.value_or(0));
        gross = add(gross, add(amounts.net_minor, amounts.discount_minor));  // refuses what no sum below could hold
        int64_t& net = line.taxable && vat_ppm ? totals.net_minor : totals.exempt_minor;
        net = add(net, amounts.net_minor);
        totals.discount_minor = add(totals.discount_minor, amounts.discount_minor);
        result.lines.push_back(amounts);
    }
    totals.tax_minor = mul_div(totals.net_minor, vat_ppm.value_or(0), whole_ppm);
    totals.total_minor = add(add(totals.net_minor, totals.exempt_minor), totals.tax_minor);
    return result;
}

int64_t line_cost_minor(int64_t qty_milli, int64_t unit_cost_e4) {
    return mul_div(qty_milli, unit_cost_e4, 10'000'000);
}

}  // namespace orvane
