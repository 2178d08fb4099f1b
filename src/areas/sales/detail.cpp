#include "areas/sales/sales.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

struct VoidedSale {
    int64_t id;
    string day;
    RECORD(id, day)
};

vector<LinkedDoc> chain_of(const SaleDetail& sale) {
    vector<LinkedDoc> chain;
    if (sale.quote_number) chain.push_back({*sale.quote_number, "COT", sale.quote_uid, "Cotización"});
    chain.push_back({sale.head.number, sale.head.doc_type, sale.head.uid,
                     sale.head.doc_type == "FV" ? "Factura interna" : "Venta"});
    if (sale.head.commercial_state != CommercialState::anulada)
        for (auto& payment : sale.payments) chain.push_back({payment.number, "PAG", {}, "Pago · " + payment.method});
    if (sale.external_ref) {
        vector<string> parts;
        if (auto& kind = sale.external_ref->doc_kind) parts.push_back(*kind);
        if (auto& number = sale.external_ref->external_number) parts.push_back("Nº " + *number);
        chain.push_back({parts.empty() ? "Documentada" : join(parts, " "), "REF", {}, "Referencia externa"});
    }
    return chain;
}

// The sales of a view, `s`. One that the page does not know is all but the voided ones, which only a search finds.
string_view sales_of(string_view view, bool searches) {
    if (view == "por_cobrar") return " FROM counted_sales s WHERE s.payment_state <> 'pagada'";
    if (view == "pendientes_doc")
        return " FROM sales s WHERE s.documentation_state = 'pendiente' AND s.commercial_state <> 'anulada'";
    if (view == "borradores") return " FROM draft_sales s WHERE true";
    if (view == "anuladas") return " FROM sales s WHERE s.commercial_state = 'anulada'";
    return searches ? " FROM sales s WHERE true" : " FROM sales s WHERE s.commercial_state <> 'anulada'";
}

// Those that hold what is typed, ?1.
string such_sales(const SaleFilter& filter) {
    const bool searches = !trim(filter.query.value_or("")).empty();
    string sql(sales_of(filter.view.value_or(""), searches));
    if (!searches) return sql + " AND ?1 IS NOT NULL";
    return sql +
           " AND (finds(?1, s.number) OR s.customer_id IN (SELECT id FROM customers WHERE finds(?1, name))"
           "      OR (s.customer_id IS NULL AND finds(?1, 'Cliente ocasional')))";
}

}  // namespace

Sale sale_by_uid(const View& view, const string& uid) {
    auto sale = view.row<Sale>(
        "SELECT id, uid, doc_type, number, customer_id, warehouse_id, issue_date, commercial_state, payment_state,"
        " documentation_state, tax_minor, total_minor, paid_minor, terms_json FROM sales WHERE uid = ?1",
        uid);
    return found(sale, "esa venta");
}

string state_told(const View& view, const Sale& sale) {
    if (sale.open()) return sale.number + " es un borrador";
    bool voided = sale.commercial_state == CommercialState::anulada;
    string told = what_became(view, sale.number, voided ? "fue anulada" : "fue efectuada", "venta", sale.uid,
                              voided ? "venta.anular" : "venta.efectuar");
    return sale.commercial_state == CommercialState::cerrada ? told + " y está pagada" : told;
}

vector<LinkedDoc> made_anew(const View& view, const DocRef& voided) {
    return view.rows<LinkedDoc>(CORRECTED
                                " SELECT number, doc_type, uid, 'Venta' FROM sales"
                                " WHERE id IN corrected AND commercial_state <> 'anulada' ORDER BY id",
                                voided.id, voided.type);
}

vector<DocPayment> paid_before(const View& view, const DocRef& draft, const string& day) {
    auto voided = view.row<VoidedSale>(CORRECTED
                                       " SELECT id, issue_date FROM sales"
                                       " WHERE id IN corrected AND issued_at IS NOT NULL"
                                       " AND commercial_state = 'anulada' ORDER BY id DESC LIMIT 1",
                                       draft.id, draft.type);
    if (!voided) return {};
    auto payments = payments_received(view, voided->id, true);
    follow_day(payments, voided->day, day);
    return payments;
}

