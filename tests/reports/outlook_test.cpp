#include "expenses/spender.hpp"
#include "payroll/employer.hpp"

namespace orvane {
namespace {

struct Payer : Employer {
    string bank;

    Payer() {
        ask("create_money_account", {{"input", {{"kind", "banco"}, {"name", "Banco"}, {"opening_minor", 5'000'000}}}});
        bank = value<string>("SELECT uid FROM money_accounts");
        indicators();
        for (auto pay : {600'000, 900'000}) {
            int64_t worker = hire(fmt::format(R"({{"terms":{{"base_salary":{}}}}})", pay));
            prepare(worker, R"({"advance":50000})");
            emit(worker);
        }
    }
    void transfer(const string& date, int64_t amount, string from = {}, string to = "Sueldos e impuestos",
                  string notes = "Nota") {
        ask("transfer_money", {{"input",
                                {{"from_uid", from.empty() ? bank : from},
                                 {"to_uid", to},
                                 {"date", date},
                                 {"amount_minor", amount},
                                 {"notes", notes}}}});
    }
    string pending_wages() { return json::serialize(ask("pending_wages", {{"period", "2025-03"}})); }
    string ahead() { return show(ask("money_calendar", {{"days", 60}}), {"date", "label", "amount_minor"}); }
};

TEST(Outlook, HoldsWagesAndTaxesUntilTheyArePaid) {
    Payer shop;
    // The retention of a fee note is paid with the F29 that has it.
    shop.ask("register_expense",
             Spender::spending({{"category_id", shop.value<int64_t>("SELECT id FROM expense_categories"
                                                                    " WHERE name = 'Honorarios'")},
                                {"total_minor", 180'000},
                                {"due_date", "2025-04-20"},
                                {"paid_method", "Transferencia"},
                                {"paid_minor", 152'550}}));
    const string wages = "2025-03-31 Sueldos marzo 2025 1127300", previred = "2025-04-13 Previred marzo 2025 364350",
                 f29 = "2025-04-20 F29 marzo 2025 27450";
    EXPECT_EQ(shop.ahead(), wages + " | " + previred + " | 2025-04-20 GAS-000001 · Varios 27450");
    shop.ask("save_f29_inputs", {{"period", "2025-03"}, {"inputs", {{"manual", {{"151", 27'450}}}}}});
    EXPECT_EQ(shop.ahead(), wages + " | " + previred + " | " + f29);
    EXPECT_EQ(at(shop.call("money_overview"), "/next30_out_minor"), std::to_string(1'127'300 + 364'350));

    // One person's pay, noted ahead, and undone. The advances had a transfer of their own.
    shop.transfer("2025-03-14", 100'000);
    shop.transfer("2025-03-31", 700'000);
    EXPECT_EQ(shop.ahead(),
              "2025-03-31 Nota 700000 | 2025-03-31 Sueldos marzo 2025 427300 | " + previred + " | " + f29);
    EXPECT_EQ(shop.pending_wages(), R"({"wages_minor":427300,"advances_minor":0})");
    shop.transfer("2025-03-31", 700'000, "Sueldos e impuestos", shop.bank);
    EXPECT_EQ(shop.pending_wages(), R"({"wages_minor":1127300,"advances_minor":0})");
    EXPECT_EQ(shop.ahead(),
              "2025-03-31 Nota 700000 | 2025-03-31 Nota 700000 | " + wages + " | " + previred + " | " + f29);

    // A note names what is paid. A very amount finds its duty from farther away, and what was declared may differ.
    shop.transfer("2025-03-14", 64'350, {}, "Sueldos e impuestos", "Previred marzo 2025");
    shop.transfer("2025-03-27", 300'000);
    shop.transfer("2025-04-18", 29'000);
    EXPECT_TRUE(shop.ahead().ends_with(wages + " | 2025-04-18 Nota 29000")) << shop.ahead();

    // Late, it waits until no transfer could be taken for it.
    stop_clock(*parse_time("2025-04-15T15:00:00Z"));
    EXPECT_TRUE(shop.ahead().starts_with(wages)) << shop.ahead();
    EXPECT_EQ(at(shop.call("dashboard"), "/alerts/0/lines/0/label"), "2 liquidaciones · Sueldos marzo 2025");
    stop_clock(*parse_time("2025-04-16T15:00:00Z"));
    EXPECT_EQ(shop.ahead(), "2025-04-18 Nota 29000");

    // Once it is declared, less is no payment; more is one, with its interest. The form's own page says the same.
    for (auto [declared, payment, pending] : {std::tuple{30'000, "null", " | 2025-04-20 F29 marzo 2025 30000"},
                                              {27'450, R"({"date":"2025-04-18","amount_minor":29000})", ""}}) {
        auto form = shop.ask("mark_f29_declared",
                             {{"period", "2025-03"}, {"declared77", 0}, {"declared91", declared}, {"folio", nullptr}});
        EXPECT_EQ(at(form, "/declared/payment"), payment);
        EXPECT_EQ(shop.ahead(), string("2025-04-18 Nota 29000") + pending);
        shop.ask("reopen_f29", {{"period", "2025-03"}, {"reason", "rectifico"}});
    }
    stop_clock(*parse_time("2025-04-15T15:00:00Z"));
    shop.forbid("remuneraciones.ver");
    EXPECT_EQ(shop.ahead(), "2025-04-18 Nota 29000");
}

}  // namespace
}  // namespace orvane
