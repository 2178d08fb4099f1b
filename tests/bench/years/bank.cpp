// Every month the statement of the current account, with all its movements and the bank's own charges. What does not
// settle itself is settled by hand; the latest statement waits for that.
#include "bench/years.hpp"

#include "base/month.hpp"

namespace orvane {
namespace {

using json::object;

struct Movement {
    string date, description;
    int64_t amount_minor;
    RECORD(date, description, amount_minor)
};

vector<Movement> movements_of(Maker& shop, const string& month) {
    auto [first, last] = period_bounds(month);
    auto movements = shop.db().rows<Movement>(
        "SELECT payment_date, iif(direction = 'entrada', 'ABONO ',"
        " 'PAGO ') || upper(method) || ' OP ' || (7000000 + id),"
        " iif(direction = 'entrada', amount_minor, -amount_minor) FROM payments"
        " WHERE money_account_id = 2 AND status = 'vigente' AND payment_date BETWEEN ?1 AND ?2"
        " UNION ALL SELECT transfer_date, 'DEPOSITO EFECTIVO', amount_minor FROM money_transfers"
        " WHERE to_account_id = 2 AND transfer_date BETWEEN ?1 AND ?2 ORDER BY 1, 2",
        first, last);
    movements.push_back({last, "COMISION MANTENCION PLAN", -shop.between(18'000, 22'000)});
    return movements;
}

void settle_by_hand(Maker& shop, const string& account) {
    json::value view = shop.call("bank_reconciliation", {{"accountUid", account}});
    while (view.at("pending") != 0) {
        auto& lines = view.at("lines").as_array();
        auto& line = *std::ranges::find_if(lines, [](auto& line) { return line.at("status") == "pendiente"; });
        auto& best = line.at("suggestions").at(0);
        object action{{"kind", best.at("action")},
                      {"target_uid", best.at("target_uid")},
                      {"category_id", best.at("category_id")}};
        if (best.at("score").as_int64() < 50) action = {{"kind", "ignorar"}, {"note", "Sin respaldo"}};
        view = shop.call("reconcile_bank_line", {{"lineUid", line.at("uid")}, {"action", action}});
    }
}

const Layer bank("bank", [](Maker& shop) {
    string account = shop.value("SELECT uid FROM money_accounts WHERE id = 2");
    auto balance_minor = shop.value<int64_t>("SELECT opening_minor FROM money_accounts WHERE id = 2");
    shop.walk([&] {
        if (shop.day_of_month() != 3) return;
        string month = add_months(period_of(shop.today), -1);
        json::array lines;
        for (auto& [date, description, amount_minor] : movements_of(shop, month))
            lines.push_back(object{{"date", date},
                                   {"description", description},
                                   {"amount_minor", amount_minor},
                                   {"balance_minor", balance_minor += amount_minor}});
        shop.call("import_bank_statement",
                  {{"input",
                    object{{"account_uid", account}, {"file_name", "cartola-" + month + ".xlsx"}, {"lines", lines}}}});
        if (period_of(shop.today) < period_of(last_day)) settle_by_hand(shop, account);
    });
});

}  // namespace
}  // namespace orvane
