// Where an import stands and when it will arrive. The database logs every change of either; we add who and why.
#include "areas/imports/imports.hpp"
#include "base/date.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

using enum ImportStage;

ImportStage settable_stage(string_view text) {
    auto stage = require_choice<ImportStage>(text, "etapa no válida");
    if (stage == recibida) refuse("para pasar a Recibida, registra la recepción de la mercadería");
    if (stage == cerrada) refuse("usa “Cerrar importación” para fijar el costo final");
    if (stage == anulada) refuse("usa “Anular” e indica el motivo");
    return stage;
}

void save_estimate(Change& change, const ImportDetail& import) {
    change.run("UPDATE imports SET estimated_landed_clp = ?2, estimated_at = ?3 WHERE id = ?1", import.header.id,
               import.calc.landed_clp, change.now);
    for (size_t i = 0; auto& item : import.items)
        change.run("UPDATE import_items SET estimated_unit_cost_e4 = ?2 WHERE id = ?1", item.id,
                   import.calc.items[i++].unit_cost_e4);
}

}  // namespace

void set_stage(Change& change, int64_t import_id, ImportStage stage, const optional<string>& note) {
    change.run("UPDATE imports SET stage = ?2 WHERE id = ?1", import_id, stage);
    change.run(
        "UPDATE import_stage_history SET changed_at = ?2, changed_by = ?3, note = ?4"
        " WHERE id = (SELECT max(id) FROM import_stage_history WHERE import_id = ?1)",
        import_id, change.now, change.user().id, note);
}

bool set_eta(Change& change, int64_t import_id, const string& eta, const optional<string>& reason) {
    if (!change.run("UPDATE imports SET eta = ?2 WHERE id = ?1 AND eta IS NOT ?2", import_id, eta)) return false;
    change.run(
        "UPDATE eta_changes SET changed_at = ?2, changed_by = ?3, reason = ?4"
        " WHERE id = (SELECT max(id) FROM eta_changes WHERE import_id = ?1)",
        import_id, change.now, change.user().id, reason);
    return true;
}

ImportDetail set_import_stage(Change& change, const string& uid, const string& wanted,
                              const optional<string>& typed_note) {
    ImportStage stage = settable_stage(wanted);
    ImportDetail import = load_import(change, uid);
    const ImportHeader& header = import.header;
    if (!header.on_its_way())
        refuse("la importación está {}: ya no cambia de etapa", lower(import_stage_label(header.stage)));
    if (import.has_received()) refuse("ya se recibió mercadería: completa la recepción");
    if (stage == header.stage) return import_detail(change, uid);
    bool confirms = header.stage == cotizacion;
    if (confirms && !header.pesos_e6()) refuse("indica el tipo de cambio antes de confirmar la importación");

    auto note = optional_text(typed_note, 500, "la nota");
    set_stage(change, header.id, stage, note);
    if (auto& date = import_stages()[size_t(stage)].date)
        change.run(fmt::format("UPDATE imports SET {0} = ifnull({0}, ?2) WHERE id = ?1", *date), header.id,
                   change.today);
    string text = "Etapa: " + import_stage_label(stage) + (note ? " · " + *note : "");
    if (confirms && !header.estimated_landed_clp) {
        save_estimate(change, import);
        text += " · se guardó el costo estimado para compararlo al cerrar";
    }
    change.note("importacion.etapa", "importacion", uid, text);
    return import_detail(change, uid);
}

ImportDetail change_import_eta(Change& change, const string& uid, const string& typed_eta,
                               const optional<string>& typed_reason) {
    ImportHeader header = load_import(change, uid).header;
    if (!header.on_its_way()) refuse("la mercadería ya llegó: la ETA no cambia");
    string eta = require_date("la nueva fecha de llegada", typed_eta);
    auto reason = optional_text(typed_reason, 500, "el motivo");
    if (header.eta && !reason) refuse("indica por qué cambió la fecha de llegada (queda en el historial)");
    if (set_eta(change, header.id, eta, reason))
        change.note("importacion.eta", "importacion", uid,
                    header.eta ? fmt::format("ETA cambió de {} a {}: {}", *header.eta, eta, *reason) : "ETA: " + eta);
    return import_detail(change, uid);
}

}  // namespace orvane
