#include "areas/catalog/cost_sheet.hpp"

#include "base/limits.hpp"
#include "base/money.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

// amount × times ÷ over, refused beyond `most` before it could fail to fit.
int64_t portion(int64_t amount, int64_t times, int64_t over, int64_t most = most_money) {
    if (Wide(amount) * times / over > most) refuse("revisa los montos del costo avanzado");
    return mul_div(amount, times, over);
}

}  // namespace

CostSheetTotals cost_sheet_totals(const CostSheet& sheet, optional<int64_t> vat_ppm) {
    constexpr int64_t million = 1'000'000;
    CostSheetTotals totals{};
    if (sheet.pesos_include_tax && !vat_ppm)
        totals.notes.push_back("El negocio no tiene tasa de IVA: los montos en pesos se usan tal cual.");
    int64_t taxed = million + (sheet.pesos_include_tax ? vat_ppm.value_or(0) : 0);
    auto without_tax = [&](int64_t pesos) { return portion(not_below_zero(pesos), million, taxed); };

    if (sheet.currency.empty() || upper(sheet.currency) == "CLP") {
        totals.purchase_clp = without_tax(sheet.purchase_minor);
    } else if (sheet.purchase_minor > 0 && sheet.fx_rate_e6 <= 0) {
        totals.notes.push_back("Falta el tipo de cambio de " + sheet.currency + ": la compra no se sumó.");
    } else {
        int64_t minor_units = multiply(million, power_of_ten(int(sheet.currency_digits)));
        totals.purchase_clp = portion(not_below_zero(sheet.purchase_minor), sheet.fx_rate_e6, minor_units);
    }
    totals.freight_clp = without_tax(sheet.freight_minor);
    totals.shipping_clp = without_tax(sheet.shipping_minor);
    totals.labor_clp = portion(not_below_zero(sheet.labor_minor), 1, 1);  // labour carries no VAT
    totals.other_clp = without_tax(sheet.other_minor);
    totals.total_clp = portion(
        totals.purchase_clp + totals.freight_clp + totals.shipping_clp + totals.labor_clp + totals.other_clp, 1, 1);

    totals.units_milli = sheet.units_milli < 1 ? 1000 : sheet.units_milli;
    totals.unit_cost_e4 = portion(totals.total_clp, 10'000'000, totals.units_milli, most_money * 10'000);
    totals.unit_cost_clp = mul_div(totals.unit_cost_e4, 1, 10'000);
    return totals;
}

}  // namespace orvane
