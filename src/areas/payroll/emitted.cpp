#include "areas/payroll/emitted.hpp"

#include "areas/payroll/calculation.hpp"

namespace orvane {
namespace {

struct EmittedRow {
    string period, pay_date, snapshot_json;
    RECORD(period, pay_date, snapshot_json)
};

const string select_emitted = "SELECT period, pay_date, snapshot_json FROM payslips WHERE ";

EmittedPayslips read_snapshots(const vector<EmittedRow>& rows) {
    EmittedPayslips payslips;
    for (auto& row : rows) {
        if (auto snapshot = read_stored<Snapshot>(row.snapshot_json))
            payslips.readable.push_back({row.period, row.pay_date, std::move(*snapshot)});
        else ++payslips.unreadable;
    }
    return payslips;
}

}  // namespace

EmittedPayslips payslips_of_month(const View& view, const string& period) {
    return read_snapshots(
        view.rows<EmittedRow>(select_emitted + "period = ?1 AND status = 'emitida' ORDER BY id", period));
}

// The database reads a year of snapshots in a fraction of the time that their records take.
vector<PayslipCost> costs_of_or_paid_in(const View& view, const string& first_period, const string& last_period) {
    return view.rows<PayslipCost>(
        "SELECT period, pay_date, net_minor, result ->> '$.employer_cost' - net_minor FROM ("
        " SELECT id, period, pay_date, result, result ->> '$.total_earnings' -"
        "  (SELECT ifnull(sum(value ->> 'amount'), 0) FROM json_each(result, '$.legal_deductions')) AS net_minor"
        " FROM (SELECT id, period, pay_date,"
        "  iif(json_valid(snapshot_json), snapshot_json -> '$.result', NULL) AS result"
        "  FROM payslips WHERE id IN (SELECT id FROM payslips WHERE status = 'emitida' AND period BETWEEN ?1 AND ?2"
        "   UNION SELECT id FROM payslips WHERE status = 'emitida' AND pay_date BETWEEN ?1 AND ?2 || '-31'))"
        ") ORDER BY id",
        first_period, last_period);
}

optional<string> unreadable_left_out(int64_t payslips, string_view of) {
    if (payslips == 0) return nullopt;
    if (payslips == 1)
        return fmt::format("1 liquidación emitida no se pudo leer y quedó fuera {}: anúlala y emítela de nuevo.", of);
    return fmt::format(
        "{} liquidaciones emitidas no se pudieron leer y quedaron fuera {}: anúlalas y emítelas de nuevo.", payslips,
        of);
}

}  // namespace orvane
