// Buying abroad: an import from its quotation, through its stages and costs, to the goods in the warehouse.
#pragma once

#include "areas/imports/records.hpp"
#include "base/stretch.hpp"

namespace orvane {

// --- What the commands do ---

vector<ImportSummary> list_imports(View& view, const string& which, const string& query,
                                   const optional<Stretch>& stretch);
int64_t count_imports(View& view, const string& which, const string& query);
ImportDetail import_detail(View& view, const string& uid);
vector<IncotermInfo> incoterms(View& view);

ImportDetail save_import(Change& change, const ImportInput& input, const optional<string>& uid);
ImportDetail set_import_stage(Change& change, const string& uid, const string& stage, const optional<string>& note);
ImportDetail change_import_eta(Change& change, const string& uid, const string& eta, const optional<string>& reason);
ImportDetail receive_import(Change& change, const string& uid, const vector<ImportReceiveLine>& lines,
                            const string& date);
ImportDetail close_import(Change& change, const string& uid);
ImportDetail void_import(Change& change, const string& uid, const string& reason);

ImportDetail add_import_cost(Change& change, const string& uid, const ImportCostInput& input);
ImportDetail update_import_cost(Change& change, const string& uid, int64_t cost_id, const ImportCostInput& input);
ImportDetail remove_import_cost(Change& change, const string& uid, int64_t cost_id, const optional<string>& reason);
ImportDetail pay_import_cost(Change& change, const string& uid, int64_t cost_id, int64_t amount_minor,
                             const string& method, const string& date, const optional<string>& account_uid);

// --- What they share ---

ImportDetail load_import(const View& view, const string& uid);  // with its lines, costs and sheet, without its history

// The answer of a command that changed the figures. It refuses those that stock, the books or the page could not hold.
ImportDetail import_within_range(View& view, const string& uid);

AllocationBasis read_allocation_basis(string_view text);
void set_stage(Change& change, int64_t import_id, ImportStage stage, const optional<string>& note = {});
// Whether it is a new one.
bool set_eta(Change& change, int64_t import_id, const string& eta, const optional<string>& reason = {});
// How many payments fell with it.
int64_t void_import_cost(Change& change, const ImportCost& cost, const string& reason);

}  // namespace orvane
