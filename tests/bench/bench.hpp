// How long the program takes. An area adds a file with its section, which times every reading command of its own on the
// ten years:
//
//     const Section sales("sales", [](Bench& bench) {
//         bench.read("list_sales", {{"filter", json::object{{"query", "munoz"}}}}, whole_list_ms);
//         bench.read("sale", {{"uid", bench.years().value("SELECT uid FROM sales WHERE id = 50000")}});
//     });
#pragma once

#include "bench/years.hpp"

#include <set>

namespace orvane {

// Commands run on the window's thread.
constexpr double command_ms = 50, whole_list_ms = 150;

class Bench {
public:
    explicit Bench(string last_layer) : last_layer_(std::move(last_layer)) {}

    TenYears& years();  // a copy, so a section may also write to it

    // Times a command on the ten years: the first call, for which no page has been decrypted yet, and the later ones.
    void read(string_view command, const json::object& args = {}, double goal_ms = command_ms);
    // Any other work, which is repeated at least five times.
    void measure(const string& name, double goal_ms, const function<void()>& work, const function<void()>& plain = {});
    // The goal is so many times the plain way to do the same.
    void compare(const string& name, double goal_times, const function<void()>& work, const function<void()>& plain);
    // What was timed elsewhere, by the clock alone.
    void report(const string& name, double first_ms, double later_ms, double goal_ms);

    // The reading commands that were not timed: of all areas, or of those that were begun.
    vector<string> lacking(bool of_all_areas) const;
    int missed = 0;

private:
    const string last_layer_;
    optional<TenYears> years_;
    std::set<string, std::less<>> timed_;
};

struct Section {
    const char* name;
    void (*run)(Bench&);
    bool only_named;

    // Takes its place in the program by itself.
    Section(const char* name, void (*run)(Bench&), bool only_named = false);
};

// As the window does, which does not parse the answer.
void ask(TestProgram& program, string_view command, string_view args = "{}");

// For sizes beyond the ten years. Rows put in by SQL leave the neighbouring tables empty, so this hides missing
// indexes.
struct BigBusiness : TestBusiness {
    void fill(int64_t count, string_view sql);  // the statement for each ?1 from 1 to count, all in one transaction
};

}  // namespace orvane
