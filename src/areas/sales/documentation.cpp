#include "areas/sales/sales.hpp"
#include "base/date.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

Sale sale_to_document(Change& change, const string& uid) {
    Sale sale = sale_by_uid(change, uid);
    if (!sale.effected()) refuse("solo se documentan ventas efectuadas");
    return sale;
}

void set_documentation(Change& change, const Sale& sale, DocumentationState state) {
    change.run("UPDATE sales SET documentation_state = ?2, updated_at = ?3 WHERE id = ?1", sale.id, state, change.now);
}

}  // namespace

void close_when_done(Change& change, int64_t sale_id) {
    auto closed = change.row<string>(
        "UPDATE sales SET commercial_state = 'cerrada', updated_at = ?2"
        " WHERE id = ?1 AND commercial_state = 'efectuada' AND payment_state = 'pagada'"
        " AND documentation_state <> 'pendiente' RETURNING uid",
        sale_id, change.now);
    if (closed)
        change.note("venta.cerrar", "venta", *closed, "Cerrada automáticamente: pagada y sin documentación pendiente");
}

SaleDetail mark_documented(Change& change, const string& uid, const ExternalRefInput& reference) {
    Sale sale = sale_to_document(change, uid);
    auto doc_kind = optional_text(reference.doc_kind, 60, "el tipo de documento");
    auto number = optional_text(reference.external_number, 40, "el número");
    auto issue_date = optional_date("la fecha del documento", reference.issue_date);
    auto observation = optional_text(reference.observation, 500, "la observación");

    change.run(
        "INSERT INTO external_doc_refs (sale_id, doc_kind, external_number, issue_date, observation,"
        " marked_by, marked_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)"
        " ON CONFLICT(sale_id) DO UPDATE SET doc_kind = excluded.doc_kind, external_number = excluded.external_number,"
        " issue_date = excluded.issue_date, observation = excluded.observation,"
        " marked_by = excluded.marked_by, marked_at = excluded.marked_at",
        sale.id, doc_kind, number, issue_date, observation, change.user().id, change.now);
    set_documentation(change, sale, DocumentationState::documentada);
    string text = "Marcada como documentada";
    if (doc_kind) text += " · " + *doc_kind;
    if (number) text += " Nº " + *number;
    change.note("venta.documentar", "venta", sale.uid, text);
    close_when_done(change, sale.id);
    return sale_detail(change, uid);
}

SaleDetail set_documentation_not_applicable(Change& change, const string& uid) {
    Sale sale = sale_to_document(change, uid);
    set_documentation(change, sale, DocumentationState::no_aplica);
    change.note("venta.no_aplica", "venta", sale.uid, "Documentación tributaria: no aplica");
    close_when_done(change, sale.id);
    return sale_detail(change, uid);
}

}  // namespace orvane
