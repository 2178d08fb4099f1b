#include "areas/sales/sales.hpp"
#include "areas/stock/movements.hpp"
#include "areas/stock/reservations.hpp"
#include "base/text.hpp"

namespace orvane {

SaleDetail void_sale(Change& change, const string& uid, const string& reason_given) {
    string reason = require_text(reason_given, 500, "escribe el motivo de la anulación: queda en la auditoría");
    Sale sale = sale_by_uid(change, uid);
    if (sale.commercial_state == CommercialState::anulada) refuse("la venta ya está anulada");

    bool released = false, returned = false;
    if (sale.effected()) {
        released = release_stock(change, sale.doc_type, sale.id) > 0;
        returned = return_stock(change, sale.doc_type, sale.id, "Anulación de " + sale.number);
        auto receivables = change.rows<int64_t>("SELECT id FROM receivables WHERE sale_id = ?1", sale.id);
        change.run("UPDATE receivables SET status = 'anulada' WHERE sale_id = ?1", sale.id);
        void_payments(change, NewPayment::receivable, receivables, reason);
    }
    change.run("UPDATE sales SET commercial_state = 'anulada', void_reason = ?2, updated_at = ?3 WHERE id = ?1",
               sale.id, reason, change.now);
    if (released) change.note("venta.anular", "venta", sale.uid, "Reservas por despachar liberadas");
    change.note("venta.anular", "venta", sale.uid, "Anulada: " + reason + (returned ? " (stock devuelto)" : ""),
                reason);
    return sale_detail(change, uid);
}

}  // namespace orvane
