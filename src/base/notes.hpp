// A calculation does not fail on missing or doubtful data: it says so beside its figures.
#pragma once

#include "base/record.hpp"

#include <algorithm>

namespace orvane {

ENUM(NoteSeverity, info, aviso, falta)

struct Note {
    optional<uint32_t> code;  // the box of a tax form
    NoteSeverity severity;
    string text;
    RECORD(code, severity, text)
};

// A result holds these flat among its own members. What is missing makes it incomplete, and nothing is said twice.
struct Notes {
    vector<Note> notes;
    bool complete = true;
    RECORD(notes, complete)

    void add(Note note) { insert(notes.end(), std::move(note)); }
    void add_first(NoteSeverity severity, string text) { insert(notes.begin(), {nullopt, severity, std::move(text)}); }
    void info(string text, optional<uint32_t> code = {}) { add({code, NoteSeverity::info, std::move(text)}); }
    void aviso(string text, optional<uint32_t> code = {}) { add({code, NoteSeverity::aviso, std::move(text)}); }
    void falta(string text, optional<uint32_t> code = {}) { add({code, NoteSeverity::falta, std::move(text)}); }

private:
    void insert(vector<Note>::iterator place, Note note) {
        if (note.severity == NoteSeverity::falta) complete = false;
        if (std::ranges::find(notes, note.text, &Note::text) == notes.end()) notes.insert(place, std::move(note));
    }
};

}  // namespace orvane
