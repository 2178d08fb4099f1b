// A payslip's life: new, draft, emitted, voided. From its emission on it is only read back from its snapshot.
#include "areas/business/settled_months.hpp"
#include "areas/payroll/payroll.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/month.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

using enum PayslipStatus;

struct PayslipRow {
    int64_t id, worker_id;
    string period;
    PayslipStatus status;
    string inputs_json;
    optional<string> snapshot_json, pay_date, emitted_at, voided_at, void_reason;
    RECORD(id, worker_id, period, status, inputs_json, snapshot_json, pay_date, emitted_at, voided_at, void_reason)
};

const string select_payslips =
    "SELECT id, worker_id, period, status, inputs_json, snapshot_json, pay_date, emitted_at, voided_at, void_reason"
    " FROM payslips ";

PayslipRow row_by_id(const View& view, int64_t id) {
    return found(view.row<PayslipRow>(select_payslips + "WHERE id = ?1", id), "esa liquidación");
}

optional<PayslipRow> live_row(const View& view, int64_t worker_id, const string& period) {
    return view.row<PayslipRow>(select_payslips + "WHERE worker_id = ?1 AND period = ?2 AND status <> 'anulada'",
                                worker_id, period);
}

PayslipView frozen_payslip(Snapshot frozen, const string& period) {
    return {
        .period = period,
        .worker = std::move(frozen.worker),
        .month = std::move(frozen.month),
        .days_suggested = frozen.input.days,
        .input = std::move(frozen.input),
        .result = std::move(frozen.result),
        .indicators_saved = true,
        .indicators_source = frozen.indicators_source,
        .default_pay_date = period_bounds(period).last,
    };
}

PayslipView payslip_view(const Worker& worker, const optional<PayslipRow>& row, const IndicatorsView& indicators) {
    if (!row) return draft_payslip(worker, {}, indicators);
    auto frozen = row->status == borrador ? nullopt : read_stored<Snapshot>(row->snapshot_json);
    PayslipView slip = frozen ? frozen_payslip(std::move(*frozen), row->period)
                              : draft_payslip(worker, stored_or_default<PayslipMonth>(row->inputs_json), indicators);
    if (!frozen && row->status != borrador)
        slip.result.add_first(NoteSeverity::falta,
                              "No se pudo leer esta liquidación tal como se emitió:"
                              " sus cifras están recalculadas con los datos de hoy.");
    slip.id = row->id;
    slip.status = row->status;
    slip.pay_date = row->pay_date;
    slip.emitted_at = row->emitted_at;
    slip.voided_at = row->voided_at;
    slip.void_reason = row->void_reason;
    return slip;
}

int64_t insert_draft(Change& change, int64_t worker_id, const string& period, const PayslipMonth& month) {
    return change.insert(
        "INSERT INTO payslips (worker_id, period, inputs_json, created_at, updated_at) VALUES (?1, ?2, ?3, ?4, ?4)",
        worker_id, period, to_json(month), change.now);
}

string what_is_missing(const PayslipResult& result) {
    vector<string> texts;
    for (auto& note : result.notes)
        if (note.severity == NoteSeverity::falta) texts.push_back(note.text);
    return join(texts, " ");
}

}  // namespace

PayrollMonth payroll_month(View& view, const string& period_given) {
    string period = parse_period(period_given);
    IndicatorsView indicators = load_indicators(view, period);
    PayrollMonth month{period, indicators.saved, indicators.from_period};
    month.voided =
        view.value<int64_t>("SELECT count(*) FROM payslips WHERE period = ?1 AND status = 'anulada'", period);
    for (auto& worker : list_workers(view)) {
        auto row = live_row(view, worker.id, period);
        if (!row && !is_owed_payslip(worker, period)) continue;
        PayslipView slip = payslip_view(worker, row, indicators);
        auto& result = slip.result;
        month.rows.push_back({std::move(slip.worker), slip.id, slip.status, slip.pay_date, result.total_earnings,
                              result.tax, result.to_pay, result.employer_cost, result.complete});
        month.total_to_pay = add(month.total_to_pay, result.to_pay);
        month.total_tax = add(month.total_tax, result.tax);
        month.total_employer_cost = add(month.total_employer_cost, result.employer_cost);
    }
    return month;
}

