// The drafts of the two tax forms. Nothing is filed: the user copies the boxes and tells what he declared.
#pragma once

#include "areas/tax/records.hpp"
#include "store/company.hpp"

namespace orvane {

// profile.cpp
TaxProfile tax_profile(const View& view);
TaxProfile save_tax_profile(Change& change, const TaxProfile& profile);
void check_profile(const TaxProfile& profile);

// month.cpp: the draft is made afresh every time. That of a declared month tells whether its records have changed.
F29View f29_view(const View& view, const string& month);
F29View draft_of(const View& view, const string& period);  // without what it says of the months around it
F29View save_f29_inputs(Change& change, const string& month, const F29Inputs& inputs);
F29View mark_f29_declared(Change& change, const string& month, int64_t declared_77, int64_t declared_91,
                          const optional<string>& folio, const optional<int64_t>& seen_77,
                          const optional<int64_t>& seen_91);
F29View reopen_f29(Change& change, const string& month, const string& reason);
vector<string> months_lacking_sales(const View& view);         // documented lately, after they were declared
string open_month(const Change& change, const string& month);  // its period; refuses a declared one

constexpr int months_of_credit = 2;  // after its own, a purchase may still stand in the F29 of these

// Of tax_documents, as a row of F29DocView.
constexpr const char* document_columns =
    "origin, id, folio, issue_date, coalesce(counterpart_name, counterpart_rut), direction, sii_type, doc_count,"
    " exempt_minor, net_minor, tax_minor, tax_non_rec_minor, common_use_tax_minor, purchase_kind, not_of_business,"
    " NULL, NULL, counterpart_rut, NULL";

struct TypedDocument {
    string period;
    F29DocView line;
    RECORD(period, line)
};

bool came_late(const F29View& month, const F29DocView& line);  // after the month had been declared

// own_records.cpp: what stands in for a register that was not imported. They add documents and checks.
void add_own_sales(const View& view, F29View& month);
void add_own_purchases(const View& view, F29View& month);
void check_sales_register(const View& view, F29View& month);  // what an imported one may lack
void check_purchase_register(const View& view, F29View& month);
void check_voided_purchases(const View& view, F29View& month);  // typed into this month, they go on counting there

// corrections.cpp: what was voided after its month had been declared, and may have been noted anew.
void count_corrected_once(const View& view, F29View& month);
void check_corrections(const View& view, F29View& month);
vector<string> months_to_correct(const View& view);  // the declared ones that lack something or have too much
void tell_counted_elsewhere(F29View& month, map<string, vector<string>> numbers_by_period);

struct DeclaredIn {
    string period;
    bool stands = false;  // since, it was neither reopened nor declared anew
};

// The import costs noted in the place of voided ones, with the month that had declared these.
map<int64_t, DeclaredIn> declared_import_vat(const View& view, const string& period);

// What tells a document from every other, and the month whose F29 has it.
struct KnownDocument {
    string period;
    uint32_t sii_type;
    string folio, rut;
    RECORD(period, sii_type, folio, rut)
};

// Of months without a register. A declared one has those that it was declared with.
vector<KnownDocument> own_purchases_before(const View& view, const string& period);

// documents.cpp
string plain_code(const optional<string>& text);  // folios and RUTs are written in different ways
bool is_same_document(const F29DocView& one, const F29DocView& other);
vector<TypedDocument> typed_documents(const View& view, TaxDirection direction);  // by the user, of every month
string some_of(const vector<string>& numbers);                                    // the first ones, and how many more
F29View add_tax_document(Change& change, const string& month, const TaxDocInput& input);
F29View delete_tax_document(Change& change, int64_t id);
F29View set_tax_document_kind(Change& change, int64_t id, const string& kind);
F29View set_own_purchase_kind(Change& change, const string& uid, const string& kind);
RcvImportResult import_rcv(Change& change, const string& month, const string& direction,
                           const optional<string>& file_name, const string& text);
F29View clear_rcv(Change& change, const string& month, const string& direction);

// year.cpp
F22View f22_view(const View& view, int year);
F22View save_f22_inputs(Change& change, int year, const F22Inputs& inputs);

}  // namespace orvane
