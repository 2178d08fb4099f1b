#include "areas/commands.hpp"
#include "areas/reports/catalogue.hpp"
#include "areas/reports/dashboard.hpp"
#include "areas/reports/files.hpp"
#include "areas/reports/insights.hpp"

namespace orvane {

vector<Command> reports_commands() {
    return {
        command("dashboard", signed_in, dashboard),
        command("alerts", signed_in, alerts),
        command("alert_settings", signed_in, load_alert_settings),
        command("update_alert_settings", "config.editar", update_alert_settings, "settings"),

        command("report_catalog", "reportes.ver", report_catalog),
        command("report", "reportes.ver", build_report, "params"),
        command("save_report_file", "reportes.exportar", save_report_file, "reportId", "path", "bytes"),

        command("product_insights", "reportes.ver", product_insights, "windowDays", "filter", "stretch"),
        command("product_trend", "ventas.ver", product_trend, "uid"),
        command("customer_insights", "reportes.ver", customer_insights, "filter", "stretch"),
    };
}

}  // namespace orvane
