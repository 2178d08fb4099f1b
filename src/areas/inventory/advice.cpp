#include "areas/inventory/advice.hpp"

#include "base/money.hpp"

namespace orvane {
namespace {

// over ÷ under with so many decimals, halves to the even neighbour: 10.50
string decimal(Wide over, Wide under, int places) {
    Wide scale = power_of_ten(places);
    Wide digits = divide((over < 0 ? -over : over) * scale, under, Rounding::even);
    string text = fmt::format("{}{}", over < 0 && digits > 0 ? "-" : "", digits / scale);
    return places == 0 ? text : fmt::format("{}.{:0{}}", text, digits % scale, places);
}

}  // namespace

int64_t SalesSpeed::milli_per_day() const { return mul_div(sold_milli, 1, days_with_stock, Rounding::even); }
int64_t SalesSpeed::days_for(int64_t qty_milli) const {
    return mul_div(qty_milli, days_with_stock, sold_milli, Rounding::even);
}

StockAdvice buying_advice(int64_t position_milli, const SalesSpeed& speed, const ReorderView& settings) {
    if (!speed.sells())
        return {AdviceKind::sin_datos,
                {},
                "Faltan datos: se necesitan ventas en al menos 14 días con stock dentro de los últimos 90 días."};

    // All that follows is in thousandths of a unit times the days with stock: nothing is divided before it is written.
    Wide days = speed.days_with_stock, sold = speed.sold_milli, position = position_milli * days, unit = 1000 * days;
    int64_t lead = settings.lead_time_days.value_or(usual_lead_days);
    Wide safety = sold * settings.safety_days, reorder_point = sold * lead + safety;
    string velocity = decimal(sold, unit, 3), position_text = decimal(position, unit, 3),
           safety_text = decimal(safety, unit, 2);

    if (position > sold * settings.excess_coverage_days)
        return {AdviceKind::exceso,
                {},
                fmt::format("Posición {} u ÷ velocidad {} u/día = {} días de cobertura, sobre el umbral de {} días.",
                            position_text, velocity, decimal(position, sold, position % sold == 0 ? 0 : 1),
                            settings.excess_coverage_days)};
    if (position > reorder_point)
        return {AdviceKind::no_comprar,
                {},
                fmt::format("Posición {} u > punto de reorden {} u (velocidad {} × plazo {} d + seguridad {}).",
                            position_text, decimal(reorder_point, unit, 2), velocity, lead, safety_text)};
    Wide need = sold * (lead + settings.target_coverage_days) + safety - position;
    int64_t units = need > 0 ? int64_t((need + unit - 1) / unit) : 0;
    return {
        AdviceKind::comprar, multiply(units, 1000),
        fmt::format("Velocidad {} u/día × (plazo {} d + cobertura objetivo {} d) + seguridad {} − posición {} = {} u;"
                    " ajustado a mínimo/múltiplo → {} u.",
                    velocity, lead, settings.target_coverage_days, safety_text, position_text, decimal(need, unit, 2),
                    units)};
}

}  // namespace orvane
