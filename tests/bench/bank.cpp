#include "bench/bench.hpp"

namespace orvane {
namespace {

using json::object;

// The till has no statements yet, so all of its ten years are unlinked.
json::array tills_movements(TenYears& years) {
    auto lines = years.value(
        "SELECT json_group_array(json_object('date', payment_date, 'description',"
        " 'MOVIMIENTO ' || id,"
        " 'amount_minor', signed_minor))"
        " FROM (SELECT * FROM signed_payments WHERE money_account_id = 1"
        " ORDER BY payment_date DESC LIMIT 5000)");
    return json::parse(lines).as_array();
}

const Section bank("bank", [](Bench& bench) {
    TenYears& years = bench.years();
    auto account = [&](int id) { return years.value("SELECT uid FROM money_accounts WHERE id = ?1", id); };
    object pending{{"status", "pendiente"}, {"most", 50}};  // as the screen opens
    for (auto& shown : {pending, object{{"most", 50}}})
        bench.read("bank_reconciliation", {{"accountUid", account(2)}, {"shown", shown}});
    bench.read("bank_reconciliation", {{"accountUid", account(2)}}, whole_list_ms);

    string line = years.value("SELECT uid FROM bank_statement_lines WHERE status = 'pendiente' AND amount_minor < 0");
    vector<object> clicks = {{{"kind", "gasto"}, {"category_id", 14}}, {{"kind", "deshacer"}}};
    bench.measure("reconcile_bank_line", command_ms, [&, turn = 0]() mutable {
        ask(years, "reconcile_bank_line",
            json::serialize(object{{"lineUid", line}, {"action", clicks[turn++ % 2]}, {"shown", pending}}));
    });
    bench.measure("auto_reconcile_bank", command_ms, [&] {
        ask(years, "auto_reconcile_bank", json::serialize(object{{"accountUid", account(2)}, {"shown", pending}}));
    });

    string statement =
        json::serialize(object{{"input", object{{"account_uid", account(1)}, {"lines", tills_movements(years)}}}});
    bench.measure("import_bank_statement of 5,000 lines, and deleting it", 1000, [&] {
        string uid = at(years.call("import_bank_statement", statement), "/statement_uid");
        years.call("delete_bank_statement", json::serialize(object{{"statementUid", uid}}));
    });
    years.call("import_bank_statement", statement);
    bench.read("bank_reconciliation", {{"accountUid", account(1)}, {"shown", pending}});
});

}  // namespace
}  // namespace orvane
