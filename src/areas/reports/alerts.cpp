#include "areas/reports/alert_rules.hpp"

#include "base/limits.hpp"
#include "store/page_table.hpp"

#include <set>

namespace orvane {

const vector<AlertKind>& alert_kinds() {
    // clang-format off
    static const vector<AlertKind> all = {
        {"caja_negativa", "La caja proyectada queda en negativo",
         "Según lo que te deben, lo que debes y los gastos fijos de las próximas 13 semanas.",
         {"dinero.ver"}, negative_cash},
        {"cobros_vencidos", "Clientes con pagos atrasados",
         "Ventas a crédito que pasaron su fecha de pago.",
         {"dinero.ver", "ventas.ver"}, overdue_collections},
        {"pagos_vencidos", "Pagos atrasados",
         "Compras, gastos o costos de importación que ya vencieron.",
         {"dinero.ver"}, overdue_payments},
        {"pagos_proximos", "Pagos por vencer",
         "Lo que vence en los próximos días (ajusta cuántos abajo).",
         {"dinero.ver"}, coming_payments},
        {"sin_stock", "Productos agotados que se venden",
         "Sin unidades y con ventas en los últimos 90 días.",
         {"inventario.ver", "productos.ver"}, out_of_stock},
        {"bajo_minimo", "Productos por agotarse",
         "En o bajo el stock mínimo de su ficha.",
         {"inventario.ver", "productos.ver"}, under_minimum},
        {"margen_bajo", "Productos con margen bajo o pérdida",
         "Vendidos en los últimos 30 días bajo el margen que indiques.",
         {"ventas.ver"}, low_margins},
        {"alza_precios", "Proveedores que subieron precios",
         "La última compra (30 días) costó más que la anterior.",
         {"compras.ver"}, price_rises},
        {"detenidos", "Productos detenidos",
         "Con stock y sin ventas en los días que indiques.",
         {"inventario.ver", "productos.ver"}, idle_stock},
        {"clientes_riesgo", "Clientes que dejaron de comprar",
         "Pasó más del doble de su tiempo habitual entre compras.",
         {"ventas.ver", "clientes.ver"}, customers_at_risk},
        {"importaciones", "Importaciones en camino",
         "Carpetas en curso y su próxima fecha de llegada.",
         {"comex.ver"}, imports_on_the_way},
        {"presupuesto", "Gastos sobre el presupuesto",
         "Categorías de gastos que superan su presupuesto del mes.",
         {"dinero.ver"}, over_budget},
        {"documentar", "Ventas pendientes de documentar",
         "Sin el número de boleta o factura anotado.",
         {"ventas.ver"}, sales_to_document},
    };
    // clang-format on
    return all;
}

const PageTable kinds_for_page("ALERT_KINDS", alert_kinds);
const PageTable defaults_for_page("ALERT_DEFAULTS", [] { return AlertSettings(); });

AlertSettings load_alert_settings(View& view) { return view.setting<AlertSettings>("alertas"); }

AlertSettings update_alert_settings(Change& change, const AlertSettings& settings) {
    if (!within(settings.idle_days, 15, 730)) refuse("los días sin vender deben estar entre 15 y 730");
    if (!within(settings.due_soon_days, 1, 60)) refuse("el aviso de pagos debe ser entre 1 y 60 días antes");
    if (!within(settings.price_rise_pct, 1, 100)) refuse("el alza de precio debe estar entre 1 % y 100 %");
    if (!within(settings.low_margin_pct, 0, 90)) refuse("el margen bajo debe estar entre 0 % y 90 %");

    std::set<string> disabled;
    for (auto& kind : alert_kinds())
        if (std::ranges::count(settings.disabled, kind.kind)) disabled.insert(kind.kind);
    AlertSettings saved = settings;
    saved.disabled.assign(disabled.begin(), disabled.end());
    change.set_setting("alertas", saved);
    change.note(
        "alertas.config", "negocio", "alertas",
        fmt::format("Reglas de alertas: {} apagadas, detenido a los {} días", disabled.size(), saved.idle_days));
    return saved;
}

vector<Alert> compute_alerts(Facts& facts) {
    vector<Alert> alerts;
    for (auto& kind : alert_kinds()) {
        if (std::ranges::none_of(kind.permissions, [&](auto& right) { return facts.view.can(right); })) continue;
        if (std::ranges::count(facts.settings.disabled, kind.kind)) continue;
        if (auto alert = kind.rule(facts)) alerts.emplace_back(std::move(*alert)).kind = kind.kind;
    }
    std::ranges::stable_sort(alerts, {}, &Alert::severity);
    return alerts;
}

vector<Alert> alerts(View& view) {
    Facts facts(view);
    return compute_alerts(facts);
}

}  // namespace orvane
