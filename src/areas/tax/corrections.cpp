// What was voided after the F29 of its month had been declared with it. Its document stays in that month, also when
// another record of another day has it today, and when the month is reopened and declared anew. While the declaration
// stands, only what changed in the document's VAT matters.
#include "areas/imports/worth.hpp"
#include "areas/tax/tax.hpp"
#include "base/month.hpp"
#include "base/text.hpp"
#include "store/words.hpp"

#include <array>
#include <ranges>
#include <set>

namespace orvane {
namespace {

using enum TaxDirection;

struct CorrectionRow {
    TaxDirection direction;
    string period, document, kind, voided_on, was;
    int64_t was_minor;
    optional<string> now, now_period;  // by its own day
    int64_t now_minor;
    bool stands;  // the declaration that has the voided one
    RECORD(direction, period, document, kind, voided_on, was, was_minor, now, now_period, now_minor, stands)
};

struct OwnPurchase {
    string period, kind, folio, rut;
    int64_t exempt_minor, tax_minor;
    RECORD(period, kind, folio, rut, exempt_minor, tax_minor)
};

// Every declaration with the next one of its month.
constexpr const char* declarations =
    "(SELECT *, next_at = 'none' AND period IN (SELECT period FROM f29_periods WHERE status = 'declarado') AS stands"
    " FROM (SELECT period, declared_at, lead(declared_at, 1, 'none') OVER (PARTITION BY period ORDER BY id) AS next_at"
    "  FROM f29_declarations))";

// A voided purchase has given its folio free, and is known by it all the same.
constexpr const char* purchases =
    "(SELECT *, substr(issue_date, 1, 7) AS period,"
    "  replace(supplier_doc_number, ' (anulado ' || number || ')', '') AS folio,"
    "  (SELECT min(ts_utc) FROM audit_log"
    "    WHERE entity = 'compra' AND entity_id = purchases.uid AND action = 'compra.anular') AS voided_at"
    " FROM purchases WHERE currency_code = 'CLP')";

// The same document has the same party, kind and number, or was noted in the place of the voided one, whose number may
// have been the mistake. What has no number is known by its day: an expense by its amounts too. One sale's document may
// stand for another, so only what was documented after the sale was voided counts.
constexpr const char* select_corrections =
    R"sql(WITH declared AS MATERIALIZED {declarations}
SELECT 'compra', v.period, v.supplier_id || ' ' || coalesce(ltrim(v.folio, '0'), v.issue_date),
 ifnull(v.supplier_doc_kind, ''), date(v.voided_at, 'localtime'), v.number, v.tax_minor, n.number,
 substr(n.issue_date, 1, 7), ifnull(n.tax_minor, 0), f.stands
 FROM {purchases} v JOIN declared f ON f.period = v.period AND f.declared_at BETWEEN v.created_at AND v.voided_at
  AND v.voided_at < f.next_at
 LEFT JOIN purchases n ON n.id IN (
  WITH RECURSIVE anew (id) AS (SELECT v.id UNION SELECT l.source_id FROM anew CROSS JOIN document_links l
   ON l.target_type = 'COM' AND l.target_id = anew.id AND +l.source_type = 'COM')
  SELECT s.id FROM anew CROSS JOIN purchases s ON s.id = anew.id WHERE s.status = 'registrada' UNION ALL
  SELECT id FROM purchases s WHERE s.status = 'registrada' AND s.supplier_id = v.supplier_id
   AND s.supplier_doc_kind IS v.supplier_doc_kind
   AND (ltrim(s.supplier_doc_number, '0') = ltrim(v.folio, '0') OR v.folio IS NULL
    AND s.supplier_doc_number IS NULL AND s.issue_date = v.issue_date AND s.created_at > f.declared_at))
 WHERE v.status = 'anulada' AND v.issue_date >= ?1
  AND v.period NOT IN (SELECT period FROM tax_import_batches WHERE direction = 'compra')
UNION ALL
SELECT 'compra', f.period, concat_ws(' ', v.expense_date, v.supplier_id, v.tax_minor, v.total_minor), 'factura',
 date(v.voided_at, 'localtime'), v.number, v.tax_minor, n.number, f.period, ifnull(n.tax_minor, 0), f.stands
 FROM (SELECT *, (SELECT min(ts_utc) FROM audit_log
   WHERE entity = 'gasto' AND entity_id = expenses.uid AND action = 'gasto.anular') AS voided_at FROM expenses) v
 JOIN declared f ON f.period = substr(v.expense_date, 1, 7) AND f.declared_at BETWEEN v.created_at AND v.voided_at
  AND v.voided_at < f.next_at
 LEFT JOIN expenses n ON n.status = 'registrado' AND n.expense_date = v.expense_date
  AND n.supplier_id IS v.supplier_id AND n.tax_minor = v.tax_minor AND n.total_minor = v.total_minor
  AND n.created_at > f.declared_at
 WHERE v.status = 'anulado' AND v.expense_date >= ?1 AND v.tax_minor > 0 AND v.currency_code = 'CLP'
  AND f.period NOT IN (SELECT period FROM tax_import_batches WHERE direction = 'compra')
UNION ALL
SELECT 'venta', f.period, ltrim(y.external_number, '0'), ifnull(y.doc_kind, ''), date(v.updated_at, 'localtime'),
 v.number, v.tax_minor, n.number, substr(coalesce(x.issue_date, n.issue_date), 1, 7), n.tax_minor, f.stands
 FROM sales v JOIN external_doc_refs y ON y.sale_id = v.id
 JOIN declared f ON f.period = substr(coalesce(y.issue_date, v.issue_date), 1, 7)
  AND f.declared_at BETWEEN y.marked_at AND v.updated_at AND v.updated_at < f.next_at
 JOIN external_doc_refs x ON ltrim(x.external_number, '0') = ltrim(y.external_number, '0')
  AND x.doc_kind IS y.doc_kind AND x.marked_at >= v.updated_at
 JOIN counted_sales n ON n.id = x.sale_id AND n.documentation_state = 'documentada'
 WHERE v.commercial_state = 'anulada' AND v.documentation_state = 'documentada' AND v.updated_at >= ?1
  AND f.period NOT IN (SELECT period FROM tax_import_batches WHERE direction = 'venta'))sql";

struct Noted {
    string period;  // by its own day
    int64_t tax_minor;
};

// A document whose records were voided since, and those that have it today, with their VAT by number. Once its month is
// reopened or declared anew, nothing was.
struct Correction {
    TaxDirection direction;
    string period, voided_on;
    map<string, int64_t> was;
    map<string, Noted> now;

