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
F29View save_f29_inputs(Change& change, const string& month, const F29Inputs& inputs);
F29View mark_f29_declared(Change& change, const string& month, int64_t declared_77, int64_t declared_91,
                          const optional<string>& folio);
F29View reopen_f29(Change& change, const string& month, const string& reason);
string open_month(const Change& change, const string& month);  // its period; refuses a declared one

// own_records.cpp: what stands in for a register that was not imported. They add documents and checks.
void add_own_sales(const View& view, F29View& month);
void add_own_purchases(const View& view, F29View& month);
void check_sales_register(const View& view, F29View& month);  // what an imported one may lack
void check_purchase_register(const View& view, F29View& month);
void check_counted_twice(const View& view, F29View& month);  // by the register and by hand, or in another F29

// documents.cpp
F29View add_tax_document(Change& change, const string& month, const TaxDocInput& input);
F29View delete_tax_document(Change& change, int64_t id);
F29View set_tax_document_kind(Change& change, int64_t id, const string& kind);
RcvImportResult import_rcv(Change& change, const string& month, const string& direction,
                           const optional<string>& file_name, const string& text);
F29View clear_rcv(Change& change, const string& month, const string& direction);

// year.cpp
F22View f22_view(const View& view, int year);
F22View save_f22_inputs(Change& change, int year, const F22Inputs& inputs);

}  // namespace orvane
