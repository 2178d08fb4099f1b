#include "areas/payroll/calculation.hpp"
#include "employer.hpp"

namespace orvane {
namespace {

json::value line_of(const json::object& result, string_view key) {
    for (auto& [name, list] : result)
        if (list.is_array() && name != "notes")
            for (auto& line : list.get_array())
                if (at(line, "/key") == key) return json::array{line.at("amount"), line.at("detail")};
    return nullptr;
}

template <class Input, class Result>
void run_cases(string_view name, Result (*calculate)(const Input&)) {
    json::value file = shared_cases(name);
    for (auto& one : file.at("cases").as_array()) {
        SCOPED_TRACE(at(one, "/name"));
        auto& expected = one.as_object();
        auto input = from_json<Input>(json::serialize(changed(file.at("plain"), one.at("input"))));
        json::object result = json::parse(to_json(calculate(input))).as_object();
        for (auto& [key, line] : expected["lines"].is_null() ? json::object() : expected["lines"].as_object())
            EXPECT_EQ(line_of(result, key), line) << key;
        EXPECT_EQ(changed(result, expected.contains("result") ? expected["result"] : json::object()), result);
        if (expected.contains("notes")) {
            EXPECT_EQ(json::value_from(texts(result["notes"], {"/severity", "/text"})), expected["notes"]);
        }
    }
}

TEST(PayrollCalculation, PayslipsWorkedByHand) { run_cases("payslip", calculate_payslip); }
TEST(PayrollCalculation, SeverancesWorkedByHand) { run_cases("severance", calculate_severance); }

}  // namespace
}  // namespace orvane