    bool is_gone() const { return now.empty(); }
    Wide change() const {
        Wide tax = 0;
        for (auto& [number, noted] : now) tax += noted.tax_minor;
        for (auto& [number, tax_minor] : was) tax -= tax_minor;
        return tax;
    }
};

// Those that this month's F29 may have to know: of older ones none can be rectified any more.
vector<Correction> corrections_of(const View& view, const string& period) {
    const string since = add_months(period, -36) + "-01";
    map<std::array<string, 4>, Correction> documents;
    for (auto& row : view.rows<CorrectionRow>(
             fmt::format(select_corrections, fmt::arg("declarations", declarations), fmt::arg("purchases", purchases)),
             since)) {
        auto type = sii_type_of(row.kind, 1, 0);
        bool bears_vat = type && !std::ranges::count(f29_form().credit_notes, *type) &&
                         (row.direction == venta || !is_boleta(row.kind));
        if (!bears_vat) continue;
        auto& one = documents[{row.period, string(text_of(row.direction)), row.kind, row.document}];
        one.direction = row.direction, one.period = row.period;
        one.voided_on = std::max(one.voided_on, row.voided_on);
        if (row.stands) one.was[row.was] = row.was_minor;
        if (row.now) one.now[*row.now] = {*row.now_period, row.now_minor};
    }
    vector<Correction> all;
    map<string, string> months;  // what was noted anew more than once stays in the first
    for (auto& [document, one] : documents)
        if (std::ranges::all_of(one.now, [&](auto& noted) {
                return months.try_emplace(noted.first, one.period).first->second == one.period;
            }))
            all.push_back(std::move(one));
    return all;
}

struct ImportCorrectionRow {
    string period, import_number, voided_on;
    int64_t was_id;
    optional<int64_t> now_id;
    bool stands;
    RECORD(period, import_number, voided_on, was_id, now_id, stands)
};

// The VAT of an import that was voided, with what was noted anew for the same document, or in the same month when its
// number was the mistake.
vector<ImportCorrectionRow> corrected_import_vat(const View& view, const string& period) {
    return view.rows<ImportCorrectionRow>(
        fmt::format("SELECT f.period, i.number, date(v.voided_at, 'localtime'), v.id, n.id, f.stands"
                    " FROM import_costs v JOIN imports i ON i.id = v.import_id"
                    " JOIN {} f ON f.period = substr(ifnull(v.cost_date, date(v.created_at, 'localtime')), 1, 7)"
                    "  AND f.declared_at BETWEEN v.created_at AND v.voided_at AND v.voided_at < f.next_at"
                    " LEFT JOIN import_taxes n ON n.import_id = v.import_id AND n.kind = v.kind AND n.recoverable_tax"
                    "  AND NOT n.is_estimate AND n.created_at >= f.declared_at"
                    "  AND (ltrim(n.document_ref, '0') = ltrim(v.document_ref, '0') OR substr(n.day, 1, 7) = f.period)"
                    " WHERE v.voided_at >= ?1 AND v.recoverable_tax AND NOT v.is_estimate"
                    "  AND f.period NOT IN (SELECT period FROM tax_import_batches WHERE direction = 'compra')"
                    " ORDER BY f.period, v.id",
                    declarations),
        add_months(period, -36) + "-01");
}

void add_import_corrections(const View& view, const string& period, vector<Correction>& all) {
    map<std::pair<string, string>, Correction> imports;
    std::set<int64_t> counted;
    for (auto& row : corrected_import_vat(view, period)) {
        auto& one = imports[{row.period, row.import_number}];
        one.direction = compra, one.period = row.period;
        one.voided_on = std::max(one.voided_on, row.voided_on);
        if (row.stands && counted.insert(row.was_id).second)
            one.was["costos de " + row.import_number] += import_cost_clp(view, row.was_id);
        if (row.now_id && counted.insert(*row.now_id).second)
            one.now[row.import_number].tax_minor += import_cost_clp(view, *row.now_id);
    }
    for (auto& [import, one] : imports) all.push_back(std::move(one));
}

// Typed into an F29, in a register, or noted as a purchase.
bool has_credit_note(const View& view, const Correction& voided) {
    return view
        .row<int64_t>(
            "SELECT 1 FROM tax_documents WHERE direction = ?4 AND sii_type = 61 AND tax_minor = ?1"
            " AND period >= ?2 UNION ALL"
            " SELECT 1 FROM counted_purchases WHERE ?4 = 'compra' AND tax_minor = ?1 AND substr(issue_date, 1, 7) >= ?2"
            " AND finds('credito', supplier_doc_kind)"
            " AND supplier_id = (SELECT supplier_id FROM purchases WHERE number = ?3)",
            capped(-voided.change()), voided.period, voided.was.begin()->first, voided.direction)
        .has_value();
}

// Its line stands among those of its own day.
optional<F29DocView> line_dated_elsewhere(const View& view, TaxDirection direction, const string& period,
                                          const string& number) {
    F29View there{.period = period};
    direction == venta ? add_own_sales(view, there) : add_own_purchases(view, there);
    auto line = std::ranges::find(there.docs, optional(number), &F29DocView::reference);
    return line == there.docs.end() ? nullopt : optional(*line);
}

}  // namespace

