#include "accounting/history.hpp"

#include <set>

namespace orvane {
namespace {

using testing::IsEmpty;

struct RandomHistory : testing::TestWithParam<unsigned> {
    TestBusiness business;

    json::value report(string_view id, optional<size_t> shown = {}) {
        json::object params{{"id", id}, {"from", "2024-09-17"}, {"to", "2025-02-11"}};
        if (shown) params["shown"] = *shown;
        return business.ask("report", {{"params", params}});
    }
    json::array books() {
        json::array all;
        for (auto id : {"libro_diario", "libro_mayor", "balance_comprobacion", "estado_resultados", "balance_general"})
            all.push_back(report(id));
        return all;
    }
    // A screen is given the first rows, with the figures of all.
    void expect_first_rows() {
        for (auto id : {"libro_diario", "libro_mayor"})
            for (size_t shown : {0, 1, 60, 300}) {
                json::value expected = report(id);
                auto& rows = expected.at("rows").as_array();
                ASSERT_GT(rows.size(), shown);
                expected.at("rows_left_out") = rows.size() - shown;
                rows.resize(shown);
                expected.at("links").as_array().resize(shown);
                EXPECT_EQ(report(id, shown), expected) << id << " " << shown;
            }
    }
    json::value turn(string_view command, string_view period) {
        return business.call(command, fmt::format(R"({{"period":"{}","reason":"Revisión"}})", period));
    }
};

TEST_P(RandomHistory, TheBooksTieWhetherMonthsAreOpenOrClosed) {
    bool orderly = GetParam() % 2;
    make_history(business, {.seed = GetParam(), .steps = 250, .orderly_stock = orderly});
    std::set<string> kinds;
    for (auto all = business.call("journal", R"({"from":"2024-01-01","to":"2025-12-31"})");
         auto& entry : all.as_array())
        kinds.insert(at(entry, "/key").substr(5, at(entry, "/key").rfind(':') - 5));
    EXPECT_THAT(kinds, testing::UnorderedElementsAre("CTA", "INI", "VEN", "FV", "PAG", "EGR", "COM", "GAS", "AJU",
                                                     "ING", "IMPC", "IMPR", "TRF", "REM"));
    EXPECT_THAT(what_does_not_tie(business, orderly), IsEmpty());

    // The reports' period begins and ends in the middle of closed months, and has an open one between them.
    const auto before = books();
    expect_first_rows();
    for (auto period : {"2025-02", "2024-09", "2024-12", "2024-10", "2025-01", "2024-08"})
        for (auto months = turn("close_period", period); auto& month : months.as_array()) {
            EXPECT_EQ(month.at("changed"), false) << month;
            EXPECT_EQ(month.at("debit_minor"), month.at("current_debit_minor"));
        }
    EXPECT_EQ(books(), before);
    expect_first_rows();
    EXPECT_THAT(what_does_not_tie(business, orderly), IsEmpty());

    turn("reopen_period", "2024-12");
    turn("reopen_period", "2024-09");
    turn("close_period", "2024-09");
    EXPECT_EQ(books(), before);
}

INSTANTIATE_TEST_SUITE_P(Accounting, RandomHistory, testing::Range(1u, 7u));

TEST(Accounting, TheCheckOfTheBooksSeesASinglePeso) {
    TestBusiness business;
    make_history(business, {.steps = 40});
    business.call("add_manual_entry", R"({"input":{"date":"2025-03-01","description":"Un peso","lines":[
        {"account_code":"1.1.01","debit_minor":1,"credit_minor":0},
        {"account_code":"4.1.01","debit_minor":0,"credit_minor":1}]}})");
    auto faults = what_does_not_tie(business);
    EXPECT_THAT(faults, testing::Contains(testing::StartsWith("1.1.01 Caja: ")));
    EXPECT_THAT(faults, testing::Contains(testing::StartsWith("Ventas from ")));
}

}  // namespace
}  // namespace orvane
