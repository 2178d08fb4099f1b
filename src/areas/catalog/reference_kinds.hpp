// What a sale may refer to: documents of others, and the channels through which it came.
#pragma once

#include "areas/catalog/records.hpp"
#include "store/company.hpp"

namespace orvane {

extern const vector<ReferenceKindRow> builtin_reference_kinds;  // "Otro" last

// The commands. Each answers the whole list. A business's own kinds have the code "C:" and their label.
vector<ReferenceKindRow> reference_kind_list(View& view);
vector<ReferenceKindRow> add_reference_kind(Change& change, const string& label);
vector<ReferenceKindRow> archive_reference_kind(Change& change, int64_t id);

}  // namespace orvane
