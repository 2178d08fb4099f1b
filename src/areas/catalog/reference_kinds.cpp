#include "areas/catalog/reference_kinds.hpp"

#include "base/text.hpp"
#include "store/page_table.hpp"

namespace orvane {

const vector<ReferenceKindRow> builtin_reference_kinds = {
    {"801", "Orden de compra"},
    {"HES", "Hoja de entrada de servicio (HES)"},
    {"HEM", "Hoja de entrada de materiales (HEM)"},
    {"802", "Nota de pedido"},
    {"NV", "Nota de venta"},
    {"52", "Guía de despacho"},
    {"803", "Contrato"},
    {"805", "Proceso ChileCompra"},
    {"ML", "Marketplace en línea"},
    {"WEB", "Pedido de internet"},
    {"WSP", "Pedido por mensajería"},
    {"RRSS", "Pedido por redes sociales"},
    {"OTRO", "Otro"},
};
const PageTable reference_kinds_for_page("REFERENCE_KINDS", [] { return builtin_reference_kinds; });

vector<ReferenceKindRow> reference_kind_list(View& view) {
    view.require("ventas.ver");
    auto kinds = builtin_reference_kinds;
    auto own = view.rows<ReferenceKindRow>(
        "SELECT 'C:' || label, label, id FROM reference_kinds WHERE archived_at IS NULL"
        " ORDER BY label COLLATE spanish");
    kinds.insert(kinds.end() - 1, own.begin(), own.end());
    return kinds;
}

vector<ReferenceKindRow> add_reference_kind(Change& change, const string& label) {
    string given = require_text(label, 40, "escribe el nombre del tipo (hasta 40 caracteres)");
    string wanted = normalize_match_text(given);
    for (auto& kind : reference_kind_list(change))
        if (!wanted.empty() && normalize_match_text(kind.label) == wanted) refuse("ese tipo ya existe");
    int64_t id = change.insert("INSERT INTO reference_kinds (label, created_at) VALUES (?1, ?2)", given, change.now);
    change.note("referencia.tipo", "referencia", std::to_string(id), fmt::format("Tipo «{}» agregado", given));
    return reference_kind_list(change);
}

vector<ReferenceKindRow> archive_reference_kind(Change& change, int64_t id) {
    auto archived = change.row<string>(
        "UPDATE reference_kinds SET archived_at = ?2 WHERE id = ?1 AND archived_at IS NULL RETURNING label", id,
        change.now);
    auto label = found(archived, "ese tipo de referencia");
    change.note("referencia.tipo", "referencia", std::to_string(id), fmt::format("Tipo «{}» archivado", label));
    return reference_kind_list(change);
}

}  // namespace orvane
