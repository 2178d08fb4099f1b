#include "areas/business/numbering.hpp"

#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

SequenceRow read_sequence(View& view, const string& doc_type) {
    auto all = sequences(view);
    auto at = std::ranges::find(all, doc_type, &SequenceRow::doc_type);
    if (at == all.end()) not_found("el tipo de documento");
    return *at;
}

string require_prefix(const string& text) {
    string prefix = upper(trim(text));
    auto allowed = [](char byte) { return ('A' <= byte && byte <= 'Z') || is_digit(byte); };
    if (prefix.empty() || prefix.size() > 6 || !std::ranges::all_of(prefix, allowed))
        refuse("el prefijo debe tener de 1 a 6 letras o números, sin tildes");
    return prefix;
}

void check_width(int64_t next_number, int64_t width) {
    if (width < 3 || width > 12) refuse("el largo del número debe estar entre 3 y 12 dígitos");
    if (next_number < 1 || std::to_string(next_number).size() > size_t(width))
        refuse("el siguiente número no cabe en el largo elegido");
}

}  // namespace

vector<SequenceRow> sequences(View& view) {
    // A last used number that is no whole number counts as none.
    return view.rows<SequenceRow>(R"(
        SELECT s.doc_type, t.name, s.prefix, s.next_number, s.width,
               iif(substr(m.value, 1 + (m.value GLOB '[+-]*')) GLOB '*[^0-9]*' OR typeof(m.value + 0) <> 'integer',
                   0, m.value + 0)
        FROM numbering_sequences s JOIN document_types t ON t.code = s.doc_type
        LEFT JOIN app_meta m ON m.key = 'last_used.' || s.doc_type
        WHERE s.branch_id IS NULL ORDER BY t.family, s.doc_type
    )");
}

SequenceRow update_sequence(Change& change, const string& doc_type, const string& prefix_text, int64_t next_number,
                            int64_t width) {
    string prefix = require_prefix(prefix_text);
    check_width(next_number, width);
    SequenceRow before = read_sequence(change, doc_type);
    if (next_number <= before.last_used)
        refuse("el siguiente número debe ser mayor que {}, el último ya usado", before.last_used);
    change.run(
        "UPDATE numbering_sequences SET prefix = ?2, next_number = ?3, width = ?4"
        " WHERE doc_type = ?1 AND branch_id IS NULL",
        doc_type, prefix, next_number, width);
    SequenceRow after = read_sequence(change, doc_type);
    change.audit("numeracion.editar", "numeracion", doc_type, to_json(before), to_json(after));
    return after;
}

}  // namespace orvane
