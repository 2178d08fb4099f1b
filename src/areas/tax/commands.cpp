#include "areas/commands.hpp"
#include "areas/tax/tax.hpp"

namespace orvane {

vector<Command> tax_commands() {
    return {
        command("tax_profile", "contabilidad.ver", tax_profile),
        command("save_tax_profile", "contabilidad.editar", save_tax_profile, "profile"),
        command("f29", "contabilidad.ver", f29_view, "period"),
        command("save_f29_inputs", "contabilidad.editar", save_f29_inputs, "period", "inputs"),
        command("mark_f29_declared", "contabilidad.editar", mark_f29_declared, "period", "declared77", "declared91",
                "folio"),
        command("reopen_f29", "contabilidad.editar", reopen_f29, "period", "reason"),
        command("add_tax_document", "contabilidad.editar", add_tax_document, "period", "input"),
        command("delete_tax_document", "contabilidad.editar", delete_tax_document, "id"),
        command("set_tax_document_kind", "contabilidad.editar", set_tax_document_kind, "id", "kind"),
        command("import_rcv", "contabilidad.editar", import_rcv, "period", "direction", "fileName", "text"),
        command("clear_rcv", "contabilidad.editar", clear_rcv, "period", "direction"),
        command("f22", "contabilidad.ver", f22_view, "year"),
        command("save_f22_inputs", "contabilidad.editar", save_f22_inputs, "year", "inputs"),
    };
}

}  // namespace orvane
