#include "areas/sales/sales.hpp"
#include "base/date.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

void write_lines(Change& change, int64_t sale_id, const PricedLines& priced) {
    change.run("DELETE FROM sale_items WHERE sale_id = ?1", sale_id);
    int line_no = 0;
    for (auto& [line, product, amounts] : priced.lines)
        change.run(
            "INSERT INTO sale_items (sale_id, line_no, product_id, description, qty_milli, list_price_minor,"
            " unit_price_minor, discount_ppm, discount_minor, taxable, net_minor)"
            " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11)",
            sale_id, ++line_no, id_of(product), line.description, line.qty_milli,
            product ? product->price_minor : line.unit_price_minor, line.unit_price_minor, line.discount_ppm,
            amounts.discount_minor, line.taxable, amounts.net_minor);
}

void update_sale(Change& change, int64_t sale_id, const NewSale& sale, const PricedLines& priced) {
    auto& totals = priced.totals;
    change.run(
        "UPDATE sales SET customer_id = ?2, issue_date = ?3, net_minor = ?4, exempt_minor = ?5, discount_minor = ?6,"
        " tax_minor = ?7, total_minor = ?8, notes = ?9, updated_at = ?10 WHERE id = ?1",
        sale_id, sale.customer_id, sale.issue_date, totals.net_minor, totals.exempt_minor, totals.discount_minor,
        totals.tax_minor, totals.total_minor, sale.notes, change.now);
    write_lines(change, sale_id, priced);
}

optional<string> terms_to_store(const SaleInput& input, const string& issue_date) {
    if (!input.terms) return nullopt;
    string json = to_json(check_terms(*input.terms, issue_date));
    return json == to_json(SaleTerms()) ? nullopt : optional(json);
}

}  // namespace

optional<int64_t> customer_for_document(const View& view, const optional<string>& customer_uid) {
    if (!given(customer_uid)) return nullopt;
    return found(view.row<int64_t>("SELECT id FROM customers WHERE uid = ?1", customer_uid), "el cliente");
}

Sale create_sale(Change& change, const NewSale& sale, const PricedLines& priced) {
    string uid = change.new_uid();
    auto& totals = priced.totals;
    int64_t id = change.insert(
        "INSERT INTO sales (uid, doc_type, number, customer_id, issue_date, commercial_state, net_minor, exempt_minor,"
        " discount_minor, tax_minor, total_minor, notes, salesperson_id, created_by, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?13, ?14)",
        uid, sale.doc_type, change.number(sale.doc_type), sale.customer_id, sale.issue_date, sale.state,
        totals.net_minor, totals.exempt_minor, totals.discount_minor, totals.tax_minor, totals.total_minor, sale.notes,
        change.user().id, change.now);
    write_lines(change, id, priced);
    return sale_by_uid(change, uid);
}

SaleDetail save_sale(Change& change, const SaleInput& input, const optional<string>& uid) {
    if (input.doc_type != "VEN" && input.doc_type != "FV") refuse("tipo de documento de venta no válido");
    NewSale fields{input.doc_type, customer_for_document(change, input.customer_uid)};
    fields.issue_date = require_date("la fecha", input.issue_date);
    fields.notes = optional_text(input.notes, 2000, "las notas");
    optional<string> terms_json = terms_to_store(input, fields.issue_date);
    PricedLines priced = price_lines(change, input.lines);

    Sale sale;
    if (given(uid)) {
        sale = sale_by_uid(change, *uid);
        if (!sale.open()) refuse("una venta efectuada no se modifica: anúlala con motivo y crea una nueva");
        update_sale(change, sale.id, fields, priced);
        change.note("venta.editar", "venta", sale.uid, "Borrador modificado");
    } else {
        sale = create_sale(change, fields, priced);
        change.note("venta.crear", "venta", sale.uid, "Creada como borrador");
    }
    change.run("UPDATE sales SET terms_json = ?2 WHERE id = ?1", sale.id, terms_json);
    return sale_detail(change, sale.uid);
}

}  // namespace orvane
