// Orders: drafted, issued to the supplier, received in one or more deliveries, or voided.
#include "areas/purchases/purchases.hpp"
#include "areas/purchases/suppliers.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

optional<string> expected_date(const PoInput& input, const string& order_date) {
    auto date = optional_date("la fecha de llegada", input.expected_date);
    if (date && *date < order_date) refuse("la fecha de llegada no puede ser anterior a la orden");
    return date;
}

// What arrives of each line: all that is pending, or what the user says. Several quantities for one line are one.
map<int64_t, int64_t> arriving(const vector<PurchaseOrderLine>& lines, const vector<ReceiveLine>& given) {
    map<int64_t, int64_t> quantities;
    if (given.empty())
        for (auto& line : lines)
            if (line.pending_milli() > 0) quantities[line.line_no] = line.pending_milli();
    for (auto& [line_no, qty_milli] : given) {
        if (qty_milli == 0) continue;
        auto line = std::ranges::find(lines, line_no, &PurchaseOrderLine::line_no);
        if (line == lines.end()) refuse("la línea {} no existe en la orden", line_no);
        int64_t& sum = quantities[line_no];
        if (qty_milli < 0 || qty_milli > line->pending_milli() - sum)
            refuse("línea {}: puedes recibir hasta lo pendiente de la orden", line_no);
        sum += qty_milli;
    }
    if (quantities.empty()) refuse("indica qué cantidades llegaron");
    return quantities;
}

void require_receivable(OrderStatus status) {
    if (status == OrderStatus::borrador) refuse("emite la orden antes de recibir mercadería");
    if (status == OrderStatus::recibida) refuse("esta orden ya fue recibida completa");
    if (status != OrderStatus::emitida && status != OrderStatus::parcial) refuse("esta orden no admite recepciones");
}

void write_lines(Change& change, int64_t order_id, const vector<PricedLine>& lines) {
    change.run("DELETE FROM purchase_order_items WHERE purchase_order_id = ?1", order_id);
    for (int64_t line_no = 0; auto& [line, product, amounts] : lines)
        change.run(
            "INSERT INTO purchase_order_items (purchase_order_id, line_no, product_id, description, qty_milli,"
            " unit_price_minor, taxable, net_minor) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8)",
            order_id, ++line_no, id_of(product), line.description, line.qty_milli, line.unit_price_minor, line.taxable,
            amounts.net_minor);
}

void set_status(Change& change, int64_t order_id, OrderStatus status) {
    change.run("UPDATE purchase_orders SET status = ?2 WHERE id = ?1", order_id, status);
}

}  // namespace

PurchaseOrderDetail save_purchase_order(Change& change, const PoInput& input, const optional<string>& given_uid) {
    int64_t supplier = find_supplier(change, input.supplier_uid).id;
    string order_date = require_date("la fecha", input.issue_date);
    auto expected = expected_date(input, order_date);
    auto notes = optional_text(input.notes, 2000, "las notas");
    auto [lines, totals] = price_buy_lines(change, input.lines);

    string uid;
    int64_t id;
    if (given_uid) {
        PurchaseOrderDetail draft = find_order(change, *given_uid);
        if (draft.summary.status != OrderStatus::borrador)
            refuse("una orden emitida no se modifica: anúlala con motivo y crea otra");
        uid = draft.summary.uid;
        id = draft.id;
        change.run(
            "UPDATE purchase_orders SET supplier_id = ?2, order_date = ?3, expected_date = ?4, net_minor = ?5,"
            " exempt_minor = ?6, tax_minor = ?7, total_minor = ?8, notes = ?9 WHERE id = ?1",
            id, supplier, order_date, expected, totals.net_minor, totals.exempt_minor, totals.tax_minor,
            totals.total_minor, notes);
        change.note("oc.editar", "orden_compra", uid, "Borrador modificado");
    } else {
        uid = change.new_uid();
        string number = change.number("OC");
        id = change.insert(
            "INSERT INTO purchase_orders (uid, number, supplier_id, order_date, expected_date, net_minor,"
            " exempt_minor, tax_minor, total_minor, notes, created_by, created_at)"
            " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12)",
            uid, number, supplier, order_date, expected, totals.net_minor, totals.exempt_minor, totals.tax_minor,
            totals.total_minor, notes, change.user().id, change.now);
        change.note("oc.crear", "orden_compra", uid, fmt::format("Orden {} creada como borrador", number));
    }
    write_lines(change, id, lines);
    return purchase_order_detail(change, uid);
}

PurchaseOrderDetail issue_purchase_order(Change& change, const string& uid) {
    PurchaseOrderDetail order = find_order(change, uid);
    if (order.summary.status != OrderStatus::borrador) refuse("solo se emite una orden en borrador");
    set_status(change, order.id, OrderStatus::emitida);
    change.note("oc.emitir", "orden_compra", uid, "Emitida: pendiente de recepción");
    return purchase_order_detail(change, uid);
}

PurchaseOrderDetail void_purchase_order(Change& change, const string& uid, const string& given_reason) {
    string reason = require_void_reason(given_reason);
    PurchaseOrderDetail order = find_order(change, uid);
    if (order.summary.status != OrderStatus::borrador && order.summary.status != OrderStatus::emitida)
        refuse("una orden con mercadería recibida no se anula: registra el documento de compra de lo recibido");
    change.run("UPDATE purchase_orders SET status = 'anulada', void_reason = ?2 WHERE id = ?1", order.id, reason);
    change.note("oc.anular", "orden_compra", uid, "Anulada: " + reason, reason);
    return purchase_order_detail(change, uid);
}

PurchaseOrderDetail receive_purchase_order(Change& change, const string& uid, const vector<ReceiveLine>& given,
                                           const string& date) {
    PurchaseOrderDetail order = find_order(change, uid);
    require_receivable(order.summary.status);
    string received_on = require_date("la fecha de recepción", date);
    auto lines = order_lines(change, order.id);
    auto quantities = arriving(lines, given);

    vector<ReceivedLine> goods;
    bool complete = true;
    for (auto& line : lines) {
        int64_t qty_milli = quantities.contains(line.line_no) ? quantities[line.line_no] : 0;
        complete &= qty_milli >= line.pending_milli();
        if (qty_milli == 0) continue;
        change.run("UPDATE purchase_order_items SET received_milli = received_milli + ?2 WHERE id = ?1", line.id,
                   qty_milli);
        if (line.stocked_product_id)
            goods.push_back({*line.stocked_product_id, qty_milli, multiply(line.unit_cost_minor, 10'000), line.id});
    }
    Receipt receipt = receive_goods(change, {order.supplier_id, order.id}, received_on, goods);
    set_status(change, order.id, complete ? OrderStatus::recibida : OrderStatus::parcial);
    link_documents(change, {"REC", receipt.id}, {"OC", order.id}, "recibe");
    change.note("oc.recibir", "orden_compra", uid,
                fmt::format("{} ({}): stock y costo promedio actualizados",
                            complete ? "Recibida completa" : "Recepción parcial", receipt.number));
    return purchase_order_detail(change, uid);
}

}  // namespace orvane
