// The chart of accounts, and the map that says which of them receives each concept.
#pragma once

#include "areas/accounting/concepts.hpp"
#include "areas/accounting/records.hpp"
#include "store/company.hpp"

namespace orvane {

// Both as they stand now. A choice of the map counts while its account takes lines; otherwise the default does.
class Chart {
public:
    explicit Chart(const View& view);
    Chart(const Chart&) = delete;

    const LedgerAccount* find(string_view code) const;
    const LedgerAccount& concept_account(Concept key) const { return *concepts_[size_t(key)]; }
    const LedgerAccount& group_account(string_view group) const;

private:
    const LedgerAccount* choose(const map<string, string>& choices, const string& key) const;
    const LedgerAccount* by_default(const string& code);

    map<string, LedgerAccount, std::less<>> accounts_;
    map<string, LedgerAccount> missing_;  // stand-ins, with the id 0, for defaults that the chart lacks
    vector<const LedgerAccount*> concepts_;
    map<string, const LedgerAccount*, std::less<>> groups_;
};

[[noreturn]] void refuse_account(string_view code);

vector<LedgerAccount> ledger_accounts(View& view);
vector<LedgerAccount> save_ledger_account(Change& change, const LedgerAccountInput& input);
AccountingMap accounting_map(View& view);
AccountingMap update_accounting_map(Change& change, const AccountingMap& chosen);

}  // namespace orvane
