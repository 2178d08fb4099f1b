// The reports of where the money went: purchases, expenses and imports.
#include "areas/imports/terms.hpp"
#include "areas/reports/catalogue.hpp"
#include "areas/reports/wording.hpp"

namespace orvane {
namespace {

using enum ColumnKind;

struct SupplierPurchases {
    string name;
    optional<string> rut;
    int64_t count, net_minor, exempt_minor, tax_minor, total_minor, owed_minor;
    RECORD(name, rut, count, net_minor, exempt_minor, tax_minor, total_minor, owed_minor)
};

struct CategoryExpenses {
    string name;
    bool fixed;
    int64_t count, net_minor, tax_minor, total_minor;
    RECORD(name, fixed, count, net_minor, tax_minor, total_minor)
};

struct ImportOfPeriod {
    string uid, number, supplier;
    ImportStage stage;
    string date;
    optional<string> eta;
    string currency;
    optional<int64_t> fob_minor;
    int64_t currency_decimals;
    optional<int64_t> landed_clp, units_milli;
    RECORD(uid, number, supplier, stage, date, eta, currency, fob_minor, currency_decimals, landed_clp, units_milli)

    // The column is read as hundredths, also for a currency that has none.
    optional<int64_t> fob_e2() const {
        return fob_minor ? scaled(*fob_minor, 100, power_of_ten(int(currency_decimals))) : nullopt;
    }
    optional<int64_t> unit_clp() const {
        return landed_clp > 0 && units_milli > 0 ? scaled(*landed_clp, 1000, *units_milli) : nullopt;
    }
};

}  // namespace

void purchases_by_supplier(const ReportRequest& request, ReportResult& report) {
    auto suppliers = request.view.rows<SupplierPurchases>(
        "SELECT v.name, v.rut, count(*), sum(c.net_minor), sum(c.exempt_minor), sum(c.tax_minor),"
        " sum(c.total_minor) AS total, sum(c.total_minor - c.paid_minor)"
        " FROM live_purchases c CROSS JOIN suppliers v ON v.id = c.supplier_id"
        " WHERE c.issue_date BETWEEN ?1 AND ?2 GROUP BY v.id ORDER BY total DESC, v.id",
        request.from, request.to);
    report.columns = {{"proveedor", "Proveedor", text}, {"rut", "RUT", rut},          {"docs", "Documentos", count},
                      {"neto", "Neto", money},          {"exento", "Exento", money},  {"iva", "IVA", money},
                      {"total", "Total", money},        {"deuda", "Por pagar", money}};
    for (auto& [name, rut, documents, net, exempt, tax, total, owed] : suppliers)
        report.add({name, rut, documents, net, exempt, tax, total, owed});
    report.total(plural(suppliers.size(), "proveedor", "proveedores"),
                 {"docs", "neto", "exento", "iva", "total", "deuda"});
    report.add_share("total");
    report.kpis = {{"Compras (total)", report.sum("total")},
                   {"IVA crédito", report.sum("iva")},
                   {"Por pagar de estas compras", report.sum("deuda")}};
}

void expenses_by_category(const ReportRequest& request, ReportResult& report) {
    auto categories = request.view.rows<CategoryExpenses>(
        "SELECT k.name, k.behavior = 'fijo', count(*), sum(g.net_minor) AS net, sum(g.tax_minor), sum(g.total_minor)"
        " FROM expenses g CROSS JOIN expense_categories k ON k.id = g.category_id"
        " WHERE g.status = 'registrado' AND g.expense_date BETWEEN ?1 AND ?2 GROUP BY k.id ORDER BY net DESC, k.id",
        request.from, request.to);
    report.columns = {{"categoria", "Categoría", text}, {"tipo", "Tipo", text}, {"cantidad", "Gastos", count},
                      {"neto", "Neto", money},          {"iva", "IVA", money},  {"total", "Total", money}};
    int64_t fixed_minor = 0;
    for (auto& [name, fixed, expenses, net, tax, total] : categories) {
        report.add({name, fixed ? "Fijo" : "Variable", expenses, net, tax, total});
        if (fixed) fixed_minor += net;
    }
    report.total("Total", {"cantidad", "neto", "iva", "total"});
    report.add_share("neto");
    int64_t net = report.sum("neto");
    report.kpis = {{"Gastos netos", net}, {"Fijos", fixed_minor}, {"Variables", net - fixed_minor}};
    report.chart = {0, {3}};
}

void imports_summary(const ReportRequest& request, ReportResult& report) {
    auto imports = request.view.rows<ImportOfPeriod>(
        "SELECT i.uid, i.number, ifnull(v.name, '—'), i.stage,"
        " ifnull(i.purchase_date, date(i.created_at, 'localtime')) AS day,"
        " i.eta, i.currency_code, i.fob_minor, m.decimals, i.landed_total_clp,"
        " (SELECT sum(qty_milli) FROM import_items WHERE import_id = i.id)"
        " FROM imports i JOIN currencies m ON m.code = i.currency_code LEFT JOIN suppliers v ON v.id = i.supplier_id"
        " WHERE i.is_scenario = 0 AND i.stage <> 'anulada' AND day BETWEEN ?1 AND ?2 ORDER BY day DESC, i.number DESC",
        request.from, request.to);
    report.columns = {{"carpeta", "Carpeta", text},
                      {"proveedor", "Proveedor", text},
                      {"etapa", "Etapa", text},
                      {"fecha", "Fecha", date},
                      {"eta", "ETA", date},
                      {"moneda", "Moneda", text},
                      {"fob", "FOB", fx},
                      {"costo", "Costo final (CLP)", money},
                      {"unidades", "Unidades", qty},
                      {"unitario", "Costo por unidad", money}};
    for (auto& folder : imports)
        report.add({folder.number, folder.supplier, import_stage_label(folder.stage), folder.date, folder.eta,
                    folder.currency, folder.fob_e2(), folder.landed_clp, folder.units_milli, folder.unit_clp()},
                   request.costs_visible ? optional("/comex/importacion/" + folder.uid) : nullopt);  // it tells them
    report.total(plural(imports.size(), "carpeta", "carpetas"), {"costo"});
    report.kpis = {{"Carpetas", std::ssize(imports), count}};
    if (!request.costs_visible) return;
    report.kpis.push_back({"Costo final total", report.sum("costo")});
    report.notes = {"El costo final es el último calculado en cada carpeta (estimado hasta que se cierra)."};
}

}  // namespace orvane
