#include "areas/commands.hpp"

#include "areas/payroll/payroll.hpp"

namespace orvane {

vector<Command> payroll_commands() {
    return {
        command("workers", "remuneraciones.ver", list_workers),
        command("save_worker", "remuneraciones.editar", save_worker, "id", "input"),

        command("payroll_indicators", "remuneraciones.ver", payroll_indicators, "period"),
        command("save_payroll_indicators", "remuneraciones.editar", save_payroll_indicators, "period", "indicators",
                "source"),
        command("payroll_settings", "remuneraciones.ver", payroll_settings),
        command("save_payroll_settings", "remuneraciones.editar", save_payroll_settings, "settings"),

        command("payroll", "remuneraciones.ver", payroll_month, "period"),
        command("payslip", "remuneraciones.ver", payslip_of, "workerId", "period"),
        command("payslip_by_id", "remuneraciones.ver", payslip_by_id, "id"),
        command("save_payslip", "remuneraciones.editar", save_payslip, "workerId", "period", "month"),
        command("emit_payslip", "remuneraciones.editar", emit_payslip, "workerId", "period", "payDate"),
        command("void_payslip", "remuneraciones.editar", void_payslip, "id", "reason"),
        command("discard_payslip", "remuneraciones.editar", discard_payslip, "workerId", "period"),

        command("previred", "remuneraciones.ver", previred, "period"),
        command("lre", "remuneraciones.ver", lre_book, "period"),
        command("export_lre", "remuneraciones.ver", export_lre, "period", "path"),
        command("severance", "remuneraciones.ver", severance, "workerId", "form"),
    };
}

}  // namespace orvane
