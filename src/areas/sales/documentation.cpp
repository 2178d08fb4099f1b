#include "areas/business/profile.hpp"
#include "areas/sales/sales.hpp"
#include "base/date.hpp"
#include "base/seen.hpp"
#include "base/text.hpp"
#include "store/words.hpp"

namespace orvane {
namespace {

Sale sale_to_document(Change& change, const string& uid) {
    Sale sale = sale_by_uid(change, uid);
    if (!sale.effected()) refuse("solo se documentan ventas efectuadas: {}", state_told(change, sale));
    return sale;
}

// Only the user can tell whether one document covers two sales, or he mistyped its number.
void require_unused(const View& view, const Sale& sale, const optional<string>& doc_kind,
                    const optional<string>& number) {
    auto other = view.row<string>(
        "SELECT s.number || ifnull(' · ' || c.name, '') FROM external_doc_refs x JOIN sales s ON s.id = x.sale_id"
        " LEFT JOIN customers c ON c.id = s.customer_id"
        " WHERE ltrim(x.external_number, '0') = ltrim(?1, '0') AND x.doc_kind IS ?2 AND s.id <> ?3"
        " AND s.documentation_state = 'documentada' AND s.commercial_state <> 'anulada' ORDER BY s.id DESC",
        number, doc_kind, sale.id);
    if (other)
        throw Error("por_confirmar",
                    fmt::format("ya anotaste «{}{}» en {}", doc_kind ? *doc_kind + " " : "", *number, *other));
}

void set_documentation(Change& change, int64_t sale_id, DocumentationState state) {
    change.run("UPDATE sales SET documentation_state = ?2, updated_at = ?3 WHERE id = ?1", sale_id, state, change.now);
}

void document(Change& change, int64_t sale_id, const string& uid, const ExternalRefInput& reference) {
    auto& [doc_kind, number, issue_date, observation, shared] = reference;
    change.run(
        "INSERT INTO external_doc_refs (sale_id, doc_kind, external_number, issue_date, observation,"
        " marked_by, marked_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)"
        " ON CONFLICT(sale_id) DO UPDATE SET doc_kind = excluded.doc_kind, external_number = excluded.external_number,"
        " issue_date = excluded.issue_date, observation = excluded.observation,"
        " marked_by = excluded.marked_by, marked_at = excluded.marked_at",
        sale_id, doc_kind, number, issue_date, observation, change.user().id, change.now);
    set_documentation(change, sale_id, DocumentationState::documentada);
    string text = "Marcada como documentada";
    if (doc_kind) text += " · " + *doc_kind;
    if (number) text += " Nº " + *number;
    change.note("venta.documentar", "venta", uid, text);
    close_when_done(change, sale_id);
}

// Of the days ?1 to ?2.
constexpr const char* undocumented =
    " FROM counted_sales s LEFT JOIN customers c ON c.id = s.customer_id"
    " WHERE s.documentation_state = 'pendiente' AND s.issue_date BETWEEN ?1 AND ?2";

struct SaleWithBoleta {
    int64_t id;
    string uid, issue_date;
    bool taxed;
    RECORD(id, uid, issue_date, taxed)
};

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
    if (hides_vat(doc_kind.value_or(""), sale.tax_minor))
        refuse("esta venta tiene IVA y un documento exento no lo lleva: elige «Factura» o «Boleta»");
    auto number = optional_text(reference.external_number, 40, "el número");
    auto issue_date = optional_date("la fecha del documento", reference.issue_date);
    auto observation = optional_text(reference.observation, 500, "la observación");

    if (!reference.shared) require_unused(change, sale, doc_kind, number);
    document(change, sale.id, sale.uid, {doc_kind, number, issue_date, observation});
    return sale_detail(change, uid);
}

PendingBoletas boletas_to_document(View& view, const optional<string>& first, const optional<string>& last) {
    return *view.row<PendingBoletas>(
        fmt::format("SELECT min(issue_date) FILTER (WHERE NOT invoiced), max(issue_date) FILTER (WHERE NOT invoiced),"
                    " count(*) FILTER (WHERE NOT invoiced), ifnull(sum(total_minor) FILTER (WHERE NOT invoiced), 0),"
                    " ifnull(sum(tax_minor) FILTER (WHERE NOT invoiced), 0), count(*) FILTER (WHERE invoiced)"
                    " FROM (SELECT s.issue_date, s.total_minor, s.tax_minor, " WANTS_INVOICE " AS invoiced{})",
                    undocumented),
        first.value_or("0000-01-01"), last.value_or("9999-12-31"));
}

void document_boletas(Change& change, const string& first, const string& last, int64_t seen_minor) {
    require_seen("el total de estas ventas", boletas_to_document(change, first, last).total_minor, seen_minor,
                 format_pesos);
    // Goods that bear VAT but were sold without any had a boleta with it.
    for (auto& [id, uid, day, taxed] :
         change.rows<SaleWithBoleta>(fmt::format("SELECT s.id, s.uid, s.issue_date, s.tax_minor > 0 OR (?3 AND EXISTS"
                                                 " (SELECT 1 FROM sale_items WHERE sale_id = s.id AND taxable = 1)){}"
                                                 " AND NOT " WANTS_INVOICE " ORDER BY s.issue_date, s.id",
                                                 undocumented),
                                     first, last, calculates_vat(change)))
        document(change, id, uid, {taxed ? "Boleta" : "Boleta exenta", {}, day, {}});
}

SaleDetail set_documentation_not_applicable(Change& change, const string& uid) {
    Sale sale = sale_to_document(change, uid);
    set_documentation(change, sale.id, DocumentationState::no_aplica);
    change.note("venta.no_aplica", "venta", sale.uid, "Documentación tributaria: no aplica");
    close_when_done(change, sale.id);
    return sale_detail(change, uid);
}

}  // namespace orvane
