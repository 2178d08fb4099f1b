#include "areas/tax/tax.hpp"

namespace orvane {

TaxProfile tax_profile(const View& view) { return view.setting<TaxProfile>("impuestos.perfil"); }

void check_profile(const TaxProfile& profile) {
    if (profile.regime != "14d3" && profile.regime != "14d8" && profile.regime != "14a")
        refuse("régimen tributario no válido");
    if (!within(profile.ppm_rate_ppm, 0, 100'000)) refuse("la tasa de PPM debe estar entre 0 % y 10 %");
    if (!is_rate(profile.common_use_ppm)) refuse("la proporción de uso común debe estar entre 0 % y 100 %");
    if (!within(profile.utm_decimals, 0, 6) || !within(profile.due_day, 1, 28))
        refuse("revisa los decimales de UTM (0 a 6) y el día de vencimiento (1 a 28)");
}

TaxProfile save_tax_profile(Change& change, const TaxProfile& profile) {
    check_profile(profile);
    change.set_setting("impuestos.perfil", profile);
    change.note("impuestos.perfil", "impuestos", "perfil", "Actualizó la configuración tributaria");
    return profile;
}

}  // namespace orvane
