#include "areas/money/payments.hpp"

#include "areas/money/accounts.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

const map<string, string, std::less<>> method_labels = {
    {"efectivo", "Efectivo"},
    {"transferencia", "Transferencia"},
    {"debito", "Tarjeta de débito"},
    {"credito", "Tarjeta de crédito"},
    {"cheque", "Cheque"},
};

// The account that the user chose, or the one that fits the method. A business without any gets its first cash box.
int64_t resolve_money_account(Change& change, const optional<string>& account_uid, string_view method) {
    if (given(account_uid)) {
        AccountRef account = account_to_use(change, *account_uid, "la cuenta de dinero");
        if (account.archived) refuse("la cuenta {} está archivada", account.name);
        return account.id;
    }
    auto fitting = change.row<int64_t>(
        "SELECT id FROM money_accounts WHERE archived_at IS NULL AND NOT is_outside(name)"
        " ORDER BY CASE kind WHEN ?1 THEN 0 WHEN 'billetera' THEN 1 ELSE 2 END, id LIMIT 1",
        method == "efectivo" ? "caja" : "banco");
    if (fitting) return *fitting;
    return change.insert("INSERT INTO money_accounts (uid, kind, name, created_at) VALUES (?1, 'caja', 'Caja', ?2)",
                         change.new_uid(), change.now);
}

template <class... Args>
vector<DocPayment> payments_of(const View& view, bool voided, string_view document, const Args&... args) {
    auto payments =
        view.rows<DocPayment>(fmt::format("SELECT p.id, p.number, p.payment_date, p.amount_minor, p.method, m.name,"
                                          " m.uid FROM {} p JOIN money_accounts m ON m.id = p.money_account_id"
                                          " WHERE p.id IN (SELECT payment_id FROM payment_allocations WHERE {})"
                                          " AND NOT p.voided_alone ORDER BY p.payment_date, p.id",
                                          voided ? "payments" : "valid_payments", document),
                              args...);
    for (auto& payment : payments) payment.method = payment_method_label(payment.method);
    return payments;
}

void settle(Change& change, int64_t payment_id, NewPayment::Target target, int64_t debt_id, int64_t amount_minor) {
    optional<int64_t> receivable, payable;
    (target == NewPayment::receivable ? receivable : payable) = debt_id;
    change.run(
        "INSERT INTO payment_allocations (payment_id, receivable_id, payable_id, amount_minor, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5)",
        payment_id, receivable, payable, amount_minor, change.now);
}

// Those that a query finds by this id.
int64_t annul(Change& change, const string& payments, int64_t id, const string& reason, bool alone = false) {
    auto accounts = change.rows<int64_t>(
        "UPDATE payments SET status = 'anulado', void_reason = ?2, voided_alone = ?3"
        " WHERE status = 'vigente' AND id IN " +
            payments + " RETURNING money_account_id",
        id, reason, alone);
    for (int64_t account : accounts) reopen_account(change, account);
    for (int64_t account :
         change.rows<int64_t>("SELECT money_account_id FROM paid_beyond WHERE payment_id IN " + payments, id))
        reopen_account(change, account);
    change.run(
        "UPDATE bank_statement_lines"
        " SET status = 'pendiente', note = (SELECT number FROM payments WHERE id = payment_id), payment_id = NULL,"
        " reconciled_by = NULL, reconciled_at = NULL"
        " WHERE payment_id IN " +
            payments,
        id);
    return std::ssize(accounts);
}

struct Settled {
    bool incoming;
    int64_t debt_id, amount_minor;
    optional<int64_t> party_id;
    RECORD(incoming, debt_id, amount_minor, party_id)
};

const char* account_beyond(NewPayment::Target target) {
    return target == NewPayment::payable ? "Pagos de más a proveedores" : "Pagos de más de clientes";
}

// What was paid beyond a document pays for others, but no more than is still there.
void require_there(const View& view, NewPayment::Target target, int64_t account_id, int64_t amount_minor) {
    auto beyond = account_outside(view, account_beyond(target));
    if (!beyond || beyond->id != account_id) return;
    auto account = money_account(view, account_id);
    int64_t there = account.balance_minor + account.later_minor;
    if (target == NewPayment::receivable) there = -there;
    if (amount_minor > there)
        refuse("en «{}» quedan {}: paga el resto desde otra cuenta", account_beyond(target),
               format_pesos(not_below_zero(there)));
}

struct Beyond {
    int64_t payment_id, amount_minor;
    RECORD(payment_id, amount_minor)
};

struct OwnAndUnnamed {
    int64_t own_minor, unnamed_minor;
    RECORD(own_minor, unnamed_minor)
};

// The bank's line that stood for the voided payment of this number stands for the one in its place, if nothing changed.
void settle_again(Change& change, int64_t payment_id, const string& voided) {
    change.run(
        "UPDATE bank_statement_lines SET status = 'conciliado', payment_id = ?1, note = NULL, reconciled_by = ?2,"
        " reconciled_at = ?3 WHERE status = 'pendiente' AND note = ?4 AND (money_account_id, amount_minor) ="
        " (SELECT money_account_id, signed_minor FROM signed_payments WHERE id = ?1)",
        payment_id, change.user().id, change.now, voided);
}

}  // namespace

