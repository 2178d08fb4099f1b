// What a customer owes, what is left of his limit, and the documents that back his credit.
// They only advise: no sale is blocked.
#pragma once

#include "areas/customers/records.hpp"
#include "store/company.hpp"

namespace orvane {

struct CreditDocKind {
    string kind, label;
    bool company_only;
    int64_t fresh_days;
    string source, verify, look_for;
    RECORD(kind, label, company_only, fresh_days, source, verify, look_for)
};
extern const vector<CreditDocKind> credit_doc_kinds;

CustomerCredit customer_credit(View& view, const string& uid);
CustomerCredit save_credit_doc(Change& change, const string& uid, const string& kind, const CreditDocInput& input);

}  // namespace orvane
