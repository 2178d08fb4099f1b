#include "areas/stock/lines.hpp"

#include "areas/business/profile.hpp"
#include "base/limits.hpp"
#include "base/money.hpp"

#include <utility>

namespace orvane {
namespace {

constexpr int64_t whole_ppm = 1'000'000;

LineAmounts amounts_of(const LineFigures& line, int64_t unit_minor, int64_t vat_ppm) {
    if (line.qty_milli <= 0) refuse("la cantidad debe ser mayor que cero");
    if (unit_minor < 0) refuse("el precio no puede ser negativo");
    if (!is_rate(line.discount_ppm)) refuse("el descuento porcentual debe estar entre 0 y 100");
    if (vat_ppm < 0 || vat_ppm >= whole_ppm) refuse("la tasa de impuesto no es válida");
    int64_t gross = mul_div(line.qty_milli, unit_minor, 1000);
    int64_t discount = mul_div(gross, line.discount_ppm, whole_ppm);
    return {gross - discount, discount};
}

// Amounts with VAT, and what each adds to the net of their sum: so the parts make up the whole.
struct Shares {
    int64_t gross_minor = 0, net_minor = 0;

    int64_t net_of(int64_t amount_minor, int64_t vat_ppm) {
        gross_minor = add(gross_minor, amount_minor);
        int64_t before_minor = std::exchange(net_minor, without_vat(gross_minor, vat_ppm));
        return net_minor - before_minor;
    }
};

}  // namespace

LineTotals line_totals(const vector<LineFigures>& lines, optional<int64_t> vat_ppm) {
    const int64_t rate_ppm = vat_ppm.value_or(0);
    LineTotals result{};
    auto& totals = result.totals;
    Shares sold, discounted;
    int64_t all = 0;
    for (auto& line : lines) {
        const bool taxed = line.taxable && vat_ppm, with_vat = taxed && line.gross_minor;
        LineAmounts amounts = amounts_of(line, with_vat ? *line.gross_minor : line.unit_minor, rate_ppm);
        all = add(all, add(amounts.net_minor, amounts.discount_minor));  // refuses what no sum below could hold
        if (with_vat)
            amounts = {sold.net_of(amounts.net_minor, rate_ppm), discounted.net_of(amounts.discount_minor, rate_ppm)};
        int64_t& net = taxed ? totals.net_minor : totals.exempt_minor;
        net = add(net, amounts.net_minor);
        totals.discount_minor = add(totals.discount_minor, amounts.discount_minor);
        result.lines.push_back(amounts);
    }
    totals.tax_minor =
        add(mul_div(totals.net_minor - sold.net_minor, rate_ppm, whole_ppm), sold.gross_minor - sold.net_minor);
    totals.total_minor = add(add(totals.net_minor, totals.exempt_minor), totals.tax_minor);
    return result;
}

int64_t line_cost_minor(int64_t qty_milli, int64_t unit_cost_e4) {
    return mul_div(qty_milli, unit_cost_e4, 10'000'000);
}

}  // namespace orvane
