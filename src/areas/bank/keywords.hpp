// What a charge on a statement was probably spent on, by the words that banks write.
#pragma once

#include "base/record.hpp"

namespace orvane {

struct ExpenseKeywords {
    string category;
    vector<string> keywords;  // each begins a word; one that ends in a blank also ends it
    RECORD(category, keywords)
};

const vector<ExpenseKeywords>& expense_keywords();  // the first row that fits decides

// The name of a category. The description has been through normalize_match_text.
optional<string> classify_statement_line(const string& normalized);

}  // namespace orvane
