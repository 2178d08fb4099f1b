#include "areas/money/purpose.hpp"

#include "base/month.hpp"
#include "base/record.hpp"
#include "base/text.hpp"
#include "store/page_table.hpp"

#include <algorithm>

namespace orvane {
namespace {

using namespace duty_kinds;

constexpr string_view separator = " · ";

struct DutyWords {
    string kind;
    vector<string> words;  // each begins a word; one that ends in a blank also ends it
    RECORD(kind, words)
};

const vector<DutyWords>& duty_words() {
    static const vector<DutyWords> table = {
        {string(wages), {"sueldo", "remuneracion", "salario", "liquidacion"}},
        {string(advances), {"anticip", "adelant"}},
        {string(contributions), {"previred", "cotizacion", "imposicion", "leyes sociales"}},
        {string(taxes), {"f29", "f 29", "formulario 29", "iva ", "impuesto", "rectific", "sii ", "tgr ", "tesoreria"}},
        {string(other_thing), {"otra cosa"}},
    };
    return table;
}

const PageTable words_for_page("DUTY_WORDS", duty_words);

}  // namespace

// The page writes the duty's name first, and after it what the user adds: after "Otra cosa" perhaps its name.
Purpose::Purpose(string_view notes) {
    const string_view first = notes.substr(0, notes.find(separator));
    if (first == other_thing && first.size() < notes.size()) {
        read(notes.substr(first.size() + separator.size()));
        if (names_a_duty()) return;
        *this = Purpose(first);
    } else read(first);
}

bool Purpose::may_be(string_view kind, const string& period) const {
    auto leaves = [](auto& named, const auto& is) { return named.empty() || named.contains(is); };
    return leaves(kinds_, kind) && leaves(years_, period.substr(0, 4)) && leaves(months_, period.substr(5));
}

bool Purpose::agrees_with(const Purpose& other) const {
    auto meet = [](auto& one, auto& another) {
        return one.empty() || another.empty() ||
               std::ranges::any_of(one, [&](auto& is) { return another.contains(is); });
    };
    return meet(kinds_, other.kinds_) && meet(years_, other.years_) && meet(months_, other.months_);
}

void Purpose::read(string_view typed) {
    const string text = normalize_match_text(typed);
    for (auto& [kind, begins] : duty_words())
        if (std::ranges::any_of(
                begins, [&](auto& begin) { return fmt::format(" {} ", text).contains(fmt::format(" {}", begin)); }))
            kinds_.insert(kind);
    if (kinds_.contains(advances)) kinds_.erase(wages);  // "anticipo de sueldo"
    for (auto& word : words(text)) {
        if (word.size() == 4 && word.starts_with("20")) years_.insert(word);
        for (int month = 1; month <= 12 && word.size() >= 3; ++month)
            if (const string period = fmt::format("2000-{:02}", month); month_name(period).starts_with(word))
                months_.insert(period.substr(5));
    }
}

}  // namespace orvane
