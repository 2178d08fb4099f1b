#include "areas/imports/worth.hpp"

#include "base/money.hpp"

namespace orvane {
namespace {

struct CostWorth {
    optional<int64_t> payable_clp;
    int64_t amount_minor;
    int decimals;
    int64_t rate_e6;
    RECORD(payable_clp, amount_minor, decimals, rate_e6)
};

}  // namespace

int64_t import_cost_clp(const View& view, int64_t cost_id) {
    auto cost = view.value<CostWorth>(
        "SELECT b.amount_minor, k.amount_minor, ifnull(c.decimals, 0),"
        " coalesce(k.rate_e6, CASE k.currency_code WHEN 'CLP' THEN 1000000 WHEN i.currency_code THEN i.rate_e6 END, 0)"
        " FROM import_costs k JOIN imports i ON i.id = k.import_id LEFT JOIN currencies c ON c.code = k.currency_code"
        " LEFT JOIN payables b ON b.source_type = 'IMP' AND b.source_id = k.id AND b.status <> 'anulada'"
        " WHERE k.id = ?1",
        cost_id);
    return cost.payable_clp ? *cost.payable_clp : to_clp(cost.amount_minor, cost.decimals, cost.rate_e6);
}

}  // namespace orvane
