#include "areas/sales/sales.hpp"
#include "base/date.hpp"
#include "base/seen.hpp"
#include "base/text.hpp"

namespace orvane {

void set_paid(Change& change, const Sale& sale, int64_t paid_minor) {
    change.run("UPDATE sales SET paid_minor = ?2, payment_state = ?3, updated_at = ?4 WHERE id = ?1", sale.id,
               paid_minor, payment_state(paid_minor, sale.total_minor), change.now);
}

int64_t record_sale_collection(Change& change, const string& uid, int64_t amount_minor, const string& method,
                               const string& date, const optional<string>& account_uid,
                               const optional<int64_t>& seen_minor) {
    change.require("cobros.registrar");
    Sale sale = sale_by_uid(change, uid);
    if (sale.commercial_state != CommercialState::efectuada)
        refuse("solo se registran pagos de ventas efectuadas con saldo pendiente: {}", state_told(change, sale));
    int64_t pending = sale.total_minor - sale.paid_minor;
    require_seen("el saldo", pending, seen_minor, format_pesos);
    if (amount_minor < 1) refuse("el monto debe ser mayor que cero");
    if (amount_minor > pending)
        refuse(
            "el pago supera el saldo pendiente: anota lo que te pagaron de más como traspaso desde «Pagos de más de"
            " clientes»");
    string paid_on = require_date("la fecha del pago", date);
    auto receivable = change.row<int64_t>(
        "SELECT id FROM receivables WHERE sale_id = ?1 AND status = 'abierta' ORDER BY installment LIMIT 1", sale.id);
    if (!receivable) refuse("la venta no tiene saldo por cobrar");

    auto payment = record_payment(
        change, {NewPayment::receivable, *receivable, sale.customer_id, amount_minor, method, paid_on, account_uid});
    link_documents(change, {"PAG", payment.id}, sale.ref(), "paga");
    set_paid(change, sale, sale.paid_minor + amount_minor);
    change.note("pago.registrar", "venta", sale.uid,
                fmt::format("{} registrado ({}) · {}", amount_minor == pending ? "Pago final" : "Abono",
                            payment_method_label(payment.method), payment.number));
    close_when_done(change, sale.id);
    return payment.id;
}

SaleDetail register_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                            const string& date, const optional<string>& account_uid,
                            const optional<int64_t>& seen_minor) {
    record_sale_collection(change, uid, amount_minor, method, date, account_uid, seen_minor);
    return sale_detail(change, uid);
}

SaleDetail void_sale_payment(Change& change, const string& uid, const string& number, const string& given_reason) {
    string reason = require_void_reason(given_reason);
    Sale sale = sale_by_uid(change, uid);
    auto [owed_minor, told] = void_payment(change, payments_received(change, sale.id), number, reason);
    set_paid(change, sale, sale.paid_minor - owed_minor);
    change.run(
        "UPDATE sales SET commercial_state = 'efectuada'"
        " WHERE id = ?1 AND commercial_state = 'cerrada' AND payment_state <> 'pagada'",
        sale.id);
    change.note("pago.anular", "venta", uid, told, reason);
    return sale_detail(change, uid);
}

}  // namespace orvane