PayslipView payslip_of(View& view, int64_t worker_id, const string& period_given) {
    view.require("remuneraciones.ver");
    string period = parse_period(period_given);
    return payslip_view(worker_by_id(view, worker_id), live_row(view, worker_id, period),
                        load_indicators(view, period));
}

PayslipView payslip_by_id(View& view, int64_t id) {
    view.require("remuneraciones.ver");
    PayslipRow row = row_by_id(view, id);
    return payslip_view(worker_by_id(view, row.worker_id), row, load_indicators(view, row.period));
}

PayslipView save_payslip(Change& change, int64_t worker_id, const string& period_given, const PayslipMonth& month) {
    string period = parse_period(period_given);
    Worker worker = worker_by_id(change, worker_id);
    check_month(month);
    auto row = live_row(change, worker_id, period);
    if (row && row->status == emitida) refuse("esta liquidación ya está emitida: anúlala para prepararla de nuevo");

    int64_t id = row ? row->id : insert_draft(change, worker_id, period, month);
    if (row)
        change.run("UPDATE payslips SET inputs_json = ?2, updated_at = ?3 WHERE id = ?1", id, to_json(month),
                   change.now);
    change.note("remuneraciones.liquidacion.borrador", "liquidacion", std::to_string(id),
                fmt::format("Preparó la liquidación de {} de {}", worker.name, period));
    return payslip_by_id(change, id);
}

PayslipView emit_payslip(Change& change, int64_t worker_id, const string& period_given, const string& pay_date_given) {
    string period = parse_period(period_given), pay_date = require_date("La fecha de pago", pay_date_given);
    if (period_of(pay_date) < period) refuse("la fecha de pago no puede ser anterior al mes de la liquidación");
    PayslipView slip = payslip_of(change, worker_id, period);
    auto& result = slip.result;
    if (slip.status == emitida) refuse("esta liquidación ya está emitida");
    if (!result.complete) refuse("para emitir la liquidación falta: {}", what_is_missing(result));
    ensure_f29_open(change, period_of(pay_date));

    int64_t id = slip.id ? *slip.id : insert_draft(change, worker_id, period, slip.month);
    change.run(
        "UPDATE payslips SET status = 'emitida', snapshot_json = ?2, pay_date = ?3, tax_minor = ?4, to_pay_minor = ?5,"
        " employer_cost_minor = ?6, emitted_by = ?7, emitted_at = ?8, updated_at = ?8 WHERE id = ?1",
        id, to_json(Snapshot{slip.worker, slip.month, slip.input, result, slip.indicators_source}), pay_date,
        result.tax, result.to_pay, result.employer_cost, change.user().id, change.now);
    change.note("remuneraciones.liquidacion.emitir", "liquidacion", std::to_string(id),
                fmt::format("Emitió la liquidación de {} de {} (pago {}, impuesto único {})", slip.worker.name, period,
                            pay_date, result.tax));
    return payslip_by_id(change, id);
}

PayslipView void_payslip(Change& change, int64_t id, const string& reason_given) {
    string reason = trim(reason_given);
    if (count_chars(reason) < 3) refuse("indica el motivo de la anulación");
    PayslipRow row = row_by_id(change, id);
    if (row.status != emitida) refuse("solo se anulan liquidaciones emitidas");
    ensure_f29_open(change, period_of(*row.pay_date));

    change.run(
        "UPDATE payslips SET status = 'anulada', void_reason = ?2, voided_at = ?3, updated_at = ?3 WHERE id = ?1", id,
        reason, change.now);
    change.note("remuneraciones.liquidacion.anular", "liquidacion", std::to_string(id),
                "Anuló la liquidación de " + row.period, reason);
    return payslip_by_id(change, id);
}

PayslipView discard_payslip(Change& change, int64_t worker_id, const string& period) {
    change.run("DELETE FROM payslips WHERE worker_id = ?1 AND period = ?2 AND status = 'borrador'", worker_id,
               parse_period(period));
    return payslip_of(change, worker_id, period);
}

}  // namespace orvane
