#include "areas/expenses/expenses.hpp"

#include "areas/business/profile.hpp"
#include "areas/money/accounts.hpp"
#include "areas/money/recurring.hpp"
#include "areas/purchases/suppliers.hpp"
#include "base/date.hpp"
#include "base/limits.hpp"
#include "base/money.hpp"
#include "base/seen.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

struct Price {
    int64_t total_minor;
    optional<int64_t> quantity_milli, unit_minor;  // both or neither: neither is one unit at the total
};

Price checked_price(const ExpenseInput& input) {
    int64_t quantity = input.quantity_milli.value_or(1000);
    if (!within(quantity, 1, most_milli)) refuse("la cantidad debe ser mayor que cero");
    if (auto unit = input.unit_minor) {
        if (!within(unit, 0, most_money)) refuse("el valor no puede ser negativo");
        return {require_amount(div_round(Wide(quantity) * *unit, 1000)), quantity, unit};
    }
    int64_t total = require_amount(input.total_minor);
    if (quantity == 1000) return {total};
    return {total, quantity, mul_div(total, 1000, quantity)};
}

// The expense as it will be stored, once everything that the user typed has been checked.
struct CheckedExpense {
    string category;
    optional<int64_t> supplier_id;
    string description;
    Price price;
    string date, due_date;
    optional<string> notes;
    int64_t net_minor;
};

CheckedExpense check(View& view, const ExpenseInput& input) {
    auto category = view.row<string>("SELECT name FROM expense_categories WHERE id = ?1 AND archived_at IS NULL",
                                     input.category_id);
    CheckedExpense expense{found(category, "la categoría")};
    if (given(input.supplier_uid)) expense.supplier_id = find_supplier(view, *input.supplier_uid).id;
    expense.description = require_text(input.description, 200, "describe el gasto (hasta 200 caracteres)");
    expense.price = checked_price(input);
    expense.date = require_date("la fecha", input.date);
    expense.due_date = optional_date("el vencimiento", input.due_date, agreed_years).value_or(expense.date);
    if (expense.due_date < expense.date) refuse("el vencimiento no puede ser anterior al gasto");
    expense.notes = optional_text(input.notes, 1000, "las notas");
    // VAT is only ever taken out: what was typed is what the expense costs.
    int64_t rate_ppm = input.tax_included ? vat_rate_ppm(view).value_or(0) : 0;
    expense.net_minor = mul_div(expense.price.total_minor, 1'000'000, 1'000'000 + rate_ppm, Rounding::even);
    return expense;
}

int64_t pay(Change& change, const string& uid, string_view what, const NewPayment& payment) {
    auto [id, number, method] = record_payment(change, payment);
    change.note("gasto.pagar", "gasto", uid, fmt::format("{} ({}) · {}", what, payment_method_label(method), number));
    return id;
}

}  // namespace

RecordedExpense record_expense(Change& change, const ExpenseInput& input) {
    CheckedExpense expense = check(change, input);
    if (input.recurring_id && input.recurring_due) {
        auto due = recurring_due(change, *input.recurring_id, expense.date).date;
        if (due != input.recurring_due)
            throw Error("cambiado",
                        fmt::format("el pago recurrente del {} ya se registró en otra ventana: revisa tus gastos"
                                    " antes de anotarlo otra vez",
                                    dmy_date_text(*input.recurring_due)));
    }
    auto [total, quantity, unit] = expense.price;
    string uid = change.new_uid(), number = change.number("GAS");
    int64_t id = change.insert(
        "INSERT INTO expenses (uid, number, category_id, supplier_id, expense_date, due_date, description, net_minor,"
        " tax_minor, total_minor, quantity_milli, unit_minor, recurring_schedule_id, notes, created_by, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16)",
        uid, number, input.category_id, expense.supplier_id, expense.date, expense.due_date, expense.description,
        expense.net_minor, total - expense.net_minor, total, quantity, unit, input.recurring_id, expense.notes,
        change.user().id, change.now);
    int64_t payable = open_payable(change, {"GAS", id, expense.supplier_id, expense.due_date, total});
    change.note("gasto.registrar", "gasto", uid,
                fmt::format("{} registrado · {} · {}", number, expense.category, expense.description));
    if (input.paid_method) {
        int64_t paid = input.paid_minor.value_or(total);
        if (!within(paid, 1, total)) refuse("lo pagado debe ser mayor que cero y no superar el total del gasto");
        string paid_on = optional_date("la fecha del pago", input.paid_on).value_or(expense.date);
        return {uid, pay(change, uid, paid == total ? "Pagado" : "Abono",
                         {NewPayment::payable, payable, expense.supplier_id, paid, *input.paid_method, paid_on,
                          input.paid_account_uid})};
    }
    change.note("gasto.registrar", "gasto", uid, fmt::format("Queda en Dinero que debes (vence {})", expense.due_date));
    return {uid};
}

