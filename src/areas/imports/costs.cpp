// What an import costs besides its goods: estimated or real, and owed or paid in Dinero.
#include "areas/business/rates.hpp"
#include "areas/imports/imports.hpp"
#include "areas/imports/worth.hpp"
#include "base/date.hpp"
#include "base/limits.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

ImportDetail load_open_import(const View& view, const string& uid) {
    ImportDetail import = load_import(view, uid);
    if (import.header.ended()) refuse("la importación está cerrada");
    return import;
}

ImportCost find_cost(const ImportDetail& import, int64_t id, bool voided_too = false) {
    auto cost = std::ranges::find(import.costs, id, &ImportCost::id);
    if (cost == import.costs.end() || !(voided_too || cost->counts())) not_found("ese costo");
    return *cost;
}

ImportCost checked_cost(const View& view, const ImportHeader& import, const ImportCostInput& input) {
    ImportCost cost{.kind = require_choice<ImportCostKind>(input.kind, "tipo de costo no válido"),
                    .currency_code = trim(input.currency_code),
                    .amount_minor = input.amount_minor,
                    .rate_e6 = input.rate_e6,
                    .is_estimate = input.is_estimate,
                    .recoverable_tax = input.recoverable_tax,
                    .document_ref = trimmed(input.document_ref)};
    if (!is_currency(view, cost.currency_code)) refuse("moneda no registrada");
    if (!within(cost.amount_minor, 1, most_money)) refuse("el monto debe ser mayor que cero");
    if (cost.rate_e6.value_or(1) < 1) refuse("el tipo de cambio no es válido");
    if (!cost.rate_e6 && cost.currency_code != "CLP" && cost.currency_code != import.currency_code)
        refuse("indica el tipo de cambio de {} para este costo", cost.currency_code);
    if (given(input.allocation_basis)) cost.allocation_basis = read_allocation_basis(*input.allocation_basis);
    if (given(input.supplier_uid))
        cost.supplier_id = found(view.row<int64_t>("SELECT id FROM suppliers WHERE uid = ?1", input.supplier_uid),
                                 "el proveedor del costo");
    cost.cost_date = optional_date("la fecha del costo", trimmed(input.cost_date));
    cost.description = optional_text(input.description, 200, "la descripción");
    return cost;
}

// Adds the cost, or rewrites the one with that id.
int64_t write_cost(Change& change, int64_t import_id, optional<int64_t> id, const ImportCost& cost) {
    return change.value<int64_t>(
        "INSERT INTO import_costs (id, import_id, created_at, kind, description, supplier_id, currency_code,"
        " amount_minor, rate_e6, is_estimate, recoverable_tax, allocation_basis, document_ref, cost_date)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14)"
        " ON CONFLICT (id) DO UPDATE SET kind = ?4, description = ?5, supplier_id = ?6, currency_code = ?7,"
        " amount_minor = ?8, rate_e6 = ?9, is_estimate = ?10, recoverable_tax = ?11, allocation_basis = ?12,"
        " document_ref = ?13, cost_date = ?14 RETURNING id",
        id, import_id, change.now, cost.kind, cost.description, cost.supplier_id, cost.currency_code, cost.amount_minor,
        cost.rate_e6, cost.is_estimate, cost.recoverable_tax, cost.allocation_basis, cost.document_ref, cost.cost_date);
}

// Owes the cost, and pays it at once if the user already has. Answers what the history says of it.
string take_to_money(Change& change, const ImportCost& cost, const ImportCostInput& input, const string& due) {
    int64_t pesos = import_cost_clp(change, cost.id);
    if (pesos < 1) refuse("falta el tipo de cambio para llevar este costo a Dinero");
    int64_t payable = open_payable(change, {"IMP", cost.id, cost.supplier_id, due, pesos});
    if (input.payment == "por_pagar") return fmt::format(" · queda en Dinero que debes (vence {})", due);
    if (!input.paid_method) refuse("indica el medio de pago");
    auto paid = record_payment(change, {NewPayment::payable, payable, cost.supplier_id, pesos, *input.paid_method,
                                        cost.cost_date.value_or(change.today), input.paid_account_uid});
    return fmt::format(" · pagado ({}) · {}", payment_method_label(paid.method), paid.number);
}

}  // namespace

