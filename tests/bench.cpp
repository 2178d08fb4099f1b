// bench [SECTION…]: measures all sections, or those named.
#include "bench/bench.hpp"

#include <iostream>

namespace orvane {
namespace {

map<string_view, const Section*>& sections() {
    static map<string_view, const Section*> all;
    return all;
}

double median_ms(const function<void()>& work) {
    using Clock = std::chrono::steady_clock;
    using Milliseconds = std::chrono::duration<double, std::milli>;
    vector<double> times;
    for (double total = 0; times.size() < 5 || total < 200; total += times.back()) {
        auto begin = Clock::now();
        work();
        times.push_back(Milliseconds(Clock::now() - begin).count());
    }
    std::ranges::nth_element(times, times.begin() + times.size() / 2);
    return times[times.size() / 2];
}

string shown(double ms) { return ms < 1 ? fmt::format("{:.1f} µs", ms * 1000) : fmt::format("{:.1f} ms", ms); }

}  // namespace

Section::Section(const char* name, void (*run)(Bench&), bool only_named)
    : name(name), run(run), only_named(only_named) {
    sections()[name] = this;
}

void Bench::measure(const string& name, double goal_ms, const function<void()>& work, const function<void()>& plain) {
    double time = median_ms(work);
    std::cout << fmt::format("{:<60}{:>12}{:>16}{:>20}{}", name, shown(time), "goal " + shown(goal_ms),
                             plain ? "plain " + shown(median_ms(plain)) : "", time > goal_ms ? "  missed" : "")
              << std::endl;
}

void BigBusiness::ask(string_view name, string_view args) {
    dispatch(program, fmt::format(R"({{"call":"{}","args":{}}})", name, args), [](const string& answer) {
        if (!answer.starts_with("{\"ok\"")) throw std::runtime_error(answer);
    });
}

void Bench::compare(const string& name, double goal_times, const function<void()>& work,
                    const function<void()>& plain) {
    measure(name, goal_times * median_ms(plain), work, plain);
}

void BigBusiness::fill(int64_t count, string_view sql) {
    Transaction transaction(db(), Transaction::writing);
    for (int64_t i = 1; i <= count; ++i) db().run(sql, i);
    transaction.commit();
}

}  // namespace orvane

int main(int count, char** names) {
    orvane::Bench bench;
    for (auto& [name, section] : orvane::sections())
        if (count == 1 ? !section->only_named : std::ranges::count(orvane::span(names, count), name) > 0)
            section->run(bench);
}
