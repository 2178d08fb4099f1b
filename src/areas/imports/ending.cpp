// How an import ends: its goods arrive, in parts if need be, and it is closed; or it is voided before any did.
#include "areas/imports/imports.hpp"
#include "areas/purchases/purchases.hpp"
#include "base/date.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

using enum ImportStage;

void require_receivable(const ImportDetail& import) {
    if (import.header.stage == cotizacion) refuse("confirma la importación (pásala a Ordenada) antes de recibir");
    if (!import.receivable) refuse("no hay mercadería pendiente de recibir");
    if (!import.header.supplier_id) refuse("indica el proveedor de la importación antes de recibir");
    if (!import.header.pesos_e6()) refuse("indica el tipo de cambio antes de recibir");
}

// What the user says arrived of this line; all that is pending when he names no line at all.
int64_t arriving_milli(const ImportLine& item, const vector<ImportReceiveLine>& lines) {
    if (lines.empty() || !item.product_id) return item.pending_milli();
    auto line = std::ranges::find(lines, item.id, &ImportReceiveLine::item_id);
    if (line == lines.end()) return 0;
    if (line->qty_milli < 0 || line->qty_milli > item.pending_milli())
        refuse("{}: puedes recibir hasta lo pendiente", item.description);
    return line->qty_milli;
}

void save_landed_costs(Change& change, const ImportDetail& import) {
    change.run("UPDATE imports SET fob_minor = ?2, landed_total_clp = ?3 WHERE id = ?1", import.header.id,
               import.calc.fob_minor, import.calc.landed_clp);
    for (size_t i = 0; auto& item : import.items)
        change.run("UPDATE import_items SET landed_unit_cost_e4 = ?2 WHERE id = ?1", item.id,
                   import.calc.items[i++].unit_cost_e4);
}

}  // namespace

ImportDetail receive_import(Change& change, const string& uid, const vector<ImportReceiveLine>& lines,
                            const string& typed_date) {
    ImportDetail import = load_import(change, uid);
    int64_t id = import.header.id;
    require_receivable(import);
    string date = require_date("la fecha de recepción", typed_date);

    vector<ReceivedLine> goods;
    bool anything = false, complete = true;
    for (size_t i = 0; auto& item : import.items) {
        int64_t qty_milli = arriving_milli(item, lines), unit_cost_e4 = import.calc.items[i++].unit_cost_e4;
        complete &= qty_milli == item.pending_milli();
        if (qty_milli == 0) continue;
        anything = true;
        change.run("UPDATE import_items SET received_milli = received_milli + ?2 WHERE id = ?1", item.id, qty_milli);
        if (item.stocked) goods.push_back({*item.product_id, qty_milli, unit_cost_e4, item.id});
    }
    if (!anything) refuse("indica qué cantidades llegaron");

    Receipt receipt = receive_goods(change, {*import.header.supplier_id, nullopt, id}, date, goods);
    link_documents(change, {"REC", receipt.id}, {"IMP", id}, "recibe");
    save_landed_costs(change, import);
    if (complete) {
        set_stage(change, id, recibida, receipt.number);
        change.run("UPDATE imports SET reception_date = ?2 WHERE id = ?1", id, date);
    }
    change.note("importacion.recibir", "importacion", uid,
                fmt::format("{} ({}): stock y costo promedio actualizados al costo puesto en bodega{}",
                            complete ? "Mercadería recibida completa" : "Recepción parcial", receipt.number,
                            import.has_estimates ? " · incluye costos estimados" : ""));
    return import_detail(change, uid);
}

// The stock keeps the cost at which it entered.
ImportDetail close_import(Change& change, const string& uid) {
    ImportDetail import = load_import(change, uid);
    if (import.header.stage != recibida) refuse("solo se cierra una importación recibida completa");
    if (import.has_estimates) refuse("quedan costos estimados: quítalos y agrega los reales antes de cerrar");
    save_landed_costs(change, import);
    set_stage(change, import.header.id, cerrada);
    string text = "Cerrada: costo final " + format_pesos(import.calc.landed_clp);
    if (auto estimate = import.header.estimated_landed_clp) {
        int64_t more = import.calc.landed_clp - *estimate;
        text += fmt::format(" · estimado {} · diferencia {}{}", format_pesos(*estimate), more < 0 ? "" : "+",
                            format_pesos(more));
    }
    change.note("importacion.cerrar", "importacion", uid, text);
    return import_detail(change, uid);
}

ImportDetail void_import(Change& change, const string& uid, const string& typed_reason) {
    string reason = require_void_reason(typed_reason);
    ImportDetail import = load_import(change, uid);
    if (import.header.stage == anulada) refuse("la importación ya está anulada");
    if (import.has_received())
        refuse("ya se recibió mercadería: no se puede anular (corrige con un ajuste de inventario)");
    int64_t payments = 0;
    for (auto& cost : import.costs)
        if (cost.counts() && !cost.is_estimate)
            payments += void_import_cost(change, cost, "Importación anulada: " + reason);
    change.run("UPDATE imports SET void_reason = ?2 WHERE id = ?1", import.header.id, reason);
    set_stage(change, import.header.id, anulada, reason);
    change.note("importacion.anular", "importacion", uid,
                "Anulada: " + reason + (payments ? " · los pagos de sus costos se anularon" : ""), reason);
    return import_detail(change, uid);
}

}  // namespace orvane
