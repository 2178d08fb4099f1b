// What the employer enters for everyone: each month's indicators, and once his own data.
#include "areas/payroll/codes.hpp"
#include "areas/payroll/payroll.hpp"
#include "base/limits.hpp"
#include "base/month.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

constexpr string_view employer_setting = "remuneraciones.empleador";

struct IndicatorRow {
    string period, indicators_json;
    optional<string> source;
    string updated_at;
    RECORD(period, indicators_json, source, updated_at)
};

}  // namespace

IndicatorsView load_indicators(const View& view, const string& period) {
    auto row = view.row<IndicatorRow>(
        "SELECT period, indicators_json, source, updated_at FROM payroll_indicators"
        " WHERE period <= ?1 ORDER BY period DESC LIMIT 1",
        period);
    if (!row) return {period};
    IndicatorsView month{period, stored_or_default<Indicators>(row->indicators_json), row->source,
                         row->period == period};
    if (month.saved) month.updated_at = row->updated_at;
    else month.from_period = row->period;
    return month;
}

IndicatorsView payroll_indicators(View& view, const string& period) {
    return load_indicators(view, parse_period(period));
}

IndicatorsView save_payroll_indicators(Change& change, const string& period_given, const Indicators& indicators,
                                       const optional<string>& source) {
    string period = parse_period(period_given);
    check_indicators(indicators);
    change.run(
        "INSERT OR REPLACE INTO payroll_indicators (period, indicators_json, source, updated_at)"
        " VALUES (?1, ?2, ?3, ?4)",
        period, to_json(indicators), optional_text(source, 200, "la fuente"), change.now);
    change.note("remuneraciones.indicadores", "indicadores", period,
                "Guardó los indicadores de remuneraciones de " + period);
    return load_indicators(change, period);
}

PayrollSettings payroll_settings(const View& view) { return view.setting<PayrollSettings>(employer_setting); }

PayrollSettings save_payroll_settings(Change& change, const PayrollSettings& settings) {
    if (settings.ccaf >= ccaf_names().size() || settings.mutual >= mutual_names().size() ||
        !within(settings.region, 1, 16))
        refuse("revisa la caja de compensación, la mutual y la región");
    change.set_setting(employer_setting, settings);
    change.note("remuneraciones.empleador", "remuneraciones", "empleador",
                "Actualizó los datos del empleador para Previred y el LRE");
    return payroll_settings(change);
}

}  // namespace orvane