ExpenseDetail register_expense(Change& change, const ExpenseInput& input) {
    return expense_detail(change, record_expense(change, input).uid);
}

int64_t record_expense_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                               const string& date, const optional<string>& account_uid,
                               const optional<int64_t>& seen_minor) {
    ExpenseDetail expense = find_expense(change, uid);
    if (expense.summary.status == ExpenseStatus::anulado) refuse("el gasto está anulado");
    int64_t pending = expense.summary.total_minor - expense.summary.paid_minor;
    require_seen("el saldo", pending, seen_minor, format_pesos);
    if (amount_minor < 1 || amount_minor > pending) refuse("el monto debe ser mayor que cero y no superar el saldo");
    string paid_on = require_date("la fecha del pago", date);
    auto payable = unpaid_payable(change, "GAS", expense.id);
    if (!payable) refuse("el gasto no tiene saldo por pagar");
    return pay(change, uid, amount_minor == pending ? "Pago final" : "Abono",
               {NewPayment::payable, *payable, expense.supplier_id, amount_minor, method, paid_on, account_uid});
}

ExpenseDetail pay_expense(Change& change, const string& uid, int64_t amount_minor, const string& method,
                          const string& date, const optional<string>& account_uid,
                          const optional<int64_t>& seen_minor) {
    record_expense_payment(change, uid, amount_minor, method, date, account_uid, seen_minor);
    return expense_detail(change, uid);
}

ExpenseDetail void_expense_payment(Change& change, const string& uid, const string& number,
                                   const string& given_reason) {
    string reason = require_void_reason(given_reason);
    ExpenseDetail expense = find_expense(change, uid);
    change.note("pago.anular", "gasto", uid,
                void_payment(change, payments_made(change, "GAS", expense.id), number, reason).told, reason);
    return expense_detail(change, uid);
}

ExpenseDetail void_expense(Change& change, const string& uid, const string& given_reason,
                           const optional<int64_t>& seen_minor) {
    string reason = require_void_reason(given_reason);
    ExpenseDetail expense = find_expense(change, uid);
    if (expense.summary.status == ExpenseStatus::anulado) refuse("el gasto ya está anulado");
    require_seen("el saldo", expense.summary.total_minor - expense.summary.paid_minor, seen_minor, format_pesos);
    change.run("UPDATE expenses SET status = 'anulado', void_reason = ?2 WHERE id = ?1", expense.id, reason);
    change.note("gasto.anular", "gasto", uid, "Anulado: " + reason, reason);
    if (void_payable(change, "GAS", expense.id, "Gasto anulado: " + reason) > 0)
        change.note("gasto.anular", "gasto", uid, "Pagos anulados: el dinero vuelve a la cuenta");
    return expense_detail(change, uid);
}

void classify_expense(Change& change, const string& uid, const string& kind) {
    change.run("UPDATE expenses SET purchase_kind = ?2 WHERE uid = ?1", uid, kind);
}

}  // namespace orvane