int64_t void_import_cost(Change& change, const ImportCost& cost, const string& reason) {
    change.run("UPDATE import_costs SET status = 'anulado' WHERE id = ?1", cost.id);
    return void_payable(change, "IMP", cost.id, reason);
}

ImportDetail add_import_cost(Change& change, const string& uid, const ImportCostInput& input) {
    ImportHeader import = load_open_import(change, uid).header;
    ImportCost cost = checked_cost(change, import, input);
    bool to_money = !cost.is_estimate && input.payment.value_or("no_registrar") != "no_registrar";
    if (to_money && input.payment != "pagado" && input.payment != "por_pagar")
        refuse("indica si el costo está pagado o por pagar");
    if (to_money) change.require("dinero.registrar");
    string due =
        optional_date("el vencimiento", trimmed(input.due_date)).value_or(cost.cost_date.value_or(change.today));

    cost.id = write_cost(change, import.id, nullopt, cost);
    const string& label = import_cost_label(cost.kind);
    string text = fmt::format("Costo {} {}: {}", cost.is_estimate ? "estimado" : "real", lower(label),
                              cost.description.value_or(label));
    if (to_money) text += take_to_money(change, cost, input, due);
    change.note("importacion.costo", "importacion", uid, text);
    return import_within_range(change, uid);
}

ImportDetail update_import_cost(Change& change, const string& uid, int64_t cost_id, const ImportCostInput& input) {
    ImportDetail import = load_open_import(change, uid);
    ImportCost stored = find_cost(import, cost_id, true);
    if (!stored.counts() || stored.payable_id) refuse("este costo ya está en Dinero: anúlalo y regístralo de nuevo");
    ImportCost cost = checked_cost(change, import.header, input);
    write_cost(change, import.header.id, cost_id, cost);
    change.note("importacion.costo", "importacion", uid,
                import_cost_label(cost.kind) + " actualizado" +
                    (stored.is_estimate && !cost.is_estimate ? ": ahora es el monto real" : ""));
    return import_within_range(change, uid);
}

ImportDetail remove_import_cost(Change& change, const string& uid, int64_t cost_id,
                                const optional<string>& typed_reason) {
    ImportCost cost = find_cost(load_open_import(change, uid), cost_id);
    const string& label = import_cost_label(cost.kind);
    if (cost.is_estimate) {
        change.run("DELETE FROM import_costs WHERE id = ?1", cost_id);
        change.note("importacion.costo", "importacion", uid, "Estimado quitado: " + label);
    } else {
        auto reason = trimmed(typed_reason);
        if (!reason) refuse("escribe el motivo: los costos reales se anulan, no se borran");
        int64_t payments = void_import_cost(change, cost, "Costo de importación anulado: " + *reason);
        change.note("importacion.costo", "importacion", uid,
                    fmt::format("Costo anulado: {} · {}{}", label, *reason,
                                payments ? " · sus pagos se anularon y el dinero vuelve a la cuenta" : ""),
                    reason);
    }
    return import_within_range(change, uid);  // without a declared duty or VAT the rates count again, and may give more
}

// A debt outlives the closing of its import.
ImportDetail pay_import_cost(Change& change, const string& uid, int64_t cost_id, int64_t amount_minor,
                             const string& method, const string& typed_date, const optional<string>& account_uid) {
    ImportCost cost = find_cost(load_import(change, uid), cost_id);
    int64_t owed = cost.payable_amount_minor.value_or(0) - cost.payable_paid_minor.value_or(0);
    if (owed < 1) refuse("este costo no tiene saldo por pagar");
    if (amount_minor < 1 || amount_minor > owed) refuse("el monto debe ser mayor que cero y no superar el saldo");
    string date = require_date("la fecha del pago", typed_date);
    auto paid = record_payment(
        change, {NewPayment::payable, *cost.payable_id, cost.supplier_id, amount_minor, method, date, account_uid});
    change.note("importacion.pagar", "importacion", uid,
                fmt::format("{} de {} ({}) · {}", amount_minor == owed ? "Pago final" : "Abono",
                            lower(import_cost_label(cost.kind)), payment_method_label(paid.method), paid.number));
    return import_detail(change, uid);
}

}  // namespace orvane
