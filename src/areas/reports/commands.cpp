#include "areas/commands.hpp"
#include "areas/reports/catalogue.hpp"
#include "areas/reports/files.hpp"

namespace orvane {

vector<Command> reports_commands() {
    return {

        command("report_catalog", "reportes.ver", report_catalog),
        command("report", "reportes.ver", build_report, "params"),
        command("save_report_file", "reportes.exportar", save_report_file, "reportId", "path", "bytes"),

    };
}

}  // namespace orvane
