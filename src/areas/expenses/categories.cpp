#include "areas/expenses/categories.hpp"

#include "base/limits.hpp"
#include "base/text.hpp"
#include "store/migrate.hpp"
#include "store/page_table.hpp"

namespace orvane {
namespace {

const string select_categories =
    "SELECT id, name, behavior, group_name, monthly_budget_minor, archived_at IS NOT NULL FROM expense_categories";

// The migrations sow them, so a business that is made and forgotten tells which they are.
const PageTable first_categories_for_page("FIRST_EXPENSE_CATEGORIES", [] {
    Database db(":memory:", OpenMode::create);
    migrate(db);
    return db.rows<ExpenseCategory>(select_categories + " ORDER BY id");
});

ExpenseCategory checked_category(const ExpenseCategoryInput& input) {
    ExpenseCategory category{
        .name = require_text(input.name, 60, "el nombre de la categoría es obligatorio (hasta 60 caracteres)"),
        .behavior = input.fixed ? ExpenseBehavior::fijo : ExpenseBehavior::variable,
        .group_name = trim(input.group_name.value_or(""))};
    if (count_chars(category.group_name) > 60) refuse("el grupo puede tener hasta 60 caracteres");
    if (category.group_name.empty()) category.group_name = "Otros";
    int64_t budget = input.monthly_budget_minor.value_or(0);
    if (!within(budget, 0, most_money)) refuse("el presupuesto no puede ser negativo");
    if (budget > 0) category.monthly_budget_minor = budget;
    return category;
}

void note(Change& change, int64_t id, const string& name, string_view what) {
    change.note("gasto.categoria", "categoria", std::to_string(id), fmt::format("Categoría {} {}", name, what));
}

void create(Change& change, const ExpenseCategory& category) {
    int64_t id = change.insert(
        "INSERT INTO expense_categories (name, behavior, group_name, monthly_budget_minor) VALUES (?1, ?2, ?3, ?4)",
        category.name, category.behavior, category.group_name, category.monthly_budget_minor);
    note(change, id, category.name, "creada");
}

void update(Change& change, int64_t id, const ExpenseCategory& category, bool archived) {
    auto before = found(change.row<ExpenseCategory>(select_categories + " WHERE id = ?1", id), "la categoría");
    change.run(
        "UPDATE expense_categories SET name = ?2, behavior = ?3, group_name = ?4, monthly_budget_minor = ?5,"
        " archived_at = iif(?6, ifnull(archived_at, ?7), NULL) WHERE id = ?1",
        id, category.name, category.behavior, category.group_name, category.monthly_budget_minor, archived, change.now);
    note(change, id, category.name, archived == before.archived ? "modificada" : archived ? "archivada" : "reactivada");
}

}  // namespace

vector<ExpenseCategory> expense_categories(const View& view) {
    return view.rows<ExpenseCategory>(select_categories +
                                      " WHERE archived_at IS NULL"
                                      " ORDER BY name COLLATE spanish, id");
}

vector<ExpenseCategory> expense_categories_all(View& view) {
    view.require("dinero.ver");
    return view.rows<ExpenseCategory>(
        select_categories + " ORDER BY archived_at IS NOT NULL, group_name COLLATE spanish, name COLLATE spanish, id");
}

vector<ExpenseCategory> add_expense_category(Change& change, const string& name, bool fixed) {
    create(change, checked_category({.name = name, .fixed = fixed}));
    return expense_categories(change);
}

vector<ExpenseCategory> save_expense_category(Change& change, const ExpenseCategoryInput& input) {
    if (input.id) update(change, *input.id, checked_category(input), input.archived);
    else create(change, checked_category(input));
    return expense_categories_all(change);
}

}  // namespace orvane
