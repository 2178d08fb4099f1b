#include "areas/sales/sales.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

vector<LinkedDoc> chain_of(const SaleDetail& sale) {
    vector<LinkedDoc> chain;
    if (sale.quote_number) chain.push_back({*sale.quote_number, "COT", sale.quote_uid, "Cotización"});
    chain.push_back({sale.head.number, sale.head.doc_type, sale.head.uid,
                     sale.head.doc_type == "FV" ? "Factura interna" : "Venta"});
    for (auto& payment : sale.payments) chain.push_back({payment.number, "PAG", {}, "Pago · " + payment.method});
    if (sale.external_ref) {
        vector<string> parts;
        if (auto& kind = sale.external_ref->doc_kind) parts.push_back(*kind);
        if (auto& number = sale.external_ref->external_number) parts.push_back("Nº " + *number);
        chain.push_back({parts.empty() ? "Documentada" : join(parts, " "), "REF", {}, "Referencia externa"});
    }
    return chain;
}

// The sales of a view, `s`. One that the page does not know is all but the voided ones.
string_view sales_of(string_view view) {
    if (view == "por_cobrar") return " FROM live_sales s WHERE s.payment_state <> 'pagada'";
    if (view == "pendientes_doc")
        return " FROM sales s WHERE s.documentation_state = 'pendiente' AND s.commercial_state <> 'anulada'";
    if (view == "borradores") return " FROM sales s WHERE s.commercial_state IN ('borrador', 'cotizada', 'aceptada')";
    if (view == "anuladas") return " FROM sales s WHERE s.commercial_state = 'anulada'";
    return " FROM sales s WHERE s.commercial_state <> 'anulada'";
}

// Those that hold what is typed, ?1.
string such_sales(const SaleFilter& filter) {
    string sql(sales_of(filter.view.value_or("")));
    if (trim(filter.query.value_or("")).empty()) return sql + " AND ?1 IS NOT NULL";
    return sql +
           " AND (finds(?1, s.number) OR s.customer_id IN (SELECT id FROM customers WHERE finds(?1, name))"
           "      OR (s.customer_id IS NULL AND finds(?1, 'Cliente ocasional')))";
}

}  // namespace

Sale sale_by_uid(const View& view, const string& uid) {
    auto sale = view.row<Sale>(
        "SELECT id, uid, doc_type, number, customer_id, warehouse_id, issue_date, commercial_state, payment_state,"
        " documentation_state, total_minor, paid_minor, terms_json FROM sales WHERE uid = ?1",
        uid);
    return found(sale, "esa venta");
}

SaleDetail sale_detail(View& view, const string& uid) {
    bool costs = view.require("ventas.ver").can("costos.ver");
    auto row = view.row<SaleDetail>(
        "SELECT s.id, " SALE_ROW_COLUMNS
        ", c.uid, c.rut, s.net_minor, s.exempt_minor, s.discount_minor, s.tax_minor, s.total_minor,"
        " CASE WHEN ?2 THEN s.cost_minor ELSE 0 END,"
        " s.payment_method, s.notes, q.uid, q.number, s.void_reason" SALE_ROW_TABLES("sales")
        " LEFT JOIN document_links l ON l.target_type = s.doc_type AND l.target_id = s.id AND l.relation = 'convertido'"
        " LEFT JOIN quotes q ON q.id = l.source_id WHERE s.uid = ?1",
        uid, costs);
    auto sale = found(row, "esa venta");
    sale.lines = view.rows<DocLine>(
        "SELECT i.line_no, p.uid, i.description, i.qty_milli, i.unit_price_minor, i.discount_ppm, i.taxable,"
        " i.net_minor, i.discount_minor,"
        " CASE WHEN ?2 AND (i.unit_cost_e4 > 0 OR NOT p.track_stock) THEN i.unit_cost_e4 END"
        " FROM sale_items i LEFT JOIN products p ON p.id = i.product_id WHERE i.sale_id = ?1 ORDER BY i.line_no",
        sale.id, costs);
    sale.payments = payments_received(view, sale.id);
    sale.external_ref = view.row<ExternalRef>(
        "SELECT doc_kind, external_number, issue_date, observation, marked_at"
        " FROM external_doc_refs WHERE sale_id = ?1",
        sale.id);
    sale.chain = chain_of(sale);
    sale.timeline = timeline(view, "venta", uid, "Modificada");
    sale.terms =
        read_stored<SaleTerms>(view.value<optional<string>>("SELECT terms_json FROM sales WHERE id = ?1", sale.id));
    sale.dispatch = dispatches_of(view, {sale.head.doc_type, sale.id});
    return sale;
}

vector<SaleListRow> list_sales(View& view, const SaleFilter& filter, const optional<Stretch>& stretch) {
    auto [from, count] = stretch.value_or(Stretch{0, 2000});
    return view.rows<SaleListRow>(
        "SELECT " SALE_ROW_COLUMNS " FROM (SELECT s.id" + such_sales(filter) +
            " ORDER BY s.issue_date DESC, s.id DESC LIMIT ?2 OFFSET ?3) listed"
            " CROSS JOIN sales s ON s.id = listed.id LEFT JOIN customers c ON c.id = s.customer_id",
        filter.query.value_or(""), count, from);
}

int64_t count_sales(View& view, const SaleFilter& filter) {
    return view.value<int64_t>("SELECT count(*)" + such_sales(filter), filter.query.value_or(""));
}

}  // namespace orvane
