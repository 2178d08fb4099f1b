// A business that pays people.
#pragma once

#include "base/rut.hpp"
#include "support.hpp"

namespace orvane {

inline json::value plain_indicators() {
    json::value indicators =
        json::parse(R"({"afp":[{"name":"Modelo","rate_ppm":105800},{"name":"Hábitat","rate_ppm":112700}],
        "previred_due_day":13,
        "severance":{"cap_uf_e4":900000,"cap_years":11,"vacation_days_per_year":15,"obra_days_per_month_e2":250}})");
    return changed(indicators, {{"params", shared_cases("payslip").at("plain").at("params")}});
}

// Each helper that ends in _args answers the arguments of its command, with the changes that the test asks for.
struct Employer : TestBusiness {
    uint32_t people = 0;

    string worker_args(string_view changes = "{}", optional<int64_t> id = {}) {
        uint32_t number = 10'000'000 + id.value_or(++people);
        json::value input = json::parse(R"({"name":"Ana Muñoz","start_date":"2020-03-01",
            "terms":{"contract":"indefinido","base_salary":600000,"weekly_hours":45,"afp":"Modelo","afc":true}})");
        input.as_object()["rut"] = Rut{number, rut_check_digit(number)}.text();
        return fmt::format(R"({{"id":{},"input":{}}})", to_json(id),
                           json::serialize(changed(input, json::parse(changes))));
    }
    static string indicators_args(string_view period, string_view changes = "{}") {
        return fmt::format(R"({{"period":"{}","source":"Previred","indicators":{}}})", period,
                           json::serialize(changed(plain_indicators(), json::parse(changes))));
    }
    static string slip_args(int64_t worker, string_view more = "") {
        return fmt::format(R"({{"workerId":{},"period":"2025-03"{}{}}})", worker, more.empty() ? "" : ",", more);
    }

    int64_t hire(string_view changes = "{}") { return call("save_worker", worker_args(changes)).at("id").as_int64(); }
    void indicators(string_view period = "2025-03", string_view changes = "{}") {
        call("save_payroll_indicators", indicators_args(period, changes));
    }
    json::value prepare(int64_t worker, string_view month) {
        return call("save_payslip", slip_args(worker, fmt::format(R"("month":{})", month)));
    }
    json::value emit(int64_t worker) { return call("emit_payslip", slip_args(worker, R"("payDate":"2025-03-31")")); }
    json::value of_march(string_view command) { return call(command, R"({"period":"2025-03"})"); }

    void replace_snapshot(int64_t payslip, const string& text) {
        make_up("DROP TRIGGER IF EXISTS payslips_lock_emitted");
        db().run("UPDATE payslips SET snapshot_json = ?2 WHERE id = ?1", payslip, text);
    }
};

// One text for each item of a list, made of the members named.
inline vector<string> texts(const json::value& list, std::initializer_list<string_view> pointers) {
    vector<string> all;
    for (auto& item : list.as_array()) {
        string& text = all.emplace_back();
        for (auto pointer : pointers) text += (text.empty() ? "" : ": ") + at(item, pointer);
    }
    return all;
}

}  // namespace orvane
