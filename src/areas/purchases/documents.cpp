// The suppliers' documents: registering one, paying it, voiding it.
#include "areas/purchases/purchases.hpp"
#include "areas/purchases/suppliers.hpp"
#include "areas/stock/movements.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

// The document as it will be stored, once everything that the user typed has been checked.
struct CheckedPurchase {
    SupplierSummary supplier;
    string issue_date;
    optional<string> doc_kind, doc_number, notes;
    optional<PurchaseOrderDetail> order;
    string due_date;
    PricedLines priced;
};

CheckedPurchase check(Change& change, const PurchaseInput& input) {
    CheckedPurchase document{find_supplier(change, input.supplier_uid)};
    document.issue_date = require_date("la fecha del documento", input.issue_date);
    document.doc_kind = optional_text(input.doc_kind, 60, "el tipo de documento");
    document.doc_number = optional_text(input.doc_number, 40, "el número del documento");
    document.notes = optional_text(input.notes, 2000, "las notas");
    if (given(input.order_uid)) {
        document.order = find_order(change, *input.order_uid);
        auto status = document.order->summary.status;
        if (document.order->supplier_id != document.supplier.id) refuse("la orden de compra es de otro proveedor");
        if (status == OrderStatus::borrador || status == OrderStatus::anulada)
            refuse("la orden de compra no está emitida");
        if (input.receive_stock) refuse("la mercadería de una orden de compra se recibe desde la orden");
    }
    if (input.receive_stock) change.require("compras.recibir");
    if (input.paid_method) change.require("dinero.registrar");
    document.due_date = given(input.due_date)
                            ? require_date("el vencimiento", *input.due_date)
                            : add_days(document.issue_date, int(document.supplier.payment_terms_days));
    if (document.due_date < document.issue_date) refuse("el vencimiento no puede ser anterior al documento");
    document.priced = price_buy_lines(change, input.lines);
    // A document without kind or number cannot be told from another one.
    if (change.value<bool>("SELECT EXISTS (SELECT 1 FROM purchases"
                           " WHERE supplier_id = ?1 AND supplier_doc_kind = ?2 AND supplier_doc_number = ?3)",
                           document.supplier.id, document.doc_kind, document.doc_number))
        refuse("ya registraste ese documento de este proveedor");
    return document;
}

int64_t store(Change& change, const CheckedPurchase& document, const string& uid, const string& number) {
    auto& totals = document.priced.totals;
    optional<int64_t> order_id;
    if (document.order) order_id = document.order->id;
    int64_t id = change.insert(
        "INSERT INTO purchases (uid, number, supplier_id, supplier_doc_kind, supplier_doc_number, purchase_order_id,"
        " issue_date, due_date, status, net_minor, exempt_minor, tax_minor, total_minor, notes, created_by, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, 'registrada', ?9, ?10, ?11, ?12, ?13, ?14, ?15)",
        uid, number, document.supplier.id, document.doc_kind, document.doc_number, order_id, document.issue_date,
        document.due_date, totals.net_minor, totals.exempt_minor, totals.tax_minor, totals.total_minor, document.notes,
        change.user().id, change.now);
    for (int64_t line_no = 0; auto& [line, product, amounts] : document.priced.lines)
        change.run(
            "INSERT INTO purchase_items (purchase_id, line_no, product_id, description, qty_milli, unit_price_minor,"
            " taxable, net_minor) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8)",
            id, ++line_no, id_of(product), line.description, line.qty_milli, line.unit_price_minor, line.taxable,
            amounts.net_minor);
    return id;
}

void void_receipt(Change& change, int64_t id) {
    change.run("UPDATE receipts SET status = 'anulada' WHERE id = ?1", id);
}