string parse_payment_method(string_view text) {
    string method = lower(trim(text));
    auto has = [&](string_view part) { return method.find(part) != string::npos; };
    if (method.starts_with("efectivo")) return "efectivo";
    if (method.starts_with("transferencia")) return "transferencia";
    if (has("débito") || has("debito")) return "debito";
    if (has("crédito") || has("credito")) return "credito";
    if (method.starts_with("cheque")) return "cheque";
    return "otro";
}

string payment_method_label(string_view method) {
    auto label = method_labels.find(method);
    return label == method_labels.end() ? "Otro" : label->second;
}

RecordedPayment record_payment(Change& change, const NewPayment& payment) {
    bool incoming = payment.target == NewPayment::receivable;
    string method = parse_payment_method(payment.method);
    int64_t account = resolve_money_account(change, payment.account_uid, method);
    if (!payment.is_kept) require_there(change, payment.target, account, payment.amount_minor);
    const char* doc_type = incoming ? "PAG" : "EGR";
    string number = change.number(doc_type);
    optional<string> party_type;
    if (payment.party_id) party_type = incoming ? "cliente" : "proveedor";
    int64_t id = change.insert(
        "INSERT INTO payments (uid, doc_type, number, direction, party_type, party_id, money_account_id, payment_date,"
        " method, amount_minor, reference, created_by, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13)",
        change.new_uid(), doc_type, number, incoming ? "entrada" : "salida", party_type, payment.party_id, account,
        payment.date, method, payment.amount_minor, payment.reference, change.user().id, change.now);
    settle(change, id, payment.target, payment.target_id, payment.amount_minor - payment.beyond_minor);
    if (payment.beyond_minor > 0)
        change.run("INSERT INTO paid_beyond (payment_id, money_account_id, amount_minor) VALUES (?1, ?2, ?3)", id,
                   account_to_use(change, account_beyond(payment.target), "la cuenta").id, payment.beyond_minor);
    return {id, number, method};
}

vector<int64_t> keep_payments(Change& change, vector<DocPayment> payments, int64_t kept_minor, const NewPayment& debt,
                              int64_t settled_minor) {
    int64_t left = kept_minor;
    std::erase_if(payments, [&](DocPayment& payment) {
        payment.amount_minor = std::min(payment.amount_minor, left);
        left -= payment.amount_minor;
        return payment.amount_minor == 0;
    });
    if (left > 0) refuse("lo pagado por el documento anulado era menos que {}", format_pesos(kept_minor));
    // Each settles a part, by which it is known as this document's.
    int64_t owed = settled_minor, later = std::ssize(payments);
    if (owed < later) refuse("el total es muy pequeño para conservar lo pagado");
    vector<int64_t> kept;
    for (auto& [id, number, date, amount_minor, method, account, account_uid] : payments) {
        int64_t settled = std::min(amount_minor, owed - --later);
        owed -= settled;
        auto payment = record_payment(change, {debt.target,
                                               debt.target_id,
                                               debt.party_id,
                                               amount_minor,
                                               method,
                                               date,
                                               account_uid,
                                               {},
                                               amount_minor - settled,
                                               true});
        settle_again(change, payment.id, number);
        kept.push_back(payment.id);
    }
    return kept;
}

void follow_day(vector<DocPayment>& payments, const string& voided_day, const string& day) {
    for (auto& payment : payments)
        if (payment.date == voided_day) payment.date = day;
}

PaidBeyond paid_beyond(const View& view, NewPayment::Target target, const optional<int64_t>& party_id,
                       const vector<DocPayment>& payments) {
    auto account = account_outside(view, account_beyond(target));
    if (!account) return {};
    // A transfer that names nobody is taken for this party's as far as it explains what is there or is missing.
    auto [own, unnamed] = view.value<OwnAndUnnamed>(
        "WITH moved AS ("
        " SELECT party_id, iif(direction = 'salida', b.amount_minor, -b.amount_minor) AS amount_minor"
        "  FROM paid_beyond b CROSS JOIN payments p ON p.id = b.payment_id"
        "  WHERE b.money_account_id = ?1 AND p.status = 'vigente'"
        " UNION ALL SELECT party_id, signed_minor FROM valid_payments WHERE money_account_id = ?1"
        " UNION ALL SELECT party_id, amount_minor FROM valid_transfers WHERE to_account_id = ?1"
        " UNION ALL SELECT party_id, -amount_minor FROM valid_transfers WHERE from_account_id = ?1)"
        " SELECT ifnull(sum(amount_minor) FILTER (WHERE party_id IS ?2), 0),"
        " ifnull(sum(amount_minor) FILTER (WHERE party_id IS NULL), 0) FROM moved",
        account->id, party_id);
    const bool paid = target == NewPayment::payable;
    const int64_t left = std::clamp(own + unnamed, std::min<int64_t>(own, 0), std::max<int64_t>(own, 0));
    int64_t beyond = 0;
    for (auto& payment : payments)
        beyond +=
            view.row<int64_t>("SELECT amount_minor FROM paid_beyond WHERE payment_id = ?1", payment.id).value_or(0);
    return {std::max(paid ? left : -left, -beyond),
            view.rows<GivenBack>(fmt::format("SELECT transfer_date, amount_minor FROM valid_transfers"
                                             " WHERE {}_account_id = ?1 AND party_id IS ?2 ORDER BY transfer_date, id",
                                             paid ? "from" : "to"),
                                 account->id, party_id)};
}

