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

int64_t EmittedPayslip::net_paid() const {
    return snapshot.result.total_earnings - sum_of(snapshot.result.legal_deductions);
}

int64_t EmittedPayslip::contributions() const { return snapshot.result.employer_cost - net_paid(); }

optional<string> EmittedPayslips::left_out(string_view of) const {
    if (unreadable == 0) return nullopt;
    if (unreadable == 1)
        return fmt::format("1 liquidación emitida no se pudo leer y quedó fuera {}: anúlala y emítela de nuevo.", of);
    return fmt::format(
        "{} liquidaciones emitidas no se pudieron leer y quedaron fuera {}: anúlalas y emítelas de nuevo.", unreadable,
        of);
}

EmittedPayslips payslips_of_month(const View& view, const string& period) {
    return read_snapshots(
        view.rows<EmittedRow>(select_emitted + "period = ?1 AND status = 'emitida' ORDER BY id", period));
}

EmittedPayslips payslips_of_or_paid_in(const View& view, const string& first_period, const string& last_period) {
    return read_snapshots(view.rows<EmittedRow>(
        select_emitted +
            "id IN (SELECT id FROM payslips WHERE status = 'emitida' AND period BETWEEN ?1 AND ?2"
            " UNION SELECT id FROM payslips WHERE status = 'emitida' AND pay_date BETWEEN ?1 AND ?2 || '-31')"
            " ORDER BY id",
        first_period, last_period));
}

}  // namespace orvane