// The receipt's number. When none of the goods keeps stock, the receipt stands voided and there is none to tell.
optional<string> receive(Change& change, const CheckedPurchase& document, int64_t purchase_id) {
    vector<ReceivedLine> goods;
    for (auto& [line, product, amounts] : document.priced.lines)
        if (product && product->track_stock)
            goods.push_back({product->id, line.qty_milli, multiply(line.unit_price_minor, 10'000)});
    Receipt receipt = receive_goods(change, {document.supplier.id}, document.issue_date, goods);
    if (goods.empty()) {
        void_receipt(change, receipt.id);
        return nullopt;
    }
    link_documents(change, {"COM", purchase_id}, {"REC", receipt.id}, "origina");
    return receipt.number;
}

void set_paid(Change& change, int64_t purchase_id, int64_t paid_minor, int64_t total_minor) {
    auto state = paid_minor >= total_minor ? PaymentState::pagada
                 : paid_minor > 0          ? PaymentState::abonada
                                           : PaymentState::sin_pago;
    change.run("UPDATE purchases SET paid_minor = ?2, payment_state = ?3 WHERE id = ?1", purchase_id, paid_minor,
               state);
}

struct ReceivedGoods {
    int64_t receipt_id, warehouse_id, product_id, qty_milli, unit_cost_e4;
    RECORD(receipt_id, warehouse_id, product_id, qty_milli, unit_cost_e4)
};

// The goods leave at the cost at which they came, also when they have been sold meanwhile.
bool take_back_goods(Change& change, const PurchaseDetail& purchase) {
    auto goods = change.rows<ReceivedGoods>(
        "SELECT r.id, r.warehouse_id, i.product_id, i.qty_milli, i.unit_cost_e4"
        " FROM document_links l JOIN receipts r ON r.id = l.target_id JOIN receipt_items i ON i.receipt_id = r.id"
        " WHERE l.source_type = 'COM' AND l.source_id = ?1 AND l.target_type = 'REC' AND l.relation = 'origina'"
        " AND r.status = 'confirmada' ORDER BY i.id",
        purchase.id);
    string reason = "Anulación de " + purchase.summary.number;
    for (auto& [receipt, warehouse, product, qty_milli, cost_e4] : goods)
        move_stock_at(change, cost_e4,
                      {product, warehouse, -qty_milli, change.today, "ajuste", "REC", receipt, {}, reason});
    if (!goods.empty()) void_receipt(change, goods[0].receipt_id);
    return !goods.empty();
}

}  // namespace

PricedLines price_buy_lines(View& view, const vector<BuyLineInput>& bought) {
    vector<LineInput> lines;
    for (auto& line : bought)
        lines.push_back({line.product_uid, line.description, line.qty_milli, line.unit_cost_minor, 0, line.taxable});
    return price_lines(view, lines, "el costo");
}

PurchaseDetail register_purchase(Change& change, const PurchaseInput& input) {
    CheckedPurchase document = check(change, input);
    int64_t total = document.priced.totals.total_minor;
    string uid = change.new_uid(), number = change.number("COM");
    int64_t id = store(change, document, uid, number);
    auto note = [&](const string& text) { change.note("compra.registrar", "compra", uid, text); };

    if (auto& order = document.order) {
        link_documents(change, {"OC", order->id}, {"COM", id}, "origina");
        change.note("oc.documento", "orden_compra", order->summary.uid,
                    fmt::format("Documento de compra {} registrado", number));
    }
    string label = "Registrado";
    if (document.doc_kind) label += " " + *document.doc_kind;
    if (document.doc_number) label += " Nº " + *document.doc_number;
    note(label);
    if (document.order) note("Asociado a la orden " + document.order->summary.number);
    if (input.receive_stock)
        if (auto receipt = receive(change, document, id))
            note(fmt::format("Mercadería ingresada a bodega ({}): stock y costo promedio actualizados", *receipt));
    if (total > 0) {
        int64_t payable = open_payable(change, {"COM", id, document.supplier.id, document.due_date, total});
        if (input.paid_method) {
            auto payment = record_payment(change, {NewPayment::payable, payable, document.supplier.id, total,
                                                   *input.paid_method, document.issue_date, input.paid_account_uid});
            set_paid(change, id, total, total);
            note(fmt::format("Pagado al contado ({}) · {}", payment_method_label(payment.method), payment.number));
        } else {
            note(fmt::format("Queda en Dinero que debes (vence {})", document.due_date));
        }
    } else {
        set_paid(change, id, 0, 0);
    }
    return purchase_detail(change, uid);
}

int64_t record_purchase_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                                const string& date, const optional<string>& account_uid) {
    change.require("dinero.registrar");
    PurchaseDetail purchase = find_purchase(change, uid);
    if (purchase.summary.status != PurchaseStatus::registrada) refuse("solo se pagan documentos registrados");
    if (amount_minor < 1) refuse("el monto debe ser mayor que cero");
    int64_t total = purchase.summary.total_minor, paid = purchase.summary.paid_minor;
    if (amount_minor > total - paid) refuse("el pago supera el saldo pendiente");
    string paid_on = require_date("la fecha del pago", date);
    auto payable = unpaid_payable(change, "COM", purchase.id);
    if (!payable) refuse("el documento no tiene saldo por pagar");

    auto payment = record_payment(
        change, {NewPayment::payable, *payable, purchase.supplier_id, amount_minor, method, paid_on, account_uid});
    set_paid(change, purchase.id, paid + amount_minor, total);
    change.note("compra.pagar", "compra", uid,
                fmt::format("{} al proveedor ({}) · {}", amount_minor == total - paid ? "Pago final" : "Abono",
                            payment_method_label(payment.method), payment.number));
    return payment.id;
}

PurchaseDetail pay_purchase(Change& change, const string& uid, int64_t amount_minor, const string& method,
                            const string& date, const optional<string>& account_uid) {
    record_purchase_payment(change, uid, amount_minor, method, date, account_uid);
    return purchase_detail(change, uid);
}

PurchaseDetail void_purchase(Change& change, const string& uid, const string& given_reason) {
    string reason = require_void_reason(given_reason);
    PurchaseDetail purchase = find_purchase(change, uid);
    if (purchase.summary.status == PurchaseStatus::anulada) refuse("el documento ya está anulado");

    change.note("compra.anular", "compra", uid, "Anulado: " + reason, reason);
    if (take_back_goods(change, purchase)) change.note("compra.anular", "compra", uid, "Mercadería retirada del stock");
    if (void_payable(change, "COM", purchase.id, "Compra anulada: " + reason) > 0)
        change.note("compra.anular", "compra", uid, "Pagos anulados: si pagaste, pide la devolución al proveedor");
    // The supplier's document can be registered again, so the voided one gives its number free.
    change.run(
        "UPDATE purchases SET status = 'anulada', void_reason = ?2,"
        " supplier_doc_number = supplier_doc_number || ' (anulado ' || number || ')' WHERE id = ?1",
        purchase.id, reason);
    return purchase_detail(change, uid);
}

}  // namespace orvane
