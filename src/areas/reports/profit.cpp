// Whether the business earns, and how much it must sell to: for an owner without accounting.
#include "areas/expenses/insights.hpp"
#include "areas/payroll/payroll.hpp"
#include "areas/reports/catalogue.hpp"
#include "areas/reports/sold.hpp"
#include "base/month.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

using enum ColumnKind;

constexpr const char* payroll_hidden = "Sin permiso para ver remuneraciones: no se incluyen.";

struct MonthOfWork {
    string month;
    int64_t sales_minor, costed_minor, cost_minor, materials_minor, expenses_minor, payroll_minor;
};

map<string, int64_t> by_month(const vector<MonthCost>& costs) {
    map<string, int64_t> months;
    for (auto& [month, cost_minor] : costs) months[month] = cost_minor;
    return months;
}

vector<MonthOfWork> months_of_work(const ReportRequest& request) {
    auto& [view, from, to, group, costs_visible, shown] = request;
    auto materials = by_month(materials_by_month(view, from, to));
    map<string, int64_t> expenses, payroll;
    for (auto& spent : expenses_by_month_category(view, from, to)) expenses[spent.month] += spent.net_minor;
    if (view.can("remuneraciones.ver")) payroll = by_month(payroll_cost_by_month(view, from, to));
    vector<MonthOfWork> months;
    for (auto& sales : monthly_goods_sales(view, from, to)) {
        const string& month = sales.period;
        months.push_back({month, sales.net_minor, sales.costed_minor(), sales.cost_minor, materials[month],
                          expenses[month], payroll[month]});
    }
    return months;
}

bool has_wages_as_expenses(const ReportRequest& request) {
    return request.view.value<bool>(
        "SELECT ifnull(sum(g.net_minor), 0) > 0 FROM counted_expenses g JOIN expense_categories k"
        " ON k.id = g.category_id WHERE g.expense_date BETWEEN ?1 AND ?2 AND k.name = 'Remuneraciones'",
        request.from, request.to);
}

// The running month's, as the home page tells, and those of months that have others.
optional<string> unemitted_note(const ReportRequest& request) {
    if (!request.view.can("remuneraciones.ver")) return payroll_hidden;
    auto paid = by_month(payroll_cost_by_month(request.view, request.from, request.to));
    paid.emplace(period_of(request.view.today), 0);
    int64_t missing = 0;
    vector<string> months;
    for (auto& month : report_months(request.from, request.to))
        if (auto people = paid.contains(month) ? still_to_emit(request.view, month) : vector<string>(); !people.empty())
            missing += std::ssize(people), months.push_back(month_name(month));
    if (missing == 0) return nullopt;
    return fmt::format("Sin {} por emitir ({}): su costo todavía no está descontado.",
                       counted(missing, "liquidación", "liquidaciones"), join(months, ", "));
}

vector<string> break_even_notes(bool has_sales, bool has_cost, bool has_margin) {
    vector<string> notes = {
        "Venta necesaria = gastos y remuneraciones ÷ margen sobre la venta del período"
        " (ventas netas menos costo de lo vendido y lo que compraste sin que entrara al stock, sin IVA)."
        " Por día = media mensual × 12 ÷ 365."};
    if (!has_sales)
        notes.push_back(
            "No hay ventas en el período: sin margen no se puede calcular la venta necesaria."
            " En Gastos → «¿Cuánto necesito vender?» puedes simularla con un margen estimado.");
    else if (!has_cost)
        notes.push_back(
            "No se sabe el costo de nada de lo vendido: sin margen no se puede calcular la venta necesaria."
            " Escribe el costo en la ficha de tus productos: cuenta desde la venta siguiente.");
    else if (!has_margin)
        notes.push_back(
            "El margen del período es cero o negativo: vendes bajo el costo, contando los materiales,"
            " y ninguna venta cubre los gastos."
            " Revisa precios y costos.");
    return notes;
}

}  // namespace

