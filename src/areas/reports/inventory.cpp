// Today's stock and its value, beside what was sold in the period.
#include "areas/reports/catalogue.hpp"
#include "areas/reports/products.hpp"
#include "areas/reports/sold.hpp"
#include "areas/stock/value.hpp"
#include "base/date.hpp"
#include "base/money.hpp"

#include <algorithm>

namespace orvane {

void inventory_valuation(const ReportRequest& request, ReportResult& report) {
    using enum ColumnKind;
    auto products = products_by_name(request.view);
    auto values = stock_values(request.view);
    auto sales = sold_by_product(request.view, request.from, request.to);
    std::erase_if(products, [](auto& product) { return !product.stocked(); });
    std::ranges::stable_sort(products, std::greater(), [&](auto& product) { return values[product.id]; });

    report.columns = {{"codigo", "Código", text},
                      {"producto", "Producto", text},
                      {"categoria", "Categoría", text},
                      {"stock", "Stock", qty},
                      {"unidad", "Unidad", text},
                      {"costo", "Costo unitario", money},
                      {"valor", "Valor", money},
                      {"vendido", "Vendido en el período", qty},
                      {"rotacion", "Rotación (veces)", ratio},
                      {"dias", "Días de inventario", days}};
    const int period_days = days_between(request.from, request.to) + 1;
    int64_t with_stock = 0, idle = 0, idle_minor = 0;
    for (auto& product : products) {
        const int64_t value = values[product.id], there_milli = not_below_zero(product.on_hand_milli);
        const Sold& sold = sales[product.id];
        report.add({product.sku, product.name, product.category, product.on_hand_milli, product.unit,
                    scaled(product.avg_cost_e4, 1, 10'000), value, sold.qty_milli, scaled(sold.cost_minor, 100, value),
                    scaled(period_days, there_milli, sold.qty_milli)},
                   product.link());
        with_stock += there_milli > 0;
        if (there_milli > 0 && sold.qty_milli == 0) ++idle, idle_minor = capped(Wide(idle_minor) + value);
    }
    report.total("Total", {"valor"});
    report.totals->at(1) = plural(products.size(), "producto", "productos");

    auto warning_of = [](int64_t figure) { return figure > 0 ? optional(KpiTone::warning) : nullopt; };
    report.kpis = {{"Valor del inventario (hoy)", report.sum("valor")},
                   {"Productos con stock", with_stock, count},
                   {"Sin ventas en el período", idle, count, warning_of(idle)},
                   {"Capital inmovilizado", idle_minor, money, warning_of(idle_minor)}};
    report.notes = {
        "Stock y costo son los de hoy; lo vendido, la rotación y los días de inventario usan el período elegido.",
        "La cuenta «Mercaderías» de la contabilidad puede diferir: sube con la factura del proveedor, no al recibir,"
        " y lo vendido antes de llegar salió al costo de ese día."};
}

}  // namespace orvane
