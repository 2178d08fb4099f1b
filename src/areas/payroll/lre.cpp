#include "areas/payroll/lre.hpp"

#include "areas/payroll/calculation.hpp"
#include "areas/payroll/codes.hpp"
#include "areas/payroll/payroll.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

using Amounts = map<uint32_t, int64_t>;  // by column
using Cells = map<uint32_t, string>;

constexpr uint32_t work_expenses = 2306, other_deductions = 3183, advances = 3188, net_total = 5501;
constexpr uint32_t no_afp = 100, fonasa = 102, ordinary_hours = 101, part_time = 201;

// The book is made of what emission froze.
const string cure = " Corrige la ficha, anula la liquidación y emítela de nuevo.";

optional<uint32_t> code_of(const vector<LreCode>& codes, const string& name) {
    auto plain = [](const string& text) { return join(words(fold(text)), ""); };
    auto known = std::ranges::find(codes, plain(name), [&](auto& entry) { return plain(entry.name); });
    return known == codes.end() ? nullopt : optional(known->code);
}

Amounts lre_totals(const Amounts& amounts) {
    auto between = [&](uint32_t first, uint32_t last) {
        int64_t sum = 0;
        for (auto at = amounts.lower_bound(first); at != amounts.upper_bound(last); ++at) sum += at->second;
        return sum;
    };
    auto of = [&](auto... codes) { return (between(codes, codes) + ...); };
    int64_t earnings = between(2100, 2499), deductions = between(3100, 3199) - of(3164);
    int64_t contributions = of(3141, 3143, 3144, 3146, 3151, 3154, 3155, 3156, 3157, 3158);
    int64_t taxed_indemnities = of(2417, 2418), free_indemnities = of(2313, 2314, 2315, 2316, 2331);
    return {
        {5201, earnings},
        {5210, between(2100, 2199)},
        {5220, between(2200, 2299)},
        {5230, between(2300, 2399)},
        {5240, between(2400, 2499)},
        {5301, deductions},
        {5361, of(3161, 3165)},
        {5362, of(3162)},
        {5341, contributions},
        {5302, deductions - contributions - of(3161, 3162, 3165)},
        {5410, between(4100, 4199)},
        {net_total, earnings - deductions},
        {5502, taxed_indemnities + free_indemnities},
        {5564, taxed_indemnities},
        {5565, free_indemnities},
    };
}

// One payslip's line. What it lacks or has to assume is told in the warnings.
struct LreLine {
    const Snapshot& slip;
    const PayrollSettings& employer;
    vector<string>& warnings;
    const Terms& terms = slip.worker.terms;

    void warn(string_view text) { warnings.push_back(fmt::format("{}: {}", slip.worker.name, text)); }
    void warn_once(const string& text) {
        if (std::ranges::count(warnings, text) == 0) warnings.push_back(text);
    }
    uint32_t or_warn(optional<uint32_t> code, uint32_t instead, string_view text) {
        if (!code) warn(text);
        return code.value_or(instead);
    }

    Amounts amounts() {
        auto& result = slip.result;
        Amounts amounts{{advances, not_below_zero(result.advance)}};
        for (auto* lines : {&result.taxable_earnings, &result.legal_deductions})
            for (auto& line : *lines)
                if (line.lre) amounts[*line.lre] += line.amount;
        for (auto& line : result.other_earnings) {
            string assumed = fmt::format(
                "«{}» no tiene código del LRE; se informó como gastos por causa del trabajo (2306).", line.label);
            amounts[or_warn(line.lre, work_expenses, assumed)] += line.amount;
        }
        for (auto& line : result.other_deductions) amounts[line.lre.value_or(other_deductions)] += line.amount;
        for (auto& line : result.employer) {
            if (line.lre) amounts[*line.lre] += line.amount;
            else
                warn_once(fmt::format("«{}» no tiene código en el LRE vigente: no se informa (sí se paga en Previred).",
                                      line.label));
        }
        return amounts;
    }

    uint32_t afp() {
        if (!terms.afp) return no_afp;
        return or_warn(code_of(lre_afps(), *terms.afp), no_afp,
                       "AFP sin código del LRE; se informó como «no está en AFP» (100)." + cure);
    }

    uint32_t health() {
        if (terms.health_lre_code || terms.health != "isapre") return terms.health_lre_code.value_or(fonasa);
        return or_warn(code_of(lre_isapres(), terms.health_name.value_or("")), 0,
                       "falta el código del LRE de la Isapre." + cure);
    }

