// What was paid out of the business to its staff, their institutions or the treasury, as the payment's words tell.
#pragma once

#include "base/prelude.hpp"

#include <set>

namespace orvane {

namespace duty_kinds {
inline constexpr string_view wages = "Sueldos", advances = "Anticipo", contributions = "Previred", taxes = "F29",
                             other_thing = "Otra cosa";
}

// "Previred nov con recargo" names both its kind and its month. What it leaves open may be any.
class Purpose {
public:
    explicit Purpose(string_view notes);

    bool names_a_duty() const { return !kinds_.empty() && !months_.empty(); }
    bool may_be(string_view kind, const string& period) const;
    bool agrees_with(const Purpose& other) const;                                   // both may be of one duty
    string_view kind() const { return kinds_.size() == 1 ? *kinds_.begin() : ""; }  // none if it leaves a doubt

private:
    void read(string_view typed);

    std::set<string_view> kinds_;
    std::set<string> years_, months_;
};

}  // namespace orvane
