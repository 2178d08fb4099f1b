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
        AccountRef account = find_account(change, *account_uid, "la cuenta de dinero");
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
vector<DocPayment> payments_of(const View& view, string_view document, const Args&... args) {
    auto payments = view.rows<DocPayment>(
        fmt::format("SELECT p.number, p.payment_date, a.amount_minor, p.method, m.name FROM payment_allocations a"
                    " JOIN valid_payments p ON p.id = a.payment_id JOIN money_accounts m ON m.id = p.money_account_id"
                    " WHERE {} ORDER BY p.payment_date, p.id",
                    document),
        args...);
    for (auto& payment : payments) payment.method = payment_method_label(payment.method);
    return payments;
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
    optional<int64_t> receivable, payable;
    (incoming ? receivable : payable) = payment.target_id;
    change.run(
        "INSERT INTO payment_allocations (payment_id, receivable_id, payable_id, amount_minor, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5)",
        id, receivable, payable, payment.amount_minor, change.now);
    return {id, number, method};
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

vector<DocPayment> payments_made(const View& view, string_view source_type, int64_t source_id) {
    return payments_of(view, "a.payable_id IN (SELECT id FROM payables WHERE source_type = ?1 AND source_id = ?2)",
                       source_type, source_id);
}

vector<DocPayment> payments_received(const View& view, int64_t sale_id) {
    return payments_of(view, "a.receivable_id IN (SELECT id FROM receivables WHERE sale_id = ?1)", sale_id);
}

int64_t void_payable(Change& change, string_view source_type, int64_t source_id, const string& reason) {
    auto payables = change.rows<int64_t>("SELECT id FROM payables WHERE source_type = ?1 AND source_id = ?2",
                                         source_type, source_id);
    int64_t payments = void_payments(change, NewPayment::payable, payables, reason);
    change.run("UPDATE payables SET status = 'anulada' WHERE source_type = ?1 AND source_id = ?2", source_type,
               source_id);
    return payments;
}

int64_t void_payments(Change& change, NewPayment::Target target, const vector<int64_t>& target_ids,
                      const string& reason) {
    string settled = target == NewPayment::receivable
                         ? "(SELECT payment_id FROM payment_allocations WHERE receivable_id = ?1)"
                         : "(SELECT payment_id FROM payment_allocations WHERE payable_id = ?1)";
    int64_t count = 0;
    for (int64_t id : target_ids) {
        auto accounts = change.rows<int64_t>(
            "UPDATE payments SET status = 'anulado', void_reason = ?2 WHERE status = 'vigente' AND id IN " + settled +
                " RETURNING money_account_id",
            id, reason);
        for (int64_t account : accounts) reopen_account(change, account);
        count += std::ssize(accounts);
        change.run(
            "UPDATE bank_statement_lines"
            " SET status = 'pendiente', payment_id = NULL, note = NULL, reconciled_by = NULL, reconciled_at = NULL"
            " WHERE payment_id IN " +
                settled,
            id);
    }
    return count;
}

}  // namespace orvane
