// The internal numbers of documents, as in COT-000012. A number that was used never comes again.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct SequenceRow {
    string doc_type, name, prefix;
    int64_t next_number, width, last_used;
    RECORD(doc_type, name, prefix, next_number, width, last_used)
};

vector<SequenceRow> sequences(View& view);
SequenceRow update_sequence(Change& change, const string& doc_type, const string& prefix, int64_t next_number,
                            int64_t width);

}  // namespace orvane
