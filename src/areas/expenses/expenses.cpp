#include "areas/expenses/expenses.hpp"

#include "areas/business/profile.hpp"
#include "areas/money/accounts.hpp"
#include "areas/purchases/suppliers.hpp"
#include "base/date.hpp"
#include "base/limits.hpp"
#include "base/money.hpp"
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
    expense.due_date = optional_date("el vencimiento", input.due_date).value_or(expense.date);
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
    if (input.paid_method)
        return {uid, pay(change, uid, "Pagado",
                         {NewPayment::payable, payable, expense.supplier_id, total, *input.paid_method, expense.date,
                          input.paid_account_uid})};
    change.note("gasto.registrar", "gasto", uid, fmt::format("Queda en Dinero que debes (vence {})", expense.due_date));
    return {uid};
}

ExpenseDetail register_expense(Change& change, const ExpenseInput& input) {
    return expense_detail(change, record_expense(change, input).uid);
}

int64_t record_expense_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                               const string& date, const optional<string>& account_uid) {
    ExpenseDetail expense = find_expense(change, uid);
    if (expense.summary.status == ExpenseStatus::anulado) refuse("el gasto está anulado");
    int64_t pending = expense.summary.total_minor - expense.summary.paid_minor;
    if (amount_minor < 1 || amount_minor > pending) refuse("el monto debe ser mayor que cero y no superar el saldo");
    string paid_on = require_date("la fecha del pago", date);
    auto payable = unpaid_payable(change, "GAS", expense.id);
    if (!payable) refuse("el gasto no tiene saldo por pagar");
    return pay(change, uid, amount_minor == pending ? "Pago final" : "Abono",
               {NewPayment::payable, *payable, expense.supplier_id, amount_minor, method, paid_on, account_uid});
}

ExpenseDetail pay_expense(Change& change, const string& uid, int64_t amount_minor, const string& method,
                          const string& date, const optional<string>& account_uid) {
    record_expense_payment(change, uid, amount_minor, method, date, account_uid);
    return expense_detail(change, uid);
}

ExpenseDetail void_expense(Change& change, const string& uid, const string& given_reason) {
    string reason = require_void_reason(given_reason);
    ExpenseDetail expense = find_expense(change, uid);
    if (expense.summary.status == ExpenseStatus::anulado) refuse("el gasto ya está anulado");
    change.run("UPDATE expenses SET status = 'anulado', void_reason = ?2 WHERE id = ?1", expense.id, reason);
    change.note("gasto.anular", "gasto", uid, "Anulado: " + reason, reason);
    if (void_payable(change, "GAS", expense.id, "Gasto anulado: " + reason) > 0)
        change.note("gasto.anular", "gasto", uid, "Pagos anulados: el dinero vuelve a la cuenta");
    return expense_detail(change, uid);
}

}  // namespace orvane
