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
    string pending() { return json::serialize(ask("pending_payroll", {{"period", "2025-03"}})); }
    // What is left of the wages, Previred and the F29.
    string due() {
        string left;
        const json::value items = ask("money_calendar", {{"days", 60}});
        for (auto& item : items.as_array())
            if (at(item, "/kind") == "sueldos_e_impuestos")
                left += (left.empty() ? "" : " ") + at(item, "/amount_minor");
        return left;
    }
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
    const int64_t one_pay = shop.value<int64_t>("SELECT max(to_pay_minor) FROM payslips");
    const string all_pending = R"({"wages_minor":1127300,"advances_minor":100000,"contributions_minor":364350})";
    EXPECT_EQ(shop.pending(), all_pending);
    shop.transfer("2025-03-31", one_pay);
    EXPECT_EQ(shop.due(), fmt::format("{} 364350 27450", 1'127'300 - one_pay));
    shop.transfer("2025-03-31", one_pay, "Sueldos e impuestos", shop.bank);
    EXPECT_EQ(shop.pending(), all_pending);

    // A note names what is paid. A very amount finds its duty from farther away, and what was declared may differ.
    shop.transfer("2025-03-14", 64'350, {}, "Sueldos e impuestos", "Previred marzo 2025");
    shop.transfer("2025-03-30", 300'000);
    shop.transfer("2025-04-18", 29'000);
    EXPECT_TRUE(shop.ahead().ends_with(wages + " | 2025-04-18 Nota 29000")) << shop.ahead();

    // Late, it waits for two months.
    stop_clock(*parse_time("2025-05-30T15:00:00Z"));
    EXPECT_EQ(shop.ahead(), wages);
    EXPECT_EQ(at(shop.call("dashboard"), "/alerts/0/lines/0/label"), "2 liquidaciones · Sueldos marzo 2025");
    stop_clock(*parse_time("2025-05-31T15:00:00Z"));
    EXPECT_EQ(shop.ahead(), "");
    stop_clock(*parse_time("2025-04-16T15:00:00Z"));

    // Once it is declared, less is no payment; more is one, with its interest. The form's own page says the same.
    for (auto [declared, payment, pending] : {std::tuple{30'000, "null", " | 2025-04-20 F29 marzo 2025 30000"},
                                              {27'450, R"({"date":"2025-04-18","amount_minor":29000})", ""}}) {
        auto form = shop.ask("mark_f29_declared",
                             {{"period", "2025-03"}, {"declared77", 0}, {"declared91", declared}, {"folio", nullptr}});
        EXPECT_EQ(at(form, "/declared/payment"), payment);
        EXPECT_EQ(shop.ahead(), wages + " | 2025-04-18 Nota 29000" + pending);
        shop.ask("reopen_f29", {{"period", "2025-03"}, {"reason", "rectifico"}});
    }
    shop.forbid("remuneraciones.ver");
    EXPECT_EQ(shop.ahead(), "2025-04-18 Nota 29000");
}

TEST(Outlook, WhatIsPaidLateIsTakenForWhatItsNoteSaysAndNeverOffTheWages) {
    Payer shop;
    stop_clock(*parse_time("2025-04-27T15:00:00Z"));
    shop.ask("mark_f29_declared",
             {{"period", "2025-03"}, {"declared77", 0}, {"declared91", 458'867}, {"folio", nullptr}});
    const string all = "1127300 364350 458867", without_previred = "1127300 458867", without_f29 = "1127300 364350";
    EXPECT_EQ(shop.due(), all);
    EXPECT_EQ(show(shop.call("pending_duties"), {"label", "amount_minor"}),
              "F29 marzo 2025 458867 | Previred marzo 2025 364350 | Sueldos marzo 2025 1127300 | Anticipo marzo 2025"
              " 100000 | Anticipo abril 2025 0");
    struct Case {
        string notes;
        int64_t amount;
        string left;
    };
    for (auto& [notes, amount, left] : vector<Case>{
             {"Previred marzo 2025 · con recargo, pagado en abril", 375'000, without_previred},
             {"PREVIRED marzo, con recargo", 375'000, without_previred},
             {"cotizaciones mar.", 375'000, without_previred},
             {"Previred con recargo", 375'000, without_previred},
             {"", 375'000, without_previred},
             {"Previred marzo", 64'350, "1127300 300000 458867"},
             {"Previred febrero", 364'350, all},
             {"F29 marzo", 504'754, without_f29},
             {"pago f 29 mar con multa", 504'754, without_f29},
             {"", 504'754, without_f29},
             {"F29 marzo 2024", 458'867, all},
             {"Rectificatoria febrero", 1845, all},
             {"Sueldo Luis marzo", 127'300, "1000000 364350 458867"},
             {"anticipo de sueldo marzo", 60'000, all},
             {"Sueldo Luis", 127'300, all},
             {"Sueldos y Previred marzo", 1'491'650, "458867"},
             {"Otra cosa · renta", 375'000, all},
             {"Otra cosa · el resto de los sueldos de marzo", 127'300, "1000000 364350 458867"},
             {"", 900'000, all},
         }) {
        shop.transfer("2025-04-27", amount, {}, "Sueldos e impuestos", notes);
        EXPECT_EQ(shop.due(), left) << notes << ' ' << amount;
        shop.transfer("2025-04-27", amount, "Sueldos e impuestos", shop.bank);
    }
}

TEST(Outlook, AWageThatCameBackIsOwedAgainAndStaysSoWhereWagesAreNoted) {
    Payer shop;
    auto pay_of = [&](int64_t worker) {
        return shop.value<int64_t>("SELECT to_pay_minor FROM payslips WHERE worker_id = ?1", worker);
    };
    const int64_t first = pay_of(1), second = pay_of(2);
    shop.indicators("2025-02");
    shop.call("save_payslip", R"({"workerId":1,"period":"2025-02","month":{"advance":50000}})");
    shop.call("emit_payslip", R"({"workerId":1,"period":"2025-02","payDate":"2025-02-28"})");
    stop_clock(*parse_time("2025-04-10T15:00:00Z"));
    auto wages = [&] {
        string owed;
        const json::value duties = shop.call("pending_duties");
        for (auto& duty : duties.as_array())
            if (at(duty, "/label").starts_with("Sueldos")) owed += at(duty, "/label") + " " + at(duty, "/amount_minor");
        return owed;
    };
    shop.transfer("2025-02-28", first, {}, "Sueldos e impuestos", "Sueldos febrero 2025");
    shop.transfer("2025-03-13", 142'000, {}, "Sueldos e impuestos", "Previred febrero 2025");
    shop.transfer("2025-03-31", first + second, {}, "Sueldos e impuestos", "Sueldos marzo 2025");
    shop.transfer("2025-03-31", 900'000, {}, "Sueldos e impuestos", "Otra cosa · renta");
    EXPECT_EQ(wages(), "");
    for (auto [worker, notes, month] :
         {std::tuple{2, "", "marzo"}, {1, "Sueldo de febrero", "febrero"}, {1, "", "marzo"}}) {
        const string uid = shop.value<string>("SELECT uid FROM money_accounts WHERE name = 'Sueldos e impuestos'");
        shop.transfer("2025-04-02", pay_of(worker), uid, shop.bank, notes);
        EXPECT_EQ(wages(), fmt::format("Sueldos {} 2025 {}", month, pay_of(worker))) << notes;
        shop.transfer("2025-04-03", pay_of(worker), {}, "Sueldos e impuestos", fmt::format("Sueldos {} 2025", month));
        EXPECT_EQ(wages(), "") << notes;
    }
    shop.transfer("2025-04-04", first, "Sueldos e impuestos", shop.bank);

    // Within a year.
    const string owed = fmt::format("2025-03-31 Sueldos marzo 2025 {} | 2025-04-13 Previred marzo 2025 364350", first);
    for (auto [day, left] : {std::pair{"2025-06-20", owed}, {"2026-02-28", owed}, {"2026-04-01", string()}}) {
        stop_clock(*parse_time(fmt::format("{}T15:00:00Z", day)));
        EXPECT_EQ(shop.ahead(), left) << day;
    }
}

TEST(Outlook, AnAdvanceIsPaidBeforeItsPayslipExists) {
    Payer shop;
    auto duties = [&] { return show(shop.call("pending_duties"), {"label", "amount_minor"}); };
    const string others = "Previred marzo 2025 364350 | Sueldos marzo 2025 1127300";
    const string advance = " | Anticipo marzo 2025 ";
    EXPECT_EQ(duties(), others + advance + "100000");
    for (auto [day, amount, left] : {std::tuple{"2025-04-02", 50'000, advance + "100000"},
                                     {"2025-03-14", 49'000, advance + "100000"},
                                     {"2025-03-14", 50'000, advance + "50000"},
                                     {"2025-03-05", 50'000, string()}}) {
        shop.transfer(day, amount, {}, "Sueldos e impuestos", "Otra cosa · Ana");
        EXPECT_EQ(duties(), others + left) << day;
    }
    shop.hire();
    EXPECT_EQ(duties(), others + advance + "0");
}

TEST(Outlook, WhatACorrectionAddsToAnOldF29FallsDueAsItIsMarked) {
    Payer shop;
    auto declare = [&](int64_t amount) {
        shop.ask("mark_f29_declared",
                 {{"period", "2024-01"}, {"declared77", 0}, {"declared91", amount}, {"folio", nullptr}});
    };
    declare(100'000);
    shop.transfer("2024-03-20", 111'240, {}, "Sueldos e impuestos", "F29 enero 2024");
    EXPECT_EQ(shop.ahead().find("F29"), string::npos);
    stop_clock(*parse_time("2025-07-10T15:00:00Z"));
    shop.ask("reopen_f29", {{"period", "2024-01"}, {"reason", "rectifico"}});
    declare(134'200);
    EXPECT_EQ(shop.ahead(), "2025-07-10 F29 enero 2024 34200");
    EXPECT_EQ(at(shop.call("pending_duties"), "/0/label") + at(shop.call("pending_duties"), "/0/amount_minor"),
              "F29 enero 202434200");
    shop.transfer("2025-07-12", 36'000, {}, "Sueldos e impuestos", "F29 enero 2024");
    EXPECT_EQ(shop.due(), "");
}

}  // namespace
}  // namespace orvane
