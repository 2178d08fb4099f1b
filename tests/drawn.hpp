// What the page calculates while the user types must equal the program's result, whole. A file
// tests/AREA/NAME_cases.cpp draws inputs from a fixed seed; the build writes them with their results to
// build/drawn/NAME.json, and the page's test runs through drawnCases("NAME").
//
//     const DrawnCases payslips("payslip", 400, [](Draw& draw) {
//         PayslipInput input{.days = draw.between(0, 30), …};
//         return drawn(input, calculate_payslip(input));
//     });
#pragma once

#include "base/record.hpp"

#include <random>

namespace orvane {

class Draw {
public:
    int64_t between(int64_t least, int64_t most) { return least + int64_t(engine_() % uint64_t(most - least + 1)); }
    bool chance(int percent) { return between(1, 100) <= percent; }
    template <class T>
    T one_of(std::initializer_list<T> choices) {
        return choices.begin()[between(0, int64_t(choices.size()) - 1)];
    }
    template <class T>
    optional<T> maybe(int percent, T value) {
        return chance(percent) ? optional(value) : nullopt;
    }

private:
    std::mt19937_64 engine_{20260314};
};

template <class Input, class Result>
string drawn(const Input& input, const Result& result) {
    return fmt::format(R"({{"input":{},"result":{}}})", to_json(input), to_json(result));
}

struct DrawnCases {
    DrawnCases(const char* name, int count, string (*draw_one)(Draw&));  // takes its place in the program by itself
};

}  // namespace orvane
