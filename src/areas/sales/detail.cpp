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
        ", c.uid, s.net_minor, s.exempt_minor, s.discount_minor, s.tax_minor, s.total_minor,"
        " CASE WHEN ?2 THEN s.cost_minor ELSE 0 END,"
        " s.payment_method, s.notes, q.uid, q.number, s.void_reason" SALE_ROW_TABLES("sales")
        " LEFT JOIN document_links l ON l.target_type = s.doc_type AND l.target_id = s.id AND l.relation = 'convertido'"
        " LEFT JOIN quotes q ON q.id = l.source_id WHERE s.uid = ?1",
        uid, costs);
    auto sale = found(row, "esa venta");
    sale.lines = view.rows<DocLine>(
        "SELECT i.line_no, p.uid, i.description, i.qty_milli, i.unit_price_minor, i.discount_ppm, i.taxable,"
        " i.net_minor, i.discount_minor, CASE WHEN ?2 THEN i.unit_cost_e4 END"
        " FROM sale_items i LEFT JOIN products p ON p.id = i.product_id WHERE i.sale_id = ?1 ORDER BY i.line_no",
        sale.id, costs);
    sale.payments = view.rows<DocPayment>(
        "SELECT p.number, p.payment_date, a.amount_minor, p.method, m.name FROM receivables r"
        " JOIN payment_allocations a ON a.receivable_id = r.id JOIN valid_payments p ON p.id = a.payment_id"
        " JOIN money_accounts m ON m.id = p.money_account_id"
        " WHERE r.sale_id = ?1 ORDER BY p.payment_date, p.id",
        sale.id);
    for (auto& payment : sale.payments) payment.method = payment_method_label(payment.method);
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

vector<SaleListRow> list_sales(View& view, const SaleFilter& filter) {
    constexpr int most = 2000;
    string query = filter.query.value_or("");
    auto list = [&](string_view condition, string_view sales = "sales") {
        constexpr string_view sql =
            "SELECT " SALE_ROW_COLUMNS SALE_ROW_TABLES("{}") " WHERE {}"
            " AND (finds(?1, s.number) OR s.customer_id IN (SELECT id FROM customers WHERE finds(?1, name))"
            "      OR (s.customer_id IS NULL AND finds(?1, 'Cliente ocasional')))"
            " ORDER BY s.issue_date DESC, s.id DESC LIMIT ?2";
        return view.rows<SaleListRow>(fmt::format(sql, sales, condition), query, most);
    };
    string view_name = filter.view.value_or("");
    if (view_name == "por_cobrar") return list("s.payment_state <> 'pagada'", "counted_sales");
    if (view_name == "pendientes_doc")
        return list("s.documentation_state = 'pendiente' AND s.commercial_state <> 'anulada'");
    if (view_name == "borradores") return list("s.commercial_state IN ('borrador', 'cotizada', 'aceptada')");
    if (view_name == "anuladas") return list("s.commercial_state = 'anulada'");
    return list("s.commercial_state <> 'anulada'");
}

}  // namespace orvane
