// Thirty people, paid on the last day of each of 120 months. The running month has its indicators and a few drafts.
#include "base/month.hpp"
#include "base/rut.hpp"
#include "bench/years.hpp"

namespace orvane {
namespace {

using json::array;
using json::object;

constexpr int people = 30;

int64_t minimum_income(const Maker& shop) { return 257'500 + shop.day_number() / 365 * 29'000; }

void save_indicators(Maker& shop) {
    auto indicators = json::parse(R"({"params":{"cap_pension_uf_e4":878000,"cap_afc_uf_e4":1319000,"health_ppm":70000,
        "afc":[6000,24000,30000],"employer":[["sis","SIS",18800,"pension",4155,"afp"]],"accident_ppm":9300,
        "tax_brackets":[[135000,0,0],[300000,40000,5400],[500000,80000,17400],[700000,135000,44900],
            [900000,230000,111400],[1200000,304000,178000],[3100000,350000,233200],[null,400000,388200]],
        "gratification":[250000,47500],"overtime_surcharge_ppm":500000,"apv_b_cap_uf_e4":500000,
        "family_allowance":[[[620251,22007],[905941,13505],[1412957,4267],[null,0]],25]},
        "afp":[["Capital",114400],["Habitat",112700],["Modelo",105800],["Provida",114500],["Uno",104900]],
        "previred_due_day":13,"severance":[0,900000,11,15,250,["2026-12-25","2027-01-01"]]})");
    auto& params = indicators.at("params").as_object();
    params["uf_e2"] = 2'634'798 + shop.day_number() * 395;
    params["utm"] = 46'183 + shop.day_number() * 7;
    params["imm"] = minimum_income(shop);
    shop.call("save_payroll_indicators",
              {{"period", period_of(shop.today)}, {"indicators", indicators}, {"source", "Previred y SII"}});
}

// The first is the owner. Saved again each January, with the year's salary.
void save_worker(Maker& shop, int id, bool is_new) {
    const char* first_names[] = {"Rosa", "José", "Camila", "Andrés", "Ximena", "Iván"};
    const char* surnames[] = {"Muñoz", "Pérez", "Sepúlveda", "Díaz", "Núñez"};
    const char* funds[] = {"Capital", "Habitat", "Modelo", "Provida", "Uno"};
    bool owner = id == 1;
    object terms{
        {"contract", owner ? "sin_contrato" : "indefinido"},
        {"base_salary", minimum_income(shop) *
                            (owner      ? 400
                             : id <= 3  ? 200
                             : id <= 12 ? 100
                                        : 45) /
                            100},
        {"weekly_hours", id <= 12 ? 42 : 20},
        {"gratification", owner ? "ninguna" : "art50"},
        {"afp", funds[id % 5]},
        {"afc", !owner},
        {"family_loads", id % 4 == 0 ? 2 : 0},
        {"allowance_income", 600'000},
        {"items", array{object{{"label", "Colación"}, {"amount", 20'000}, {"taxable", false}, {"lre", 2301}}}}};
    if (id <= 3) terms.insert({{"health", "isapre"}, {"health_name", "Colmena"}, {"isapre_plan_uf_e4", 42'000}});
    if (owner) terms["apv"] = object{{"regime", "b"}, {"amount_clp", 100'000}};
    uint32_t number = 12'000'000 + id * 104'729;
    object input{{"rut", Rut{number, rut_check_digit(number)}.text()},
                 {"name", fmt::format("{} {}", first_names[id % 6], surnames[id % 5])},
                 {"is_owner", owner},
                 {"start_date", first_day},
                 {"terms", terms}};
    shop.call("save_worker", {{"id", is_new ? json::value() : json::value(id)}, {"input", input}});
}

void prepare(Maker& shop, int id) {
    object month{{"overtime_hours_e2", shop.between(0, 20) * 50}, {"advance", shop.between(0, 1) * 30'000}};
    if (shop.chance(30)) month["items"] = array{object{{"label", "Bono"}, {"amount", shop.between(1, 8) * 5000}}};
    shop.call("save_payslip", {{"workerId", id}, {"period", period_of(shop.today)}, {"month", month}});
}

void pay(Maker& shop, int id) {
    object payslip{{"workerId", id}, {"period", period_of(shop.today)}, {"payDate", shop.today}};
    auto emitted = shop.call("emit_payslip", payslip);
    if (!shop.chance(1)) return;
    shop.call("void_payslip", {{"id", emitted.at("id")}, {"reason", "Faltaban horas extra"}});
    prepare(shop, id);
    shop.call("emit_payslip", payslip);
}

const Layer payroll("payroll", [](Maker& shop) {
    shop.walk([&] {
        bool opening = shop.today == first_day;
        if (opening)
            shop.call("save_payroll_settings", R"({"settings":{"ccaf":1,"mutual":1,"region":13,"comuna":13101}})");
        if (opening || shop.day_of_month() == 20) save_indicators(shop);
        bool pay_day = shop.today == period_bounds(period_of(shop.today)).last;
        for (int id = 1; id <= people; ++id) {
            if (opening || shop.today.ends_with("-01-01")) save_worker(shop, id, opening);
            if (id > 1 && shop.day_of_month() == 21 && shop.chance(30)) prepare(shop, id);
            if (pay_day) pay(shop, id);
        }
    });
});

}  // namespace
}  // namespace orvane