// Typed by hand, a sale could be one of these with what was wrong mended.
vector<SaleListRow> voided_sales_alike(View& view, const string& customer_uid, const string& date, int64_t total_minor,
                                       const vector<string>& product_uids) {
    return view.rows<SaleListRow>(
        "SELECT " SALE_ROW_COLUMNS SALE_ROW_TABLES("sales")
        " WHERE s.customer_id = (SELECT id FROM customers WHERE uid = ?1) AND s.issue_date = ?2"
        " AND s.commercial_state = 'anulada' AND s.issued_at IS NOT NULL"
        " AND (s.total_minor = ?3 OR EXISTS (SELECT 1 FROM sale_items i JOIN products p ON p.id = i.product_id"
        "  WHERE i.sale_id = s.id AND p.uid IN (SELECT value FROM json_each(?4))))"
        " AND NOT EXISTS (SELECT 1 FROM document_links WHERE target_type = s.doc_type AND target_id = s.id"
        "  AND relation = 'referencia') ORDER BY s.id DESC",
        customer_uid, date, total_minor, to_json(product_uids));
}

SaleDetail sale_detail(View& view, const string& uid) {
    bool costs = view.require("ventas.ver").can("costos.ver");
    auto row = view.row<SaleDetail>(
        "SELECT s.id, s.customer_id, " SALE_ROW_COLUMNS
        ", c.uid, c.rut, " WANTS_INVOICE ", s.net_minor, s.exempt_minor, s.discount_minor, s.tax_minor, s.total_minor,"
        " CASE WHEN ?2 THEN s.cost_minor ELSE 0 END,"
        " s.payment_method, s.notes, q.uid, q.number, q.issue_date, q.total_minor, 0,"
        " s.void_reason" SALE_ROW_TABLES("sales")
        " LEFT JOIN document_links l ON l.target_type = s.doc_type AND l.target_id = s.id AND l.relation = 'convertido'"
        " LEFT JOIN quotes q ON q.id = l.source_id WHERE s.uid = ?1",
        uid, costs);
    auto sale = found(row, "esa venta");
    sale.lines = view.rows<DocLine>(
        "SELECT i.line_no, p.uid, p.name, i.description, i.qty_milli, i.unit_price_minor, i.discount_ppm,"
        " i.gross_price_minor, i.taxable,"
        " i.net_minor, i.discount_minor,"
        " iif(?2, i.unit_cost_e4, NULL)"
        " FROM sale_items i LEFT JOIN products p ON p.id = i.product_id WHERE i.sale_id = ?1 ORDER BY i.line_no",
        sale.id, costs);
    if (sale.head.commercial_state <= CommercialState::aceptada)
        sale.paid_before = paid_before(view, {sale.head.doc_type, sale.id}, sale.head.issue_date);
    sale.payments = payments_received(view, sale.id, sale.head.commercial_state == CommercialState::anulada);
    sale.beyond = paid_beyond(view, NewPayment::receivable, sale.customer_id,
                              sale.paid_before.empty() ? sale.payments : sale.paid_before);
    sale.external_ref = view.row<ExternalRef>(
        "SELECT doc_kind, external_number, issue_date, observation, marked_at"
        " FROM external_doc_refs WHERE sale_id = ?1",
        sale.id);
    sale.chain = chain_of(sale);
    sale.timeline = timeline(view, "venta", uid, "Modificada");
    sale.terms =
        read_stored<SaleTerms>(view.value<optional<string>>("SELECT terms_json FROM sales WHERE id = ?1", sale.id));
    sale.dispatch = dispatches_of(view, {sale.head.doc_type, sale.id});
    if (sale.head.commercial_state == CommercialState::anulada)
        sale.replaced_by = made_anew(view, {sale.head.doc_type, sale.id});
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