int64_t settled_by(int64_t kept_minor, const PaidBeyond& beyond, int64_t total_minor) {
    return std::min(not_below_zero(kept_minor - not_below_zero(-beyond.left_minor)), total_minor);
}

int64_t open_payable(Change& change, const NewPayable& payable) {
    return change.insert(
        "INSERT INTO payables (source_type, source_id, supplier_id, due_date, amount_minor)"
        " VALUES (?1, ?2, ?3, ?4, ?5)",
        payable.source_type, payable.source_id, payable.supplier_id, payable.due_date, payable.amount_minor);
}

optional<int64_t> unpaid_payable(const View& view, string_view source_type, int64_t source_id) {
    return view.row<int64_t>("SELECT id FROM payables WHERE source_type = ?1 AND source_id = ?2 AND status = 'abierta'",
                             source_type, source_id);
}

vector<DocPayment> payments_made(const View& view, string_view source_type, int64_t source_id, bool voided) {
    return payments_of(view, voided,
                       "payable_id IN (SELECT id FROM payables WHERE source_type = ?1 AND source_id = ?2)", source_type,
                       source_id);
}

vector<DocPayment> payments_received(const View& view, int64_t sale_id, bool voided) {
    return payments_of(view, voided, "receivable_id IN (SELECT id FROM receivables WHERE sale_id = ?1)", sale_id);
}

int64_t void_payable(Change& change, string_view source_type, int64_t source_id, const string& reason) {
    auto payables = change.rows<int64_t>("SELECT id FROM payables WHERE source_type = ?1 AND source_id = ?2",
                                         source_type, source_id);
    int64_t payments = void_payments(change, NewPayment::payable, payables, reason);
    change.run("UPDATE payables SET status = 'anulada' WHERE source_type = ?1 AND source_id = ?2", source_type,
               source_id);
    return payments;
}

VoidedPayment void_payment(Change& change, const vector<DocPayment>& payments, const string& number,
                           const string& reason) {
    auto payment = std::ranges::find(payments, number, &DocPayment::number);
    if (payment == payments.end()) not_found("ese pago");
    annul(change, "(?1)", payment->id, reason, true);

    auto [incoming, debt, owed, party] = change.value<Settled>(
        "SELECT receivable_id IS NOT NULL, ifnull(receivable_id, payable_id), sum(amount_minor),"
        " (SELECT party_id FROM payments WHERE id = ?1) FROM payment_allocations WHERE payment_id = ?1",
        payment->id);
    const string kind = incoming ? "receivable" : "payable";
    const auto target = incoming ? NewPayment::receivable : NewPayment::payable;
    change.run(fmt::format("UPDATE {}s SET paid_minor = paid_minor - ?2, status = 'abierta' WHERE id = ?1", kind), debt,
               owed);
    // What others had paid beyond the debt settles it now, unless it came back.
    int64_t left = paid_beyond(change, target, party, {}).left_minor;
    for (auto& [other, beyond] : change.rows<Beyond>(
             fmt::format(
                 "SELECT p.id, b.amount_minor FROM paid_beyond b CROSS JOIN valid_payments p ON p.id = b.payment_id"
                 " WHERE p.id IN (SELECT payment_id FROM payment_allocations WHERE {}_id = ?1)",
                 kind),
             debt)) {
        const int64_t settles = std::min({beyond, owed, left});
        if (settles == 0) continue;
        settle(change, other, target, debt, settles);
        change.run("UPDATE paid_beyond SET amount_minor = amount_minor - ?2 WHERE payment_id = ?1", other, settles);
        owed -= settles;
        left -= settles;
    }
    return {owed, fmt::format("Pago de {} anulado ({}) · {}: {}", format_pesos(payment->amount_minor), payment->method,
                              number, reason)};
}

int64_t void_payments(Change& change, NewPayment::Target target, const vector<int64_t>& target_ids,
                      const string& reason) {
    string settled = target == NewPayment::receivable
                         ? "(SELECT payment_id FROM payment_allocations WHERE receivable_id = ?1)"
                         : "(SELECT payment_id FROM payment_allocations WHERE payable_id = ?1)";
    int64_t count = 0;
    for (int64_t id : target_ids) count += annul(change, settled, id, reason);
    return count;
}

}  // namespace orvane
