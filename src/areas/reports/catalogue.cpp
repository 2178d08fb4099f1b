#include "areas/reports/catalogue.hpp"

#include "base/date.hpp"
#include "store/page_table.hpp"

#include <algorithm>

namespace orvane {
namespace {

constexpr int longest_period_days = 3660;
constexpr string_view cost_columns[] = {"costo", "margen", "margen_pct", "ganancia_costo_pct", "unitario"};

void check_period(const string& from, const string& to) {
    if (!parse_date(from) || !parse_date(to)) refuse("revisa las fechas del período (AAAA-MM-DD)");
    if (to < from) refuse("la fecha «desde» es posterior a «hasta»");
    if (days_between(from, to) > longest_period_days) refuse("elige un período de hasta 10 años");
}

}  // namespace

const vector<ReportDefinition>& report_definitions() {
    // clang-format off
    static const vector<ReportDefinition> all = {
        {"ventas_periodo", "Ventas", "Ventas por período",
         "Neto, IVA, total y margen por mes, semana o día.",
         {"ventas.ver"}, sales_by_period, true, {{"mes", "Por mes"}, {"semana", "Por semana"}, {"dia", "Por día"}}},
        {"ventas_cliente", "Ventas", "Ventas por cliente",
         "Quiénes te compran más y cuánto margen te dejan.",
         {"ventas.ver"}, sales_by_customer},
        {"ventas_producto", "Ventas", "Ventas por producto",
         "Cantidades, neto, costo y margen de cada producto o servicio.",
         {"ventas.ver"}, sales_by_product},
        {"ventas_categoria", "Ventas", "Ventas por categoría",
         "Qué categorías venden más y cuáles dejan más margen.",
         {"ventas.ver"}, sales_by_category},
        {"utilidad", "Rentabilidad", "¿Gano o pierdo? (utilidad)",
         "Ventas menos costo de lo vendido, materiales, gastos y remuneraciones, mes a mes."
         " No resta mercadería perdida o dañada ni ajustes de stock.",
         {"ventas.ver", "costos.ver", "dinero.ver"}, profit_by_month},
        {"punto_equilibrio", "Rentabilidad", "¿Cuánto necesito vender? (punto de equilibrio)",
         "La venta promedio que cubre todos tus gastos, mes a mes y por día.",
         {"ventas.ver", "costos.ver", "dinero.ver"}, break_even_by_month},
        {"compras_proveedor", "Compras y gastos", "Compras por proveedor",
         "Cuánto le compras a cada proveedor y cuánto le debes.",
         {"compras.ver"}, purchases_by_supplier},
        {"gastos_categoria", "Compras y gastos", "Gastos por categoría",
         "En qué se va el dinero: fijos y variables.",
         {"dinero.ver"}, expenses_by_category},
        {"inventario", "Inventario", "Inventario valorizado y rotación",
         "Cuánto vale tu stock, qué se mueve y qué no.",
         {"inventario.ver", "costos.ver"}, inventory_valuation},
        {"por_cobrar", "Dinero", "Por cobrar (antigüedad)",
         "Quién te debe, desde cuándo y cuánto está vencido.",
         {"ventas.ver"}, receivables_by_age, false},
        {"por_pagar", "Dinero", "Por pagar (antigüedad)",
         "A quién le debes y qué vence primero.",
         {"dinero.ver"}, payables_by_age, false},
        {"flujo_caja", "Dinero", "Flujo de caja",
         "Lo que entró y salió de cajas y bancos cada mes, con el saldo.",
         {"dinero.ver"}, cash_flow_by_month},
        {"iva", "Impuestos", "IVA estimado por mes",
         "IVA de tus ventas menos el de compras y gastos registrados.",
         {"contabilidad.ver"}, vat_by_month},
        {"libro_diario", "Contabilidad", "Libro diario",
         "Todos los asientos del período, automáticos y manuales, con su debe y haber.",
         {"contabilidad.ver"}, journal_book},
        {"libro_mayor", "Contabilidad", "Libro mayor",
         "Movimientos de cada cuenta con su saldo anterior y su saldo acumulado.",
         {"contabilidad.ver"}, ledger_book},
        {"balance_comprobacion", "Contabilidad", "Balance de comprobación y saldos",
         "Sumas y saldos de cada cuenta en 8 columnas, con el resultado del período.",
         {"contabilidad.ver"}, trial_balance},
        {"estado_resultados", "Contabilidad", "Estado de resultados",
         "Ventas, costo, margen bruto, gastos y resultado del período.",
         {"contabilidad.ver"}, income_statement},
        {"balance_general", "Contabilidad", "Balance general",
         "Lo que tienes, lo que debes y el patrimonio a la fecha de cierre del período.",
         {"contabilidad.ver"}, balance_sheet},
        {"importaciones", "COMEX", "Importaciones",
         "Carpetas del período con FOB, costo final y costo por unidad.",
         {"comex.ver"}, imports_summary},
    };
    // clang-format on
    return all;
}

const PageTable reports_for_page("REPORTS", report_definitions);

vector<ReportDescriptor> report_catalog(View& view) {
    vector<ReportDescriptor> catalogue;
    for (auto& report : report_definitions())
        catalogue.push_back({report.id, report.group, report.title, report.description, report.uses_period,
                             report.groupings,
                             std::ranges::all_of(report.permissions, [&](auto& right) { return view.can(right); })});
    return catalogue;
}

ReportResult build_report(View& view, const ReportParams& params) {
    auto definition = std::ranges::find(report_definitions(), params.id, &ReportDefinition::id);
    if (definition == report_definitions().end()) not_found("el reporte");
    for (auto& right : definition->permissions) view.require(right);
    ReportRequest request{view,
                          params.from.value_or(view.today.substr(0, 7) + "-01"),
                          params.to.value_or(view.today),
                          params.group,
                          view.can("costos.ver"),
                          params.shown.value_or(SIZE_MAX)};
    check_period(request.from, request.to);

    ReportResult report{definition->id, definition->title, definition->description,
                        request.from,   request.to,        definition->uses_period};
    definition->build(request, report);
    if (report.rows.size() > request.shown) {
        report.rows_left_out += int64_t(report.rows.size() - request.shown);
        report.rows.resize(request.shown);
        report.links.resize(request.shown);
    }
    if (!request.costs_visible)
        for (auto key : cost_columns) report.drop(key);
    return report;
}

}  // namespace orvane
