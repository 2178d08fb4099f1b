// The bank's statements, and the settling of each of their lines against the books.
#pragma once

#include "areas/bank/records.hpp"

namespace orvane {

StatementImportResult import_bank_statement(Change& change, const ImportStatementInput& input);
void delete_bank_statement(Change& change, const string& uid);

BankReconciliation bank_reconciliation_view(View& view, const string& account_uid, const optional<ShownLines>& shown);
BankReconciliation reconcile_bank_line(Change& change, const string& line_uid, const ReconcileAction& action,
                                       const optional<ShownLines>& shown);
BankReconciliation auto_reconcile_bank(Change& change, const string& account_uid, const optional<ShownLines>& shown);

// Gives every pending line its suggestions, the best first.
void suggest_matches(const View& view, int64_t account_id, vector<StatementLine>& lines);

// Links the pending lines about which there is no doubt, and answers how many. A link that the user undid comes back
// only when he asks for it.
enum class UndoneLinks { stay_undone, may_return };
int64_t auto_match_bank_lines(Change& change, int64_t account_id, UndoneLinks undone);

constexpr const char* undone_note = "Conciliación deshecha";  // of a pending line

struct UnlinkedMovement {  // a payment or transfer of the account that no line stands for yet
    RecordedKind kind;
    int64_t id;
    string uid, date;
    int64_t day;  // the date, as day_number counts it
    string label, reference;
    RECORD(kind, id, uid, date, day, label, reference)
};

int64_t day_number(const string& date);

// Those of one signed amount between two dates or so many days beyond them: the payments first, each kind by date.
vector<UnlinkedMovement> unlinked_movements(const View& view, int64_t account_id, int64_t amount_minor,
                                            const string& from, const string& to, int days_beyond);

struct Settlement {
    LineStatus status;
    optional<int64_t> payment_id, transfer_id;
    optional<string> note;
};

void settle_line(Change& change, int64_t line_id, const Settlement& settlement);

}  // namespace orvane
