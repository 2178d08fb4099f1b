#include "areas/purchases/suppliers.hpp"

#include "base/limits.hpp"
#include "base/rut.hpp"
#include "base/text.hpp"
#include "store/search.hpp"

namespace orvane {
namespace {

const string select_supplier =
    "SELECT s.id, s.uid, s.rut, s.name, s.email, s.phone, s.payment_terms_days, s.created_at FROM suppliers s ";

const string matching = "JOIN suppliers_fts f ON f.rowid = s.id WHERE suppliers_fts MATCH ?1 AND s.archived_at IS NULL";

// The form as it is stored.
NewSupplier checked(const NewSupplier& input) {
    NewSupplier supplier{require_name(input.name), optional_rut(input.rut),
                         optional_text(input.email, 254, "el correo")};
    if (supplier.email && supplier.email->find('@') == string::npos) refuse("el correo no tiene un formato válido");
    supplier.phone = optional_text(input.phone, 40, "el teléfono");
    supplier.payment_terms_days = input.payment_terms_days.value_or(0);
    if (!within(supplier.payment_terms_days, 0, 365)) refuse("el plazo de pago debe estar entre 0 y 365 días");
    return supplier;
}

}  // namespace

SupplierSummary find_supplier(const View& view, const string& uid) {
    return found(view.row<SupplierSummary>(select_supplier + "WHERE s.uid = ?1", uid), "el proveedor");
}

vector<SupplierSummary> search_suppliers(View& view, const string& query, const optional<Stretch>& stretch) {
    auto [from, count] = stretch.value_or(Stretch{0, 300});
    if (auto terms = fts_match_party(query))
        return view.rows<SupplierSummary>(select_supplier + matching + " ORDER BY f.rank, s.id LIMIT ?2 OFFSET ?3",
                                          *terms, count, from);
    return view.rows<SupplierSummary>(
        select_supplier + "WHERE s.archived_at IS NULL ORDER BY s.name COLLATE spanish, s.id LIMIT ?1 OFFSET ?2", count,
        from);
}

int64_t count_suppliers(View& view, const string& query) {
    if (auto terms = fts_match_party(query))
        return view.value<int64_t>("SELECT count(*) FROM suppliers s " + matching, *terms);
    return view.value<int64_t>("SELECT count(*) FROM suppliers WHERE archived_at IS NULL");
}

SupplierDetail supplier_detail(View& view, const string& uid) {
    SupplierDetail detail{find_supplier(view, uid)};
    if (!view.can("compras.ver")) return detail;
    int64_t id = detail.supplier.id;
    detail.figures = view.value<SupplierPurchases>(
        "SELECT count(*), coalesce(sum(total_minor), 0), (SELECT coalesce(sum(pending_minor), 0) FROM debts"
        "  WHERE supplier_id = ?1 AND status = 'abierta'), max(issue_date) FROM live_purchases WHERE supplier_id = ?1",
        id);
    detail.orders =
        view.rows<PurchaseOrderSummary>("SELECT " ORDER_SUMMARY_COLUMNS ORDER_TABLES
                                        " WHERE o.supplier_id = ?1 ORDER BY o.order_date DESC, o.id DESC LIMIT 8",
                                        id);
    detail.purchases = view.rows<PurchaseSummary>("SELECT " PURCHASE_SUMMARY_COLUMNS PURCHASE_TABLES
                                                  " WHERE c.supplier_id = ?1 AND c.status = 'registrada'"
                                                  " ORDER BY c.issue_date DESC, c.id DESC LIMIT 8",
                                                  id);
    return detail;
}

SupplierSummary add_supplier(Change& change, const NewSupplier& input) {
    NewSupplier supplier = checked(input);
    string uid = change.new_uid();
    change.run(
        "INSERT INTO suppliers (uid, rut, name, email, phone, payment_terms_days, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)",
        uid, supplier.rut, supplier.name, supplier.email, supplier.phone, supplier.payment_terms_days, change.now);
    auto stored = find_supplier(change, uid);
    change.audit("proveedor.crear", "proveedor", uid, {}, to_json(stored));
    return stored;
}

SupplierSummary update_supplier(Change& change, const string& uid, const NewSupplier& input) {
    auto before = find_supplier(change, uid);
    NewSupplier supplier = checked(input);
    change.run(
        "UPDATE suppliers SET rut = ?2, name = ?3, email = ?4, phone = ?5, payment_terms_days = ?6, updated_at = ?7"
        " WHERE uid = ?1",
        uid, supplier.rut, supplier.name, supplier.email, supplier.phone, supplier.payment_terms_days, change.now);
    auto after = find_supplier(change, uid);
    change.audit("proveedor.editar", "proveedor", uid, to_json(before), to_json(after));
    return after;
}

}  // namespace orvane
