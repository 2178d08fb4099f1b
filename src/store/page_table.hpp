// A table that the page needs as well exists once, here; the build prints it into the page's tables.ts.
//
//     const PageTable boxes_for_page("F29_BOXES", f29_boxes);  // beside the function that answers the table
#pragma once

#include "base/record.hpp"

namespace orvane {

struct PageTable {
    const Type* type;
    function<string()> json;

    template <class Read>
    PageTable(const char* name, Read read)
        : type(&type_of<std::decay_t<decltype(read())>>()), json([read] { return to_json(read()); }) {
        all()[name] = this;
    }

    static map<string_view, const PageTable*>& all() {
        static map<string_view, const PageTable*> tables;
        return tables;
    }
};

}  // namespace orvane