map<int64_t, DeclaredIn> declared_import_vat(const View& view, const string& period) {
    map<int64_t, DeclaredIn> declared;
    for (auto& row : corrected_import_vat(view, period))
        if (row.now_id) declared.try_emplace(*row.now_id, row.period).first->second.stands |= row.stands;
    return declared;
}

void tell_counted_elsewhere(F29View& month, map<string, vector<string>> numbers_by_period) {
    for (auto& [period, numbers] : numbers_by_period) {
        std::ranges::sort(numbers);
        month.checks.push_back({nullopt, NoteSeverity::aviso,
                                fmt::format("El F29 de {} ya tiene el documento de {}: cuenta solo allá.",
                                            month_name(period), some_of(numbers))});
    }
}

void count_corrected_once(const View& view, F29View& month) {
    map<string, vector<string>> elsewhere;
    for (auto& one : corrections_of(view, month.period))
        for (auto& [number, noted] : one.now) {
            auto line = std::ranges::find(month.docs, optional(number), &F29DocView::reference);
            if (one.period == month.period) {
                if (noted.period != month.period)
                    if (auto own = line_dated_elsewhere(view, one.direction, noted.period, number);
                        own && std::ranges::none_of(month.docs, [&](auto& doc) { return is_same_document(doc, *own); }))
                        line = month.docs.insert(month.docs.end(), *own);
                if (line != month.docs.end() && !one.was.empty()) line->noted_at.reset();
                continue;
            }
            if (line == month.docs.end()) continue;
            month.docs.erase(line);
            elsewhere[one.period].push_back(number);
        }
    tell_counted_elsewhere(month, std::move(elsewhere));
}

