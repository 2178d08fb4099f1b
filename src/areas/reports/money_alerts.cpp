// The alerts about money: the cash ahead, what is owed either way, and the month's budget.
#include "areas/reports/alert_rules.hpp"
#include "areas/tax/duties.hpp"
#include "areas/tax/tax.hpp"
#include "base/date.hpp"
#include "base/month.hpp"
#include "store/words.hpp"

namespace orvane {
namespace {

using enum AlertSeverity;

struct Payables {
    int64_t count = 0, pending_minor = 0;
    bool with_duties = false;
    vector<AlertLine> lines;
};

Payables payables_between(Facts& facts, const string& from, const string& to) {
    auto items = facts.money().calendar;
    std::erase_if(items, [&](auto& item) { return item.comes_in() || item.date < from || item.date > to; });
    Payables payables{std::ssize(items)};
    for (auto& item : items) {
        payables.pending_minor += item.amount_minor;
        payables.with_duties |= item.kind == CalendarKind::sueldos_e_impuestos;
    }
    payables.lines = examples(items, [](auto& item) -> AlertLine {
        return {item.party + " · " + item.label, format_pesos(item.amount_minor) + " · " + dmy_date_text(item.date),
                item.link};
    });
    return payables;
}

vector<MoneyAccount> overdrawn(const MoneyOverview& money) {
    auto accounts = money.accounts;
    std::erase_if(accounts, [](auto& account) { return account.balance_minor >= 0 || is_outside(account.name); });
    return accounts;
}

Alert below_zero(const MoneyOverview& money, const vector<MoneyAccount>& accounts) {
    int64_t missing = 0;
    for (auto& account : accounts) missing += account.balance_minor;
    const bool many = accounts.size() > 1;
    string detail = fmt::format("{} {}.", many ? "Les faltan" : "Le falta", format_pesos(-missing));
    if (money.shortfall_week)
        detail += fmt::format(" Con lo que debes pagar, la semana del {} quedarías en {}.",
                              dmy_date_text(*money.shortfall_week), format_pesos(money.lowest_minor));
    return {.severity = alta,
            .title = many ? fmt::format("{} cuentas están en negativo", accounts.size())
                          : accounts[0].name + " está en negativo",
            .detail = detail + " Si en tu cartola no es así, falta anotar un cobro o un traspaso.",
            .count = std::ssize(accounts),
            .amount_minor = missing,
            .href = "/dinero?tab=cuentas",
            .action = "Ver tus cuentas",
            .lines = examples(accounts, [](auto& account) -> AlertLine {
                return {account.name, format_pesos(account.balance_minor)};
            })};
}

struct ReopenedMonth {
    string period;
    int64_t declared_minor;
    RECORD(period, declared_minor)
};

struct Debtor {
    string name, first_due;
    int64_t overdue_minor, sales;
    RECORD(name, first_due, overdue_minor, sales)
};

struct Overspent {
    string name;
    int64_t spent_minor, budget_minor;
    RECORD(name, spent_minor, budget_minor)
};

}  // namespace

optional<Alert> negative_cash(Facts& facts) {
    auto& money = facts.money();
    if (auto below = overdrawn(money); !below.empty()) return below_zero(money, below);
    if (!money.shortfall_week) return nullopt;
    return Alert{
        .severity = alta,
        .title = "Tu caja proyectada queda en negativo",
        .detail = fmt::format("Con lo que tienes hoy ({}), lo que te deben y lo que debes pagar, la semana del {} "
                              "quedarías en {}.",
                              format_pesos(money.cash_minor), dmy_date_text(*money.shortfall_week),
                              format_pesos(money.lowest_minor)),
        .count = 1,
        .amount_minor = money.lowest_minor,
        .href = "/dinero",
        .action = "Ver el flujo de caja"};
}

optional<Alert> overdue_collections(Facts& facts) {
    const string& today = facts.view.today;
    auto debtors = facts.view.rows<Debtor>(
        "SELECT ifnull(c.name, 'Cliente ocasional'), min(r.due_date), sum(r.amount_minor - r.paid_minor), count(*)"
        " FROM receivables r LEFT JOIN customers c ON c.id = r.customer_id"
        " WHERE r.status = 'abierta' AND r.amount_minor > r.paid_minor AND r.due_date < ?1"
        " GROUP BY 1 ORDER BY 3 DESC, 2, 1",
        today);
    if (debtors.empty()) return nullopt;
    int64_t overdue = 0, sales = 0;
    for (auto& debtor : debtors) overdue += debtor.overdue_minor, sales += debtor.sales;
    return Alert{.severity = alta,
                 .title = counted(debtors.size(), "cliente te debe", "clientes te deben") + " dinero atrasado",
                 .detail = fmt::format("{} vencido en {}.", format_pesos(overdue), counted(sales, "venta", "ventas")),
                 .count = std::ssize(debtors),
                 .amount_minor = overdue,
                 .href = facts.view.can("dinero.ver") ? "/dinero?tab=por_cobrar" : "/ventas?tab=por_cobrar",
                 .action = "Ver quién te debe",
                 .lines = examples(debtors, [&](auto& debtor) -> AlertLine {
                     return {debtor.name, fmt::format("{} · {} d", format_pesos(debtor.overdue_minor),
                                                      days_between(debtor.first_due, today))};
                 })};
}

optional<Alert> overdue_payments(Facts& facts) {
    auto late = payables_between(facts, "", facts.day(-1));
    if (late.count == 0) return nullopt;
    return Alert{.severity = alta,
                 .title = counted(late.count, "pago atrasado", "pagos atrasados"),
                 .detail = fmt::format("Suman {}{}. Si algo ya está pagado, anótalo.", format_pesos(late.pending_minor),
                                       late.with_duties ? ", con sueldos e impuestos" : ""),
                 .count = late.count,
                 .amount_minor = late.pending_minor,
                 .href = "/dinero?tab=calendario",
                 .action = "Ver qué debes",
                 .lines = late.lines};
}

optional<Alert> coming_payments(Facts& facts) {
    const int64_t days = facts.settings.due_soon_days;
    auto coming = payables_between(facts, facts.view.today, facts.day(days));
    if (coming.count == 0) return nullopt;
    return Alert{
        .severity = media,
        .title = fmt::format("{} en los próximos {} días", counted(coming.count, "pago vence", "pagos vencen"), days),
        .detail = fmt::format("Necesitas {} para cubrirlos.", format_pesos(coming.pending_minor)),
        .count = coming.count,
        .amount_minor = coming.pending_minor,
        .href = "/dinero?tab=calendario",
        .action = "Ver el calendario",
        .lines = coming.lines};
}

optional<Alert> undeclared_taxes(Facts& facts) {
    auto months = late_f29_months(facts.view);
    if (months.empty()) return nullopt;
    auto link = [](const string& month) { return "/contabilidad?tab=f29&periodo=" + month; };
    return Alert{
        .severity = alta,
        .title = months.size() == 1 ? fmt::format("El F29 de {} sigue sin declarar", month_name(months[0]))
                                    : fmt::format("{} F29 siguen sin declarar", months.size()),
        .detail = "El plazo ya pasó: declara en sii.cl y márcalo aquí. Si ya lo hiciste, solo falta marcarlo.",
        .count = std::ssize(months),
        .href = link(months.back()),
        .action = "Ver el F29",
        .lines = examples(months, [&](auto& month) -> AlertLine {
            return {month_name(month), "venció el " + dmy_date_text(f29_due_date(facts.view, month)), link(month)};
        })};
}

optional<Alert> changed_taxes(Facts& facts) {
    vector<AlertLine> months;
    string detail;
    auto tell = [&](const string& month, const string& what, const string& of_one) {
        months.push_back({month_name(month), what, "/contabilidad?tab=f29&periodo=" + month});
        detail = months.size() == 1 ? of_one
                                    : "Los reabriste, o cambió algo después de declararlos: cada uno dice qué falta.";
    };
    for (auto& [month, declared_minor] : facts.view.rows<ReopenedMonth>(
             "SELECT period, declared_91 FROM f29_periods WHERE status = 'borrador' AND declared_91 IS NOT NULL"
             " ORDER BY period"))
        tell(month, "reabierto · habías declarado " + format_pesos(declared_minor),
             fmt::format("Lo reabriste después de declarar {}: márcalo de nuevo al terminar.",
                         format_pesos(declared_minor)));
    for (auto& month : months_to_correct(facts.view))
        tell(month, "cambió después de declararlo",
             "Cambió algo después de declararlo: ahí ves si debes rectificarlo en sii.cl.");
    if (months.empty()) return nullopt;
    return Alert{.severity = alta,
                 .title = months.size() == 1 ? "Revisa el F29 de " + months[0].label
                                             : fmt::format("Revisa {} F29 que ya habías declarado", months.size()),
                 .detail = detail,
                 .count = std::ssize(months),
                 .href = *months[0].href,
                 .action = "Ver el F29",
                 .lines = examples(months, std::identity())};
}

optional<Alert> over_budget(Facts& facts) {
    auto categories = facts.view.rows<Overspent>(
        "SELECT k.name, sum(g.total_minor) AS spent, k.monthly_budget_minor AS budget"
        " FROM counted_expenses g CROSS JOIN expense_categories k ON k.id = g.category_id"
        " WHERE g.expense_date BETWEEN date(?1, 'start of month') AND ?1"
        " AND k.archived_at IS NULL AND budget > 0"
        " GROUP BY k.id HAVING spent > budget ORDER BY spent - budget DESC, k.name COLLATE spanish",
        facts.view.today);
    if (categories.empty()) return nullopt;
    int64_t excess = 0;
    for (auto& category : categories) excess += category.spent_minor - category.budget_minor;
    return Alert{
        .severity = media,
        .title = counted(categories.size(), "categoría de gastos va", "categorías de gastos van") +
                 " sobre el presupuesto del mes",
        .detail = fmt::format("En total, {} más de lo presupuestado.", format_pesos(excess)),
        .count = std::ssize(categories),
        .amount_minor = excess,
        .href = "/gastos",
        .action = "Ver gastos",
        .lines = examples(categories, [](auto& category) -> AlertLine {
            return {category.name, format_pesos(category.spent_minor) + " de " + format_pesos(category.budget_minor)};
        })};
}

}  // namespace orvane
