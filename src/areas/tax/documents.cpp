#include "areas/tax/rcv.hpp"
#include "areas/tax/tax.hpp"
#include "base/date.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

constexpr size_t most_register_bytes = 20'000'000;

struct StoredDocument {
    string period;
    TaxDirection direction;
    TaxOrigin origin;
    uint32_t sii_type;
    optional<string> folio;
    RECORD(period, direction, origin, sii_type, folio)
};

StoredDocument document_to_change(const Change& change, int64_t id) {
    auto row = change.row<StoredDocument>(
        "SELECT period, direction, origin, sii_type, folio FROM tax_documents WHERE id = ?1", id);
    auto document = found(row, "el documento");
    open_month(change, document.period);
    return document;
}

// Its documents go with it; those typed in stay.
void delete_register(Change& change, const string& period, const string& direction) {
    change.run("DELETE FROM tax_documents WHERE period = ?1 AND direction = ?2 AND origin = 'rcv'", period, direction);
    change.run("DELETE FROM tax_import_batches WHERE period = ?1 AND direction = ?2", period, direction);
}

string_view register_name(const string& direction) { return direction == "venta" ? "ventas" : "compras"; }

}  // namespace

F29View add_tax_document(Change& change, const string& month, const TaxDocInput& input) {
    string period = open_month(change, month);
    if (!find_text<TaxDirection>(input.direction) || !within(input.sii_type, 1, 999))
        refuse("revisa el tipo de documento");
    auto kind = find_text<PurchaseKind>(input.purchase_kind.value_or(""));
    if (given(input.purchase_kind) && !kind) refuse("clasificación de compra no válida");
    if (!within(input.doc_count, 1, 1'000'000) || !within_pesos(input.exempt_minor) || !within_pesos(input.net_minor) ||
        !within_pesos(input.tax_minor))
        refuse("revisa la cantidad y los montos");
    if (std::ranges::count(f29_form().credit_notes, input.sii_type) &&
        std::min({input.exempt_minor, input.net_minor, input.tax_minor}) < 0)
        refuse("escribe los montos de la nota de crédito sin signo menos: el F29 ya los resta");
    auto issue_date = optional_date("la fecha", input.issue_date);
    auto folio = optional_text(input.folio, 20, "el folio");
    auto rut = optional_text(input.counterpart_rut, 12, "el RUT");
    auto name = optional_text(input.counterpart_name, 100, "la razón social");
    auto note = optional_text(input.note, 300, "la nota");

    change.run(
        "INSERT INTO tax_documents (period, direction, sii_type, folio, issue_date, counterpart_rut, counterpart_name,"
        " doc_count, exempt_minor, net_minor, tax_minor, total_minor, purchase_kind, not_of_business, origin,"
        " note, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?9 + ?10 + ?11, ?12, ?13, 'manual', ?14, ?15)",
        period, input.direction, input.sii_type, folio, issue_date, rut, name, input.doc_count.value_or(1),
        input.exempt_minor, input.net_minor, input.tax_minor, kind, input.not_of_business, note, change.now);
    change.note("f29.documento", "f29", period, fmt::format("Agregó un documento tipo {} a mano", input.sii_type));
    return f29_view(change, period);
}

F29View delete_tax_document(Change& change, int64_t id) {
    auto document = document_to_change(change, id);
    if (document.origin != TaxOrigin::manual)
        refuse("solo se quitan documentos ingresados a mano; para el registro del SII, vuelve a importarlo");
    change.run("DELETE FROM tax_documents WHERE id = ?1", id);
    change.note("f29.documento_quitar", "f29", document.period,
                fmt::format("Quitó un documento tipo {} ingresado a mano", document.sii_type));
    return f29_view(change, document.period);
}

F29View set_tax_document_kind(Change& change, int64_t id, const string& kind) {
    auto document = document_to_change(change, id);
    if (document.direction != TaxDirection::compra || !find_text<PurchaseKind>(kind)) refuse("clasificación no válida");
    change.run("UPDATE tax_documents SET purchase_kind = ?2 WHERE id = ?1", id, kind);
    change.note("f29.clasificar", "f29", document.period,
                fmt::format("Clasificó la compra folio {} como {}", document.folio.value_or("s/n"), kind));
    return f29_view(change, document.period);
}

RcvImportResult import_rcv(Change& change, const string& month, const string& direction,
                           const optional<string>& file_name, const string& text) {
    string period = open_month(change, month);
    require_choice<TaxDirection>(direction, "indica si es el registro de compras o de ventas");
    if (text.size() > most_register_bytes) refuse("el archivo es demasiado grande");
    auto [rows, skipped] = parse_rcv_csv(text);
    if (rows.empty()) refuse("el archivo no tiene documentos");

    delete_register(change, period, direction);
    int64_t batch_id = change.insert(
        "INSERT INTO tax_import_batches (period, direction, file_name, row_count, imported_by, imported_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
        period, direction, file_name, rows.size(), change.user().id, change.now);
    bool sales = direction == "venta";
    for (auto& row : rows)
        change.run(
            "INSERT INTO tax_documents (period, direction, sii_type, folio, issue_date, counterpart_rut,"
            " counterpart_name, doc_count, exempt_minor, net_minor, tax_minor, tax_non_rec_minor,"
            " common_use_tax_minor, total_minor, purchase_kind, not_of_business, origin, batch_id, created_at)"
            " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, 'rcv', ?17, ?18)",
            period, direction, row.sii_type, row.folio, row.issue_date, row.counterpart_rut, row.counterpart_name,
            row.doc_count, row.exempt_minor, row.net_minor, row.tax_minor, row.tax_non_rec_minor,
            row.common_use_tax_minor, row.total_minor, sales ? nullopt : optional(row.purchase_kind),
            sales && row.not_of_business, batch_id, change.now);
    change.note("f29.importar", "f29", period,
                fmt::format("Importó el registro de {} del SII ({} documentos{})", register_name(direction),
                            rows.size(), file_name ? ", " + *file_name : ""));
    auto other_period =
        std::ranges::count_if(rows, [&](auto& row) { return row.issue_date && !row.issue_date->starts_with(period); });
    return {std::ssize(rows), skipped, other_period, f29_view(change, period)};
}

F29View clear_rcv(Change& change, const string& month, const string& direction) {
    string period = open_month(change, month);
    delete_register(change, period, direction);
    change.note("f29.quitar_registro", "f29", period,
                fmt::format("Quitó el registro de {} importado", register_name(direction)));
    return f29_view(change, period);
}

}  // namespace orvane
