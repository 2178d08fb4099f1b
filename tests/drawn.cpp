// draw_cases FOLDER: writes the drawn cases of every calculation.
#include "drawn.hpp"

#include <fstream>
#include <iostream>

namespace {

struct Calculation {
    const char* name;
    int count;
    std::string (*draw_one)(orvane::Draw&);
};

std::vector<Calculation>& calculations() {
    static std::vector<Calculation> all;
    return all;
}

}  // namespace

orvane::DrawnCases::DrawnCases(const char* name, int count, string (*draw_one)(Draw&)) {
    calculations().push_back({name, count, draw_one});
}

int main(int count, char** arguments) {
    if (count != 2) return std::cerr << "draw_cases FOLDER\n", 2;
    std::filesystem::create_directories(arguments[1]);
    for (auto& calculation : calculations()) {
        std::ofstream file(fmt::format("{}/{}.json", arguments[1], calculation.name));
        orvane::Draw draw;
        for (int i = 0; i < calculation.count; ++i) file << (i == 0 ? "[" : ",\n") << calculation.draw_one(draw);
        if (!(file << "]\n").flush()) return 1;
    }
}
