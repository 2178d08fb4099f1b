#include "areas/expenses/expenses.hpp"

namespace orvane {

#define EXPENSE_COLUMNS                                                                                             \
    " g.uid, g.number, g.expense_date, g.due_date, g.category_id, k.name, k.group_name, v.name, g.description,"     \
    " ifnull(g.quantity_milli, 1000), ifnull(g.unit_minor, g.total_minor), g.total_minor, ifnull(b.paid_minor, 0)," \
    " g.status, CASE WHEN g.status = 'anulado' THEN 'anulado' WHEN b.paid_minor >= g.total_minor THEN 'pagado'"     \
    "  WHEN b.paid_minor > 0 THEN 'abonado' ELSE 'por_pagar' END"
#define EXPENSE_TABLES                                                         \
    " FROM expenses g CROSS JOIN expense_categories k ON k.id = g.category_id" \
    " LEFT JOIN suppliers v ON v.id = g.supplier_id"                           \
    " LEFT JOIN payables b ON b.source_type = 'GAS' AND b.source_id = g.id"    \
    "  AND b.installment = 1 AND b.status <> 'anulada'"

#define SUCH_EXPENSES                                                                                               \
    EXPENSE_TABLES                                                                                                  \
    " WHERE g.expense_date BETWEEN ifnull(?2, '') AND ifnull(?3, '9999-12-31') AND (?4 OR g.status = 'registrado')" \
    " AND (?5 IS NULL OR g.category_id = ?5) AND finds(?1, g.number, g.description, k.name, v.name)"

vector<ExpenseSummary> list_expenses(View& view, const ExpenseFilter& filter, const optional<Stretch>& stretch) {
    auto [from, count] = stretch.value_or(Stretch{0, 5000});
    return view.rows<ExpenseSummary>(
        "SELECT" EXPENSE_COLUMNS SUCH_EXPENSES " ORDER BY g.expense_date DESC, g.id DESC LIMIT ?6 OFFSET ?7",
        filter.query, filter.from, filter.to, filter.include_void.value_or(false), filter.category_id, count, from);
}

vector<CategorySum> expense_sums(View& view, const ExpenseFilter& filter) {
    return view.rows<CategorySum>(
        "SELECT k.name, count(*), sum(iif(g.status = 'registrado', g.total_minor, 0)) AS spent,"
        " sum(iif(g.status = 'registrado', g.total_minor - ifnull(b.paid_minor, 0), 0))" SUCH_EXPENSES
        " GROUP BY k.id ORDER BY spent DESC, k.id",
        filter.query, filter.from, filter.to, filter.include_void.value_or(false), filter.category_id);
}

ExpenseDetail find_expense(const View& view, const string& uid) {
    auto expense = view.row<ExpenseDetail>("SELECT g.id, g.supplier_id," EXPENSE_COLUMNS
                                           ", v.uid, g.net_minor, g.tax_minor, g.void_reason, g.notes" EXPENSE_TABLES
                                           " WHERE g.uid = ?1",
                                           uid);
    return found(expense, "ese gasto");
}

ExpenseDetail expense_detail(View& view, const string& uid) {
    view.require("dinero.ver");
    ExpenseDetail expense = find_expense(view, uid);
    expense.payments = payments_made(view, "GAS", expense.id);
    expense.timeline = timeline(view, "gasto", uid, "");
    return expense;
}

}  // namespace orvane
