// bench                  every section, on the ten years of all areas
// bench SECTION…         those, on the layers up to theirs; with --all, on all layers
// bench --into FOLDER    the ten years for `XDG_DATA_HOME=FOLDER orvane-erp`; their key goes to the desktop's store
// bench --sql STATEMENT [LAYER]    what the ten years answer, such as a query plan
#include "bench/bench.hpp"

#include "areas/commands.hpp"
#include "base/text.hpp"

#include <sqlite3.h>

#include <fstream>
#include <iostream>

namespace orvane {
namespace {

map<string_view, const Section*>& sections() {
    static map<string_view, const Section*> all;
    return all;
}

// On a busy machine the clock also counts how long this thread stood in line for a processor. Its own time does not: it
// worked, or waited for the disk.
struct Cost {
    double clock_ms, own_ms;
};

double queued_ms() {
    std::ifstream file("/proc/thread-self/schedstat");
    double worked_ns = 0, queued_ns = 0;
    file >> worked_ns >> queued_ns;
    return queued_ns / 1e6;
}

Cost cost_of(const function<void()>& work) {
    const double queued_before = queued_ms();
    auto start = std::chrono::steady_clock::now();
    work();
    const double clock = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    return {clock, std::max(0.0, clock - (queued_ms() - queued_before))};
}

Cost median_cost(const function<void()>& work) {
    vector<Cost> costs;
    for (double total = 0; costs.size() < 5 || total < 100; total += costs.back().clock_ms)
        costs.push_back(cost_of(work));
    std::ranges::sort(costs, {}, &Cost::own_ms);
    return costs[costs.size() / 2];
}

string shown(double ms) { return fmt::format("{:.{}f}", ms, ms < 1 ? 3 : ms < 10 ? 2 : 1); }
string shown(Cost cost) { return fmt::format("{:>8} {:>9}", shown(cost.clock_ms), "(" + shown(cost.own_ms) + ")"); }

void print(const string& name, const string& first, const string& later, const string& rest) {
    std::cout << fmt::format("{:<72}{:>20}{:>20}  {}", first_chars(name, 71), first, later, rest) << std::endl;
}

// Prints a line, and answers whether its goal was missed.
bool judge(const string& name, optional<Cost> first, Cost later, double goal_ms, const string& remark = "") {
    bool late = false, missed = false;
    for (Cost cost : {first.value_or(later), later}) {
        late |= cost.clock_ms > goal_ms;
        missed |= cost.own_ms > goal_ms;
    }
    print(name, first ? shown(*first) : "", shown(later),
          fmt::format("{:>6g}{}{}", goal_ms, remark,
                      missed ? "  MISSED"
                      : late ? "  late by the clock"
                             : ""));
    return missed;
}

// The arguments without their quotes, and of a uid only its end.
string label_of(string_view command, const json::object& args) {
    vector<string> parts = split(args.empty() ? "" : json::serialize(args), '"');
    for (auto& part : parts)
        if (part.size() == 36 && part[8] == '-') part = "…" + part.substr(32);
    return fmt::format("{} {}", command, join(parts, ""));
}

string last_layer_of(const vector<string>& names) {
    auto last = std::find_first_of(layer_names.rbegin(), layer_names.rend(), names.begin(), names.end());
    return last == layer_names.rend() ? layer_names.front() : *last;
}

int run_sections(vector<string> names) {
    bool all_layers = std::erase(names, "--all") > 0 || names.empty();
    for (auto& name : names)
        if (!sections().contains(name)) throw std::runtime_error("there is no section " + name);
    Bench bench(all_layers ? layer_names.back() : last_layer_of(names));
    print("milliseconds by the clock (and without standing in line)", "first", "later", "  goal");
    for (auto& [name, section] : sections())
        if (names.empty() ? !section->only_named : std::ranges::count(names, name) > 0) section->run(bench);
    auto lacking = bench.lacking(names.empty());
    if (!lacking.empty()) std::cout << "not measured: " << join(lacking, ", ") << "\n";
    std::cout << bench.missed << " goals missed\n";
    return bench.missed > 0 || (names.empty() && !lacking.empty());
}

int install_into(const path& folder) {
    TenYears years;
    auto keys = desktop_key_store();
    Program program({folder / "OrvaneERP", folder, {}}, *keys, years.shell);
    hand_over(years, program);
    return 0;
}

int run_sql(const string& sql, string_view last_layer) {
    TenYears years(last_layer);
    auto print_row = [](void*, int count, char** values, char**) {
        for (int i = 0; i < count; ++i) std::cout << (values[i] ? values[i] : "NULL") << (i + 1 < count ? " | " : "\n");
        return 0;
    };
    if (int code = sqlite3_exec(years.db().handle(), sql.c_str(), print_row, nullptr, nullptr))
        database_error(years.db().handle(), code);
    return 0;
}

}  // namespace

Section::Section(const char* name, void (*run)(Bench&), bool only_named)
    : name(name), run(run), only_named(only_named) {
    sections()[name] = this;
}

TenYears& Bench::years() {
    if (!years_) years_.emplace(last_layer_);
    stop_clock(*parse_time(last_day + "T23:00:00Z"));  // another section's business may have set it
    return *years_;
}

void Bench::read(string_view command, const json::object& args, double goal_ms) {
    TenYears& business = years();
    auto work = [&, text = json::serialize(args)] { ask(business, command, text); };
    business.db().script("PRAGMA shrink_memory");
    Cost first = cost_of(work);
    missed += judge(label_of(command, args), first, median_cost(work), goal_ms);
    timed_.emplace(command);
}

void Bench::measure(const string& name, double goal_ms, const function<void()>& work, const function<void()>& plain) {
    Cost cost = median_cost(work);
    missed += judge(name, {}, cost, goal_ms, plain ? "  plain " + shown(median_cost(plain).clock_ms) : "");
}

void Bench::compare(const string& name, double goal_times, const function<void()>& work,
                    const function<void()>& plain) {
    measure(name, std::round(goal_times * median_cost(plain).clock_ms), work, plain);
}

void Bench::report(const string& name, double first_ms, double later_ms, double goal_ms) {
    bool is_missed = std::max(first_ms, later_ms) > goal_ms;
    missed += is_missed;
    print(name, shown(first_ms) + string(10, ' '), shown(later_ms) + string(10, ' '),
          fmt::format("{:>6g}{}", goal_ms, is_missed ? "  MISSED" : ""));
}

vector<string> Bench::lacking(bool of_all_areas) const {
    vector<string> names;
    auto timed = [&](const Command& command) { return timed_.contains(command.name); };
    for (auto& area : area_commands()) {
        if (!of_all_areas && std::ranges::none_of(area, timed)) continue;
        for (auto& command : area)
            if (command.frame == Command::on_view && !timed(command)) names.push_back(command.name);
    }
    return names;
}

void ask(TestProgram& program, string_view command, string_view args) {
    string refusal;
    dispatch(program.program, fmt::format(R"({{"call":"{}","args":{}}})", command, args), [&](const string& answer) {
        if (!answer.starts_with("{\"ok\"")) refusal = answer;
    });
    if (!refusal.empty()) throw std::runtime_error(fmt::format("{} {}: {}", command, args, refusal));
}

void BigBusiness::fill(int64_t count, string_view sql) {
    Transaction transaction(db(), Transaction::writing);
    for (int64_t i = 1; i <= count; ++i) db().run(sql, i);
    transaction.commit();
}

}  // namespace orvane

int main(int count, char** given) try {
    using namespace orvane;
    vector<string> arguments(given + 1, given + count);
    if (count == 3 && arguments[0] == "--into") return install_into(std::filesystem::absolute(arguments[1]));
    if (count >= 3 && arguments[0] == "--sql")
        return run_sql(arguments[1], count > 3 ? arguments[2] : layer_names.back());
    return run_sections(arguments);
} catch (const std::exception& error) {
    std::cerr << "\n" << error.what() << "\n";
    return 2;
}