    uint32_t mutual() {
        if (!employer.mutual) warn_once("Falta la mutual o ISL del empleador (datos del empleador).");
        return employer.mutual.value_or(0);
    }

    // The columns about the person; those that are not here stay empty.
    Cells person(const string& period) {
        const std::pair<uint32_t, int64_t> numbers[] = {
            {1141, afp()},
            {1143, health()},
            {1105,
             or_warn(terms.region ? terms.region : employer.region, 0, "falta la región donde presta servicios.")},
            {1106, or_warn(terms.comuna ? terms.comuna : employer.comuna, 0,
                           "falta la comuna (código territorial) donde presta servicios.")},
            {1152, mutual()},
            {1110, employer.ccaf},
            {1107, terms.jornada.value_or(is_part_time(terms.weekly_hours) ? part_time : ordinary_hours)},
            {1108, terms.disability},
            {1109, terms.pensioner},
            {1151, terms.afc},
            {1111, not_below_zero(terms.family_loads)},
            {1113, not_below_zero(terms.invalid_loads)},
            {1115, std::clamp<int64_t>(slip.input.days, 0, 30)},
            {1118, terms.young_subsidy},
            {1155, terms.apv.has_value()},
            {1170, 1},
        };
        auto& worker = slip.worker;
        Cells cells{{1101, worker.rut},
                    {1102, dmy_date_text(worker.start_date, '/')},
                    {1114, slip.result.allowance_bracket.value_or("S")}};
        for (auto [column, number] : numbers) cells[column] = std::to_string(number);
        for (uint32_t column : {1146, 1142, 1112, 1116, 1117, 1157, 1131}) cells[column] = "0";
        if (worker.end_date && worker.end_date->starts_with(period)) {
            cells[1103] = dmy_date_text(*worker.end_date, '/');
            if (auto cause = terms.end_cause.and_then(lre_cause)) cells[1104] = std::to_string(*cause);
            else if (terms.end_cause) warn("terminó por el art. 160: completa a mano su causal (columna 1104).");
            else warn("terminó este mes; falta la causal de término." + cure);
            warn("terminó este mes: completa a mano las columnas 2313 a 2315 con lo que pagó su finiquito.");
        }
        if (!worker.is_owner)
            warn_once("El libro informa 0 días de vacaciones: si alguien tomó, completa a mano la columna 1117.");
        if (int64_t days = slip.input.days; days < 30 && days_in_service(worker, period) == 30)
            warn(
                fmt::format("trabajó {} de 30 días. Si tuvo licencia médica, completa a mano la columna 1116:"
                            " también debes tu parte de las cotizaciones por esos días.",
                            not_below_zero(days)));
        return cells;
    }
};

string csv_line(const function<string(const LreCode&)>& cell) {
    vector<string> cells;
    for (auto& column : lre_columns()) cells.push_back(cell(column));
    return join(cells, ";") + "\r\n";
}

string lre_file_name(string rut, string period) {
    std::erase_if(rut, [](unsigned char c) { return c >= 0x80 || !std::isalnum(c); });
    std::erase(period, '-');
    return fmt::format("{}_{}.csv", upper(rut), period);
}

}  // namespace

LreFile write_lre(const string& business_rut, const string& period, const PayrollSettings& employer,
                  const EmittedPayslips& payslips) {
    LreFile file{.file_name = lre_file_name(business_rut, period),
                 .rows = std::ssize(payslips.readable),
                 .format = "DT-LRE-2022"};
    file.content = csv_line([](auto& column) { return fmt::format("{}({})", column.name, column.code); });
    if (auto text = payslips.left_out("del libro")) file.warnings.push_back(*text);

    vector<string> unbalanced;
    for (auto& payslip : payslips.readable) {
        LreLine line{payslip.snapshot, employer, file.warnings};
        Amounts amounts = line.amounts(), totals = lre_totals(amounts);
        Cells person = line.person(period);
        file.content += csv_line([&](auto& column) {
            if (column.code < 2000) return person[column.code];
            return std::to_string(column.code < 5000 ? not_below_zero(amounts[column.code]) : totals[column.code]);
        });
        if (totals[net_total] != payslip.snapshot.result.to_pay) unbalanced.push_back(payslip.snapshot.worker.name);
    }
    for (auto& name : unbalanced)
        file.warnings.push_back(name + ": el total líquido del libro no cuadra con la liquidación; revísala.");
    return file;
}

}  // namespace orvane