void profit_by_month(const ReportRequest& request, ReportResult& report) {
    report.columns = {{"mes", "Mes", month},
                      {"ventas", "Ventas netas", money},
                      {"costo", "Costo de lo vendido", money},
                      {"bruto", "Margen bruto", money},
                      {"materiales", "Materiales y servicios", money},
                      {"gastos", "Gastos", money},
                      {"rem", "Remuneraciones", money},
                      {"utilidad", "Utilidad", money},
                      {"pct", "Utilidad %", pct}};
    int64_t all_costed = 0;
    for (auto& [month, sales, costed, cost, materials, expenses, payroll] : months_of_work(request)) {
        const int64_t margin = sales - cost, profit = margin - materials - expenses - payroll;
        report.add({month, sales, cost, margin, materials, expenses, payroll, profit,
                    result_ppm(profit, sales, costed, cost)});
        all_costed += costed;
    }
    report.total("Total", {"ventas", "costo", "bruto", "materiales", "gastos", "rem", "utilidad"});
    const int64_t profit = report.sum("utilidad");
    const auto unemitted = unemitted_note(request);
    report.totals->back() = result_ppm(profit, report.sum("ventas"), all_costed, report.sum("costo"));

    report.kpis = {
        {"Ventas netas", report.sum("ventas")},
        {"Margen bruto", report.sum("bruto")},
        {"Materiales, gastos y remuneraciones", report.sum("materiales") + report.sum("gastos") + report.sum("rem")},
        profit >= 0 ? ReportKpi{"Utilidad", profit, money, unemitted ? nullopt : optional(KpiTone::success)}
                    : ReportKpi{"Pérdida", -profit, money, KpiTone::danger}};
    report.chart = {0, {1, 7}};
    report.notes = {
        "Es una utilidad de gestión: ventas netas menos el costo de lo vendido, los materiales y servicios comprados,"
        " los gastos registrados y el costo empresa de las liquidaciones emitidas."
        " No reemplaza el estado de resultados contable.",
        "«Materiales y servicios» es lo que compraste sin que entrara al stock."
        " De un servicio que vendes cuenta eso, no el costo de su ficha."};
    if (auto note = uncosted_note(request.view, request.from, request.to)) report.notes.push_back(*note);
    if (unemitted) report.notes.push_back(*unemitted);
    if (int64_t lost = stock_losses(request.view, request.from, request.to); lost > 0)
        report.notes.push_back(
            fmt::format("Sin {} de mermas: el estado de resultados sí las descuenta.", format_pesos(lost)));
    if (report.sum("rem") > 0 && has_wages_as_expenses(request))
        report.notes.push_back(
            "Tienes gastos en la categoría «Remuneraciones» y también liquidaciones emitidas:"
            " revisa que los sueldos no se cuenten dos veces.");
}

void break_even_by_month(const ReportRequest& request, ReportResult& report) {
    report.columns = {
        {"mes", "Mes", month}, {"ventas", "Ventas netas", money}, {"gastos", "Gastos y remuneraciones", money}};
    int64_t costed = 0, cost = 0, materials = 0;
    for (auto& month : months_of_work(request)) {
        report.add({month.month, month.sales_minor, month.expenses_minor + month.payroll_minor});
        costed += month.costed_minor;
        cost += month.cost_minor;
        materials += month.materials_minor;
    }
    report.total("Total", {"ventas", "gastos"});

    const int64_t sales = report.sum("ventas"), expenses = report.sum("gastos"), months = std::ssize(report.rows);
    const auto margin = margin_after_materials(sales, costed, cost, materials);
    const auto needed = break_even_sales(expenses, margin);
    report.derive({"necesaria", "Venta necesaria", money}, "gastos", "gastos",
                  [&](int64_t spent, int64_t) { return break_even_sales(spent, margin); });
    report.derive({"diferencia", "Sobra o falta", money}, "ventas", "necesaria", std::minus());
    report.derive({"cumplimiento", "Cumplimiento %", pct}, "ventas", "necesaria", ratio_ppm);

    const int64_t sales_a_month = mul_div(sales, 1, months);
    report.kpis = {{"Venta promedio al mes", sales_a_month}, {"Gastos promedio al mes", mul_div(expenses, 1, months)}};
    if (needed) {
        int64_t a_month = mul_div(*needed, 1, months);
        report.kpis.push_back({"Venta necesaria al mes (media)", a_month, money,
                               a_month > sales_a_month ? KpiTone::warning : KpiTone::success});
        report.kpis.push_back({"Venta necesaria al día", mul_div(a_month, 12, 365)});
    }
    if (margin) report.kpis.push_back({"Margen sobre la venta", *margin, pct});
    report.chart = {0, {1, 3}};

    report.notes = break_even_notes(sales > 0, margin.has_value(), needed.has_value());
    if (auto note = uncosted_note(request.view, request.from, request.to)) report.notes.push_back(*note);
    if (auto note = unemitted_note(request)) report.notes.push_back(*note);
}

}  // namespace orvane