namespace {

struct Sum {
    vector<string> numbers;
    Wide change = 0;
};

// Of each month and side that was declared with other figures, apart for what is gone. No credit note makes up for it.
map<std::tuple<string, TaxDirection, bool>, Sum> uncorrected(const View& view, const string& period,
                                                             const auto& is_told) {
    map<std::tuple<string, TaxDirection, bool>, Sum> sums;
    auto corrections = corrections_of(view, period);
    add_import_corrections(view, period, corrections);
    for (auto& one : corrections) {
        if (!is_told(one) || one.was.empty() || one.change() == 0 || has_credit_note(view, one)) continue;
        auto& sum = sums[{one.period, one.direction, one.is_gone()}];
        if (one.is_gone()) std::ranges::copy(std::views::keys(one.was), std::back_inserter(sum.numbers));
        else std::ranges::copy(std::views::keys(one.now), std::back_inserter(sum.numbers));
        sum.change += one.change();
    }
    std::erase_if(sums, [](auto& one) { return one.second.change == 0; });
    return sums;
}

}  // namespace

vector<string> months_to_correct(const View& view) {
    const auto lacking = months_lacking_sales(view);
    std::set<string> months(lacking.begin(), lacking.end());
    for (auto& [which, sum] : uncorrected(view, period_of(view.today), [](auto&) { return true; }))
        months.insert(get<0>(which));
    return {months.begin(), months.end()};
}

void check_corrections(const View& view, F29View& month) {
    auto sums = uncorrected(view, month.period, [&](auto& one) {
        return month.declared ? one.period == month.period
                              : one.period < month.period && one.voided_on >= period_bounds(month.period).first;
    });
    for (auto& [which, sum] : sums) {
        auto& [period, direction, is_gone] = which;
        std::ranges::sort(sum.numbers);
        string numbers = some_of(sum.numbers), name = month_name(period),
               pesos = format_pesos(capped(sum.change < 0 ? -sum.change : sum.change));
        string anew = fmt::format("rectifica el de {} en sii.cl y reábrelo aquí.", name);
        string corrected = fmt::format("Corregiste {} después de declarar {}, y su IVA {} {}", numbers, name,
                                       sum.change > 0 ? "subió" : "bajó", pesos);
        month.checks.push_back(
            {nullopt, NoteSeverity::aviso,
             is_gone ? fmt::format("Anulaste {}, con {} de IVA que ya usaste en el F29 de {}. Si el proveedor anuló su"
                                   " documento, su nota de crédito (tipo 61) va en el F29 del mes en que la recibas;"
                                   " si estaba mal anotado, {}",
                                   numbers, pesos, name, anew)
             : sum.change < 0
                 ? fmt::format("{}. Si fue por una nota de crédito (tipo 61), basta con que esté en el F29 de su mes;"
                               " si estaba mal anotado, {}",
                               corrected, anew)
                 : fmt::format("{}: {}. Rectifica ese F29 en sii.cl y reábrelo aquí.", corrected,
                               direction == compra ? "es crédito que aún no usas" : "falta declararlo")});
    }
}

vector<KnownDocument> own_purchases_before(const View& view, const string& period) {
    vector<KnownDocument> known;
    for (auto& own : view.rows<OwnPurchase>(
             fmt::format("SELECT p.period, ifnull(p.supplier_doc_kind, ''), p.folio, s.rut, p.exempt_minor, p.tax_minor"
                         " FROM {} p JOIN suppliers s ON s.id = p.supplier_id"
                         " LEFT JOIN f29_periods f ON f.period = p.period AND f.status = 'declarado'"
                         " WHERE p.issue_date < ?1 AND p.folio IS NOT NULL AND s.rut IS NOT NULL"
                         " AND p.created_at <= ifnull(f.declared_at, p.created_at)"
                         " AND (p.status = 'registrada' OR p.status = 'anulada' AND p.voided_at >= f.declared_at)"
                         " AND p.period NOT IN (SELECT period FROM tax_import_batches WHERE direction = 'compra')",
                         purchases),
             period_bounds(period).first))
        if (auto type = sii_type_of(own.kind, own.tax_minor, own.exempt_minor))
            known.emplace_back(own.period, *type, own.folio, own.rut);
    return known;
}

}  // namespace orvane
