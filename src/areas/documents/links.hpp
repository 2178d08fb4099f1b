// How the documents of a business belong together: what was converted, paid, received or dispatched by what.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct LinkedDoc {  // as a record shows it
    string number, kind;
    optional<string> uid;
    string label;
    RECORD(number, kind, uid, label)
};

struct DocRef {
    string type;  // a document type code: VEN
    int64_t id;
};

void link_documents(Change& change, const DocRef& source, const DocRef& target, string_view relation);  // twice is once

struct TimelineEntry {
    string at, text;
    RECORD(at, text)
};

// The notes written for a record, oldest first. An entry without one reads as `otherwise`.
vector<TimelineEntry> timeline(const View& view, string_view entity, const string& uid, string_view otherwise);

}  // namespace orvane
