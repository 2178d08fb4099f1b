#include "areas/money/accounts.hpp"

#include "base/date.hpp"
#include "base/limits.hpp"
#include "base/seen.hpp"
#include "base/text.hpp"
#include "store/page_table.hpp"
#include "store/words.hpp"

namespace orvane {
namespace {

const PageTable outside_for_page("OUTSIDE_ACCOUNTS", outside_accounts);

// All that ever moved, which is kept for the payments, less the little that is dated after today, ?1.
#define BEYOND                                                                                         \
    " + ifnull((SELECT sum(iif(p.direction = 'salida', b.amount_minor, -b.amount_minor))"              \
    " FROM paid_beyond b CROSS JOIN payments p ON p.id = b.payment_id WHERE b.money_account_id = a.id" \
    " AND p.status = 'vigente'"
const string select_accounts =
    "SELECT uid, kind, name, bank_name, account_label, opening_minor, opening_date, archived_at IS NOT NULL,"
    " moved_minor - later_minor, later_minor FROM (SELECT a.*, a.opening_minor"
    " + ifnull((SELECT moved_minor FROM account_sums WHERE money_account_id = a.id), 0)"
    " + ifnull((SELECT sum(amount_minor) FROM money_transfers WHERE to_account_id = a.id), 0)"
    " - ifnull((SELECT sum(amount_minor) FROM money_transfers WHERE from_account_id = a.id), 0)" BEYOND
    "), 0) AS moved_minor,"
    " ifnull((SELECT sum(signed_minor) FROM valid_payments WHERE money_account_id = a.id AND payment_date > ?1), 0)"
    " + ifnull((SELECT sum(amount_minor) FROM money_transfers WHERE to_account_id = a.id AND transfer_date > ?1), 0)"
    " - ifnull((SELECT sum(amount_minor) FROM money_transfers WHERE from_account_id = a.id"
    " AND transfer_date > ?1), 0)" BEYOND " AND p.payment_date > ?1), 0) AS later_minor FROM money_accounts a) a";

const string select_refs = "SELECT id, name, opening_minor, archived_at IS NOT NULL FROM money_accounts";

struct StoredTransfer {
    int64_t id, from_account_id, to_account_id;
    string date;
    int64_t amount_minor;
    RECORD(id, from_account_id, to_account_id, date, amount_minor)
};

// The form as it is stored.
AccountInput checked(const AccountInput& input) {
    if (!find_text<AccountKind>(input.kind)) refuse("tipo de cuenta no válido");
    AccountInput account{.kind = input.kind, .opening_minor = input.opening_minor};
    account.name = require_text(input.name, 80, "el nombre de la cuenta es obligatorio (hasta 80 caracteres)");
    if (!within(account.opening_minor, -most_money, most_money)) refuse("el saldo inicial no es válido");
    account.opening_date = optional_date("la fecha del saldo inicial", input.opening_date);
    account.account_label = optional_text(input.account_label, 60, "la referencia");
    if (account.account_label &&
        std::ranges::count_if(*account.account_label, [](char c) { return c >= '0' && c <= '9'; }) > 8)
        refuse("por seguridad anota solo los últimos 4 dígitos de la cuenta, no el número completo");
    account.bank_name = optional_text(input.bank_name, 60, "el banco");
    return account;
}

string add_account(Change& change, const AccountInput& input) {
    AccountInput account = checked(input);
    string uid = change.new_uid();
    change.run(
        "INSERT INTO money_accounts (uid, kind, name, bank_name, account_label, opening_minor,"
        " opening_date, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8)",
        uid, account.kind, account.name, account.bank_name, account.account_label, account.opening_minor,
        account.opening_date, change.now);
    change.note("cuenta.crear", "cuenta", uid, fmt::format("Cuenta {} creada", account.name));
    return uid;
}

}  // namespace

int64_t require_amount(Wide amount_minor) {
    if (amount_minor < 1 || amount_minor > most_money) refuse("el monto debe ser mayor que cero");
    return int64_t(amount_minor);
}

AccountRef find_account(const View& view, const string& uid, string_view thing) {
    return found(view.row<AccountRef>(select_refs + " WHERE uid = ?1", uid), thing);
}

optional<AccountRef> account_outside(const View& view, string_view name) {
    for (auto& account : view.rows<AccountRef>(select_refs + " WHERE is_outside(name)"
                                                             " ORDER BY archived_at IS NOT NULL, id"))
        if (outside_account(account.name) == outside_account(name)) return account;
    return nullopt;
}

AccountRef account_to_use(Change& change, const string& uid, string_view thing) {
    auto outside = outside_account(uid);
    if (!outside) return find_account(change, uid, thing);
    if (auto account = account_outside(change, uid)) {
        reopen_account(change, account->id);
        account->archived = false;
        return *account;
    }
    return find_account(change, add_account(change, {"banco", outside_accounts()[*outside].front()}));
}

vector<MoneyAccount> money_accounts(View& view) {
    view.require("dinero.ver");
    return view.rows<MoneyAccount>(select_accounts +
                                       " ORDER BY a.archived_at IS NOT NULL, CASE a.kind"
                                       " WHEN 'caja' THEN 0 WHEN 'banco' THEN 1 ELSE 2 END, a.id",
                                   view.today);
}

MoneyAccount money_account(const View& view, int64_t id) {
    return view.value<MoneyAccount>(select_accounts + " WHERE a.id = ?2", view.today, id);
}

vector<MoneyAccount> create_money_account(Change& change, const AccountInput& input) {
    add_account(change, input);
    return money_accounts(change);
}

vector<MoneyAccount> update_money_account(Change& change, const string& uid, const AccountInput& input) {
    AccountRef before = find_account(change, uid);
    AccountInput account = checked(input);
    change.run(
        "UPDATE money_accounts SET kind = ?2, name = ?3, bank_name = ?4, account_label = ?5, opening_minor = ?6,"
        " opening_date = ?7 WHERE id = ?1",
        before.id, account.kind, account.name, account.bank_name, account.account_label, account.opening_minor,
        account.opening_date);
    string text = fmt::format("Cuenta {} modificada", account.name);
    if (account.opening_minor != before.opening_minor)
        text += fmt::format(" (saldo inicial {} → {})", before.opening_minor, account.opening_minor);
    change.note("cuenta.editar", "cuenta", uid, text);
    return money_accounts(change);
}

vector<MoneyAccount> archive_money_account(Change& change, const string& uid) {
    AccountRef account = find_account(change, uid);
    MoneyAccount held = money_account(change, account.id);
    if (held.balance_minor != 0) refuse("la cuenta tiene saldo: traspásalo a otra cuenta antes de archivarla");
    if (held.later_minor != 0) refuse("la cuenta tiene movimientos con fecha posterior a hoy: archívala después");
    change.run("UPDATE money_accounts SET archived_at = ?2 WHERE id = ?1", account.id, change.now);
    change.note("cuenta.archivar", "cuenta", uid, fmt::format("Cuenta {} archivada", account.name));
    return money_accounts(change);
}

void reopen_account(Change& change, int64_t id) {
    auto uid = change.row<string>(
        "UPDATE money_accounts SET archived_at = NULL WHERE id = ?1 AND archived_at IS NOT NULL RETURNING uid", id);
    if (uid)
        change.note("cuenta.reabrir", "cuenta", *uid,
                    fmt::format("Cuenta {} reabierta por una anulación", find_account(change, *uid).name));
}

vector<LedgerEntry> account_ledger(View& view, const string& uid) {
    // The latest 500 of each kind are picked by index before anybody looks up what they settled. A day's few transfers
    // come first, since they can be undone here.
    // clang-format off
    return view.rows<LedgerEntry>(
        "WITH latest AS (SELECT * FROM signed_payments WHERE money_account_id = ?1"
        "  ORDER BY payment_date DESC, id DESC LIMIT 500),"
        " p AS (SELECT *, signed_minor AS moved_minor FROM latest"
        "  UNION ALL SELECT p.*, iif(direction = 'salida', b.amount_minor, -b.amount_minor)"
        "  FROM paid_beyond b CROSS JOIN signed_payments p ON p.id = b.payment_id"
        "  WHERE b.money_account_id = ?1 AND b.amount_minor > 0),"
        " t AS (SELECT * FROM (SELECT *, to_account_id = ?1 AS arrives FROM money_transfers WHERE to_account_id = ?1"
        "  UNION ALL SELECT *, 0 FROM money_transfers WHERE from_account_id = ?1)"
        " ORDER BY transfer_date DESC, id DESC LIMIT 500)"
        "SELECT date, kind, document, detail, amount, link, status, transfer FROM ("
        " SELECT p.payment_date AS date, iif(p.direction = 'entrada', 'cobro', 'pago') AS kind, p.number AS document,"
        "  iif(p.money_account_id = ?1, '', 'De más: ') ||"
        "  coalesce('Cobro ' || s.number || ' · ' || ifnull(c.name, 'Cliente ocasional'),"
        "   CASE d.kind WHEN 'Compra' THEN 'Pago ' || d.title || ' · ' || d.supplier ELSE d.kind || ' ' || d.title END,"
        "   p.number) AS detail,"
        "  p.moved_minor AS amount, ifnull('/ventas/' || s.uid, d.link) AS link, p.status AS status, NULL AS transfer,"
        "  p.id AS position"
        " FROM p LEFT JOIN sales s ON s.id = p.sale_id LEFT JOIN customers c ON c.id = s.customer_id"
        " LEFT JOIN debts d ON d.id = p.debt_id"
        " UNION ALL"
        " SELECT t.transfer_date, iif(t.arrives, 'traspaso_entrada', 'traspaso_salida'), 'Traspaso',"
        "  iif(t.arrives, 'Desde ', 'A ') || other.name || ifnull(' · ' || t.notes, ''),"
        "  iif(t.arrives, t.amount_minor, -t.amount_minor), NULL, iif(v.id, 'vigente', 'anulado'), v.uid, t.id"
        " FROM t LEFT JOIN valid_transfers v ON v.id = t.id"
        " JOIN money_accounts other ON other.id = iif(t.arrives, t.from_account_id, t.to_account_id)"
        ") ORDER BY date DESC, document = 'Traspaso' DESC, position DESC LIMIT 500",
        find_account(view, uid).id);
    // clang-format on
}

int64_t transfer_between_accounts(Change& change, const MoneyTransferInput& input) {
    AccountRef from = account_to_use(change, input.from_uid, "la cuenta de origen");
    AccountRef to = account_to_use(change, input.to_uid, "la cuenta de destino");
    if (from.id == to.id) refuse("elige cuentas distintas");
    if (from.archived || to.archived) refuse("una de las cuentas está archivada");
    require_seen("el saldo de " + from.name, input.seen_minor ? money_account(change, from.id).balance_minor : 0,
                 input.seen_minor, format_pesos);
    require_amount(input.amount_minor);
    string date = require_date("la fecha", input.date);
    auto notes = optional_text(input.notes, 200, "la nota");
    string uid = change.new_uid();
    // One that names nobody, as from a bank's statement, gives back the latest overpayment of its amount.
    int64_t id = change.insert(
        "INSERT INTO money_transfers (uid, from_account_id, to_account_id, transfer_date, amount_minor, notes,"
        " party_id, created_by, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, coalesce((SELECT id FROM suppliers WHERE uid = ?7),"
        " (SELECT id FROM customers WHERE uid = ?7), (SELECT party_id FROM paid_beyond b"
        "  JOIN valid_payments p ON p.id = b.payment_id WHERE b.amount_minor = ?5"
        "  AND b.money_account_id = iif(direction = 'salida', ?2, ?3) ORDER BY p.id DESC LIMIT 1)), ?8, ?9)",
        uid, from.id, to.id, date, input.amount_minor, notes, input.party_uid, change.user().id, change.now);
    change.note("dinero.traspaso", "traspaso", uid,
                fmt::format("Traspaso de {} a {}: {}", from.name, to.name, input.amount_minor));
    return id;
}

vector<MoneyAccount> transfer_money(Change& change, const MoneyTransferInput& input) {
    transfer_between_accounts(change, input);
    return money_accounts(change);
}

vector<MoneyAccount> undo_transfer(Change& change, const string& uid) {
    auto made = change.row<StoredTransfer>(
        "SELECT id, from_account_id, to_account_id, transfer_date, amount_minor FROM valid_transfers WHERE uid = ?1",
        uid);
    if (!made) refuse("ese traspaso ya se deshizo");
    auto& [id, from, to, date, amount] = *made;
    change.run(
        "INSERT INTO money_transfers (uid, from_account_id, to_account_id, transfer_date, amount_minor, notes,"
        " undoes_id, created_by, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, 'Deshace el traspaso', ?6, ?7, ?8)",
        change.new_uid(), to, from, date, amount, id, change.user().id, change.now);
    change.run(
        "UPDATE bank_statement_lines SET status = 'pendiente', transfer_id = NULL, note = NULL, reconciled_by = NULL,"
        " reconciled_at = NULL WHERE transfer_id = ?1",
        id);
    for (int64_t account : {from, to}) reopen_account(change, account);
    change.note("dinero.deshacer", "traspaso", uid,
                fmt::format("Traspaso del {} deshecho: {}", dmy_date_text(date), format_pesos(amount)));
    return money_accounts(change);
}

}  // namespace orvane
