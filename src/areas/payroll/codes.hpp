// The labour directorate's tables. The build prints them for the page.
#pragma once

#include "base/record.hpp"

namespace orvane {

struct LreCode {
    uint32_t code;
    string name;
    RECORD(code, name)
};

const vector<LreCode>& lre_columns();  // in the file's order, which is not that of the codes
const vector<LreCode>& lre_afps();
const vector<LreCode>& lre_isapres();
const vector<string>& ccaf_names();  // a name's place is its code
const vector<string>& mutual_names();

}  // namespace orvane
