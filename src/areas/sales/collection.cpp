#include "areas/sales/sales.hpp"
#include "base/date.hpp"

namespace orvane {

int64_t record_sale_collection(Change& change, const string& uid, int64_t amount_minor, const string& method,
                               const string& date, const optional<string>& account_uid) {
    change.require("cobros.registrar");
    Sale sale = sale_by_uid(change, uid);
    if (sale.commercial_state != CommercialState::efectuada)
        refuse("solo se registran pagos de ventas efectuadas con saldo pendiente");
    if (amount_minor < 1) refuse("el monto debe ser mayor que cero");
    int64_t pending = sale.total_minor - sale.paid_minor;
    if (amount_minor > pending) refuse("el pago supera el saldo pendiente");
    string paid_on = require_date("la fecha del pago", date);
    auto receivable = change.row<int64_t>(
        "SELECT id FROM receivables WHERE sale_id = ?1 AND status = 'abierta' ORDER BY installment LIMIT 1", sale.id);
    if (!receivable) refuse("la venta no tiene saldo por cobrar");

    auto payment = record_payment(
        change, {NewPayment::receivable, *receivable, sale.customer_id, amount_minor, method, paid_on, account_uid});
    link_documents(change, {"PAG", payment.id}, sale.ref(), "paga");
    bool last = amount_minor == pending;
    change.run("UPDATE sales SET paid_minor = ?2, payment_state = ?3, updated_at = ?4 WHERE id = ?1", sale.id,
               sale.paid_minor + amount_minor, last ? PaymentState::pagada : PaymentState::abonada, change.now);
    change.note("pago.registrar", "venta", sale.uid,
                fmt::format("{} registrado ({}) · {}", last ? "Pago final" : "Abono",
                            payment_method_label(payment.method), payment.number));
    close_when_done(change, sale.id);
    return payment.id;
}

SaleDetail register_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                            const string& date, const optional<string>& account_uid) {
    record_sale_collection(change, uid, amount_minor, method, date, account_uid);
    return sale_detail(change, uid);
}

}  // namespace orvane
