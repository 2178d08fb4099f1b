// A line settles itself when one recorded movement fits it, and that movement fits no other pending line.
#include "areas/bank/bank.hpp"
#include "base/date.hpp"

namespace orvane {
namespace {

constexpr int near_days = 7;

struct PendingLine {
    int64_t id, amount_minor;
    string date;
    int64_t day;
    bool undone;
    RECORD(id, amount_minor, date, day, undone)
};

// The one that lies near the day, unless there are none or several.
template <class T>
const T* only_near(const vector<T>& all, int64_t day) {
    const T* only = nullptr;
    for (auto& each : all) {
        if (std::abs(each.day - day) > near_days) continue;
        if (only) return nullptr;
        only = &each;
    }
    return only;
}

}  // namespace

int64_t day_number(const string& date) { return days_between("1970-01-01", date); }

vector<UnlinkedMovement> unlinked_movements(const View& view, int64_t account_id, int64_t amount_minor,
                                            const string& from, const string& to, int days_beyond) {
    // A line may bear any date, also the first or the last of the calendar.
    string first = from < "0001" ? "" : add_days(from, -days_beyond);
    string last = to > "9999" ? "9999-12-31" : add_days(to, days_beyond);
    return view.rows<UnlinkedMovement>(
        "SELECT 'pago', p.id, p.uid, p.payment_date, unixepoch(p.payment_date) / 86400,"
        " p.number || ifnull(' · ' || CASE p.party_type"
        "  WHEN 'cliente' THEN (SELECT name FROM customers WHERE id = p.party_id)"
        "  WHEN 'proveedor' THEN (SELECT name FROM suppliers WHERE id = p.party_id) END, ''), ifnull(p.reference, '')"
        " FROM valid_payments p"
        " WHERE p.money_account_id = ?1 AND p.signed_minor = ?2 AND p.payment_date BETWEEN ?3 AND ?4"
        "  AND NOT EXISTS (SELECT 1 FROM bank_statement_lines WHERE payment_id = p.id)"
        " UNION ALL"
        " SELECT 'traspaso', t.id, t.uid, t.transfer_date, unixepoch(t.transfer_date) / 86400,"
        " iif(?2 > 0, 'Traspaso desde ', 'Traspaso a ') || other.name, ifnull(t.notes, '')"
        " FROM money_transfers t"
        " JOIN money_accounts other ON other.id = iif(?2 > 0, t.from_account_id, t.to_account_id)"
        " WHERE iif(?2 > 0, t.to_account_id, t.from_account_id) = ?1"
        "  AND t.amount_minor = abs(?2) AND t.transfer_date BETWEEN ?3 AND ?4"
        "  AND NOT EXISTS (SELECT 1 FROM bank_statement_lines WHERE transfer_id = t.id AND money_account_id = ?1)"
        " ORDER BY 1, 4, 2",
        account_id, amount_minor, first, last);
}

void settle_line(Change& change, int64_t line_id, const Settlement& settlement) {
    change.run(
        "UPDATE bank_statement_lines SET status = ?2, payment_id = ?3, transfer_id = ?4, note = ?5,"
        " reconciled_by = iif(?2 = 'pendiente', NULL, ?6), reconciled_at = iif(?2 = 'pendiente', NULL, ?7)"
        " WHERE id = ?1",
        line_id, settlement.status, settlement.payment_id, settlement.transfer_id, settlement.note, change.user().id,
        change.now);
}

int64_t auto_match_bank_lines(Change& change, int64_t account_id, UndoneLinks undone) {
    map<int64_t, vector<PendingLine>> by_amount;
    for (auto& line : change.rows<PendingLine>(
             "SELECT id, amount_minor, line_date, unixepoch(line_date) / 86400, note IS ?2 FROM bank_statement_lines"
             " WHERE money_account_id = ?1 AND status = 'pendiente' ORDER BY line_date, id",
             account_id, undone_note))
        by_amount[line.amount_minor].push_back(line);

    int64_t matched = 0;
    for (auto& [amount, lines] : by_amount) {
        auto movements =
            unlinked_movements(change, account_id, amount, lines.front().date, lines.back().date, near_days);
        for (auto& line : lines) {
            if (line.undone && undone == UndoneLinks::stay_undone) continue;
            auto* movement = only_near(movements, line.day);
            if (!movement || !only_near(lines, movement->day)) continue;
            Settlement settlement{.status = LineStatus::conciliado, .note = "Conciliado automáticamente"};
            (movement->kind == RecordedKind::pago ? settlement.payment_id : settlement.transfer_id) = movement->id;
            settle_line(change, line.id, settlement);
            ++matched;
        }
    }
    return matched;
}

BankReconciliation auto_reconcile_bank(Change& change, const string& account_uid, const optional<ShownLines>& shown) {
    if (int64_t matched = auto_match_bank_lines(change, find_account(change, account_uid).id, UndoneLinks::may_return))
        change.note("banco.conciliar", "cuenta", account_uid,
                    fmt::format("{} movimientos conciliados automáticamente", matched));
    return bank_reconciliation_view(change, account_uid, shown);
}

}  // namespace orvane
