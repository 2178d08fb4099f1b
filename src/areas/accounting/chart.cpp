#include "areas/accounting/chart.hpp"

#include "base/text.hpp"
#include "store/migrate.hpp"
#include "store/page_table.hpp"

namespace orvane {
namespace {

constexpr const char* map_setting = "contabilidad";
constexpr int64_t deepest_level = 4;

vector<LedgerAccount> read_accounts(Database& db) {
    return db.rows<LedgerAccount>(
        "SELECT a.id, a.code, a.name, a.simple_name, a.nature, a.is_postable, p.code, a.archived_at IS NOT NULL,"
        " 1 + length(a.code) - length(replace(a.code, '.', ''))"
        " FROM accounting_accounts a LEFT JOIN accounting_accounts p ON p.id = a.parent_id ORDER BY a.code");
}

// The chart that a new business begins with.
const PageTable chart_for_page("LEDGER_ACCOUNTS", [] {
    Database db(":memory:", OpenMode::create);
    migrate(db);
    return read_accounts(db);
});

// The whole map as it applies: every concept, and every group that some category is in.
AccountingMap applied_map(const View& view, const Chart& chart) {
    AccountingMap applied;
    for (auto& row : accounting_concepts)
        applied.concepts[string(text_of(row.key))] = chart.concept_account(row.key).code;
    for (auto& group : view.rows<string>("SELECT DISTINCT group_name FROM expense_categories"))
        applied.groups[group] = chart.group_account(group).code;
    return applied;
}

string rename_account(Change& change, const string& code, const string& name, const optional<string>& simple_name) {
    if (!change.run("UPDATE accounting_accounts SET name = ?2, simple_name = ?3 WHERE code = ?1", code, name,
                    simple_name))
        not_found("la cuenta");
    return fmt::format("Cuenta {} renombrada: {}", code, name);
}

// Numbers from 90 on are kept for "others", which stay last.
string next_code(const View& view, const LedgerAccount& parent) {
    int64_t last = view.value<int64_t>(
        "SELECT ifnull(max(n), 0) FROM ("
        " SELECT CAST(substr(code, length(?2) + 2) AS INTEGER) AS n FROM accounting_accounts WHERE parent_id = ?1"
        ") WHERE n < 90",
        parent.id, parent.code);
    return fmt::format("{}.{:02}", parent.code, last + 1);
}

// From now on the parent only groups, and what was posted to it goes to its first sub-account.
void hand_down(Change& change, const Chart& chart, const LedgerAccount& parent, const string& child_code) {
    if (change.value<bool>("SELECT EXISTS (SELECT 1 FROM journal_entry_lines l"
                           " JOIN journal_entries e ON e.id = l.journal_entry_id"
                           " WHERE l.account_id = ?1 AND e.status = 'contabilizado')",
                           parent.id))
        refuse("esa cuenta ya tiene asientos guardados: crea la subcuenta bajo su cuenta madre");
    change.run("UPDATE accounting_accounts SET is_postable = 0 WHERE id = ?1", parent.id);
    AccountingMap moved = applied_map(change, chart);
    for (auto* choices : {&moved.concepts, &moved.groups})
        for (auto& [key, code] : *choices)
            if (code == parent.code) code = child_code;
    change.set_setting(map_setting, moved);
}

string add_sub_account(Change& change, const string& parent_code, const string& name,
                       const optional<string>& simple_name) {
    if (parent_code.empty()) refuse("elige la cuenta madre");
    Chart chart(change);
    auto* parent = chart.find(parent_code);
    if (!parent) not_found("la cuenta madre");
    if (parent->level >= deepest_level) refuse("se permiten hasta {} niveles de cuentas", deepest_level);
    string code = next_code(change, *parent);
    if (chart.find(code)) throw Error("base_de_datos", "esa cuenta no admite más subcuentas");
    if (parent->postable) hand_down(change, chart, *parent, code);
    change.run(
        "INSERT INTO accounting_accounts (code, name, simple_name, parent_id, nature) VALUES (?1, ?2, ?3, ?4, ?5)",
        code, name, simple_name, parent->id, parent->nature);
    return fmt::format("Cuenta {} creada: {}", code, name);
}

}  // namespace

Chart::Chart(const View& view) : concepts_(accounting_concepts.size()) {
    for (auto& account : read_accounts(view.company.db)) accounts_.emplace(account.code, account);
    auto stored = view.setting<AccountingMap>(map_setting);
    for (auto& row : accounting_concepts) {
        auto* chosen = choose(stored.concepts, string(text_of(row.key)));
        concepts_[size_t(row.key)] = chosen ? chosen : by_default(row.default_code);
    }
    for (auto& [group, code] : expense_group_defaults) groups_[group] = by_default(code);
    for (auto& [group, code] : stored.groups)
        if (auto* chosen = choose(stored.groups, group)) groups_[group] = chosen;
}

const LedgerAccount* Chart::find(string_view code) const {
    auto account = accounts_.find(code);
    return account == accounts_.end() ? nullptr : &account->second;
}

const LedgerAccount& Chart::group_account(string_view group) const {
    auto own = groups_.find(group);
    return own == groups_.end() ? concept_account(Concept::otros_gastos) : *own->second;
}

const LedgerAccount* Chart::choose(const map<string, string>& choices, const string& key) const {
    auto* account = choices.contains(key) ? find(choices.at(key)) : nullptr;
    return account && account->usable() ? account : nullptr;
}

// A default that has become a grouping account is stood in for by its first sub-account.
const LedgerAccount* Chart::by_default(const string& code) {
    if (string first = code + ".01"; find(first)) return by_default(first);
    if (auto* account = find(code)) return account;
    return &(missing_[code] = {.code = code, .name = code, .nature = AccountNature::gasto});
}

void refuse_account(string_view code) {
    refuse("la cuenta {} no existe o es de agrupación: elige una cuenta de detalle", code);
}

vector<LedgerAccount> ledger_accounts(View& view) {
    view.require("contabilidad.ver");
    return read_accounts(view.company.db);
}

vector<LedgerAccount> save_ledger_account(Change& change, const LedgerAccountInput& input) {
    string name = require_text(input.name, 80, "escribe el nombre de la cuenta (hasta 80 letras)");
    string code = trim(input.code.value_or(""));
    auto simple_name = trimmed(input.simple_name);
    change.note("contabilidad.cuenta", "contabilidad", "plan",
                code.empty() ? add_sub_account(change, trim(input.parent_code.value_or("")), name, simple_name)
                             : rename_account(change, code, name, simple_name));
    return ledger_accounts(change);
}

AccountingMap accounting_map(View& view) {
    view.require("contabilidad.ver");
    return applied_map(view, Chart(view));
}

AccountingMap update_accounting_map(Change& change, const AccountingMap& chosen) {
    change.require("contabilidad.ver");
    Chart chart(change);
    for (auto* choices : {&chosen.concepts, &chosen.groups})
        for (auto& [key, code] : *choices)
            if (auto* account = chart.find(code); !account || !account->usable()) refuse_account(code);
    AccountingMap kept = chosen;
    std::erase_if(kept.concepts, [](auto& choice) { return !find_text<Concept>(choice.first); });
    change.set_setting(map_setting, kept);
    change.note("contabilidad.asignacion", "contabilidad", "plan", "Cuentas de los asientos automáticos actualizadas");
    return accounting_map(change);
}

}  // namespace orvane
