// What goes in and out of the commands of the books. Amounts are pesos.
#pragma once

#include "base/record.hpp"

namespace orvane {

ENUM(AccountNature, activo, pasivo, patrimonio, ingreso, gasto, orden)

struct LedgerAccount {
    int64_t id;
    string code, name;
    optional<string> simple_name;
    AccountNature nature;
    bool postable;  // else it only groups others
    optional<string> parent_code;
    bool archived;
    int64_t level;
    RECORD((row_only, id), code, name, simple_name, nature, postable, parent_code, archived, level)

    bool usable() const { return postable && !archived; }
};

struct LedgerAccountInput {
    optional<string> code, parent_code;  // the account to rename, or else the one that gets a sub-account
    string name;
    optional<string> simple_name;
    RECORD(code, parent_code, name, simple_name)
};

// The code of the account to which each concept, and each group of expense categories, is posted.
struct AccountingMap {
    map<string, string> concepts, groups;
    RECORD(concepts, groups)
};

ENUM(EntryOrigin, automatico, manual, apertura, cierre)

ENUM(EntryStatus, calculado, contabilizado, reversado)  // the first is never stored

struct JournalLine {
    string account_code, account_name;
    int64_t debit_minor, credit_minor;
    optional<string> memo;
    RECORD(account_code, account_name, debit_minor, credit_minor, memo)
};

struct JournalEntry {
    string key;  // the uid of a stored entry; auto:GAS:12 for a computed one
    string date, reference, description;
    EntryOrigin origin;
    optional<string> source_type, link;
    EntryStatus status;
    vector<JournalLine> lines;
    RECORD(key, date, reference, description, origin, source_type, link, status, lines)

    // A reversed manual entry counts, since its reversal cancels it.
    bool counts() const { return status != EntryStatus::reversado || origin == EntryOrigin::manual; }
};

struct ManualLineInput {
    string account_code;
    int64_t debit_minor, credit_minor;
    optional<string> memo;
    RECORD(account_code, debit_minor, credit_minor, memo)
};

struct ManualEntryInput {
    string date, description;
    vector<ManualLineInput> lines;
    RECORD(date, description, lines)
};

ENUM(AccountingPeriodStatus, abierto, cerrado)

struct AccountingPeriod {
    string period;
    AccountingPeriodStatus status;
    int64_t entries, debit_minor;  // of the automatic entries; in a closed month, as they were stored
    bool changed;                  // closed, and its documents no longer give what was stored
    int64_t current_debit_minor;
    optional<string> closed_at, closed_by;
    RECORD(period, status, entries, debit_minor, changed, current_debit_minor, closed_at, closed_by)
};

}  // namespace orvane
