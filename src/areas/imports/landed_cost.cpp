#include "areas/imports/landed_cost.hpp"

#include "base/limits.hpp"

#include <algorithm>
#include <numeric>

namespace orvane {
namespace {

using enum ImportCostKind;
using Column = int64_t LandedCostLine::*;
using Line = LandedCostLine;

// Fills the sheet column by column, in the order in which customs counts.
class Costing {
public:
    explicit Costing(const LandedCostInput& input) : input_(input), lines_(sheet_.items) {
        lines_.resize(input.items.size());
    }

    LandedCostSheet sheet() && {
        goods();
        carriage();
        customs_value(declared_goods());
        duty();
        vat();
        local_costs();
        totals();
        return std::move(sheet_);
    }

private:
    const LandedCostInput& input_;
    LandedCostSheet sheet_{};
    vector<Line>& lines_;

    void goods() {
        for (size_t i = 0; auto& item : input_.items) {
            int64_t line_minor = mul_div(item.qty_milli, item.unit_price_minor, 1000);
            sheet_.fob_minor = add(sheet_.fob_minor, line_minor);
            lines_[i++].fob_clp = to_clp(line_minor, input_.currency_decimals, input_.rate_e6);
        }
        if (sheet_.fob_minor > 0 && input_.rate_e6 <= 0) note("Falta el tipo de cambio: la mercadería quedó en $0.");
    }

    void carriage() {
        for (auto& cost : input_.costs) {
            if (cost.kind == flete) spread(cost.amount_clp, weights_for(cost, input_.basis), &Line::freight_clp);
            if (cost.kind == seguro)
                spread(cost.amount_clp, weights_for(cost, AllocationBasis::valor), &Line::insurance_clp);
        }
        sheet_.freight_clp = sum(&Line::freight_clp);
    }

    // Customs declares the transport document's freight, and counts what the invoice's exceeds it by as goods.
    vector<Wide> declared_goods() {
        int64_t declared =
            input_.customs_freight_clp.value_or(-1) < 0 ? sheet_.freight_clp : *input_.customs_freight_clp;
        if (declared != sheet_.freight_clp)
            note(fmt::format(
                "Valor aduanero con el flete del documento de transporte (${}) en vez del de la factura (${}):"
                " la diferencia se suma a la mercadería, como hace Aduanas.",
                declared, sheet_.freight_clp));
        vector<Wide> goods;
        auto shares = allocate_amount(declared, column(sheet_.freight_clp > 0 ? &Line::freight_clp : &Line::fob_clp));
        for (size_t i = 0; auto& line : lines_) {
            int64_t freight = shares[i++], value = add(line.fob_clp, line.freight_clp - freight);
            sheet_.customs_freight_clp += freight;
            sheet_.customs_fob_clp = add(sheet_.customs_fob_clp, value);
            goods.push_back(value);
        }
        return goods;
    }

    void customs_value(const vector<Wide>& goods) {
        if (int64_t ppm = input_.notional_insurance_ppm.value_or(0); ppm > 0) {
            int64_t insured = not_below_zero(sheet_.customs_fob_clp);  // a mistyped freight may exceed the invoice
            if (has(seguro)) note("Hay un seguro contratado: no se usó el seguro teórico.");
            else spread(mul_div(insured, ppm, 1'000'000), goods, &Line::notional_insurance_clp);
        }
        for (auto& line : lines_) {
            // The notional insurance is never paid.
            line.landed_clp = add(add(line.fob_clp, line.freight_clp), line.insurance_clp);
            line.customs_value_clp = add(line.landed_clp, line.notional_insurance_clp);
        }
    }

    void duty() {
        sheet_.duty_entered = has(derechos);
        vector<Wide> by_rate;
        for (size_t i = 0; auto& line : lines_) {
            int64_t ppm = input_.items[i++].duty_ppm.value_or(0);
            by_rate.push_back(Wide(ppm) * line.customs_value_clp);
            if (sheet_.duty_entered) continue;
            line.duty_clp = mul_div(line.customs_value_clp, ppm, 1'000'000);
            line.landed_clp = add(line.landed_clp, line.duty_clp);
        }
        sheet_.duty_clp = sum(&Line::duty_clp);
        bool rated = std::ranges::any_of(input_.items, [](auto& item) { return item.duty_ppm > 0; });
        for (auto& cost : input_.costs) {
            if (cost.kind != derechos) continue;
            sheet_.duty_clp = add(sheet_.duty_clp, cost.amount_clp);
            spread_tax(cost, rated ? by_rate : column(&Line::customs_value_clp), &Line::duty_clp, &Line::landed_clp);
        }
    }

    void vat() {
        sheet_.vat_entered = has(iva_importacion);
        if (sheet_.vat_entered) {
            vector<Wide> taxed;
            for (auto& line : lines_) taxed.push_back(add(line.customs_value_clp, line.duty_clp));
            for (auto& cost : input_.costs)
                if (cost.kind == iva_importacion) spread_tax(cost, taxed, &Line::vat_clp, &Line::vat_in_cost_clp);
        } else if (input_.vat_ppm) {
            for (auto& line : lines_) {
                line.vat_clp = mul_div(add(line.customs_value_clp, line.duty_clp), *input_.vat_ppm, 1'000'000);
                if (input_.vat_recoverable) recover(line.vat_clp);
                else line.vat_in_cost_clp = line.vat_clp;
            }
        } else if (sheet_.fob_minor > 0) {
            note("Sin tasa de IVA de importación: no se calculó.");
        }
    }

    void local_costs() {
        for (auto& cost : input_.costs) {
            if (cost.kind < agente_aduana) continue;
            if (cost.recoverable) recover(cost.amount_clp);
            else spread(cost.amount_clp, weights_for(cost, input_.basis), &Line::local_clp);
        }
    }

    void totals() {
        for (size_t i = 0; auto& line : lines_) {
            int64_t qty_milli = input_.items[i++].qty_milli;
            line.landed_clp = add(add(line.landed_clp, line.vat_in_cost_clp), line.local_clp);
            line.unit_cost_e4 = qty_milli > 0 ? mul_div(line.landed_clp, 10'000'000, qty_milli) : 0;
        }
        sheet_.fob_clp = sum(&Line::fob_clp);
        sheet_.insurance_clp = sum(&Line::insurance_clp);
        sheet_.notional_insurance_clp = sum(&Line::notional_insurance_clp);
        sheet_.customs_value_clp = sum(&Line::customs_value_clp);
        sheet_.vat_clp = sum(&Line::vat_clp);
        sheet_.vat_in_cost_clp = sum(&Line::vat_in_cost_clp);
        sheet_.local_clp = sum(&Line::local_clp);
        sheet_.landed_clp = sum(&Line::landed_clp);
    }

    vector<Wide> weights_for(const ImportCharge& cost, AllocationBasis otherwise) {
        AllocationBasis basis = cost.basis.value_or(otherwise);
        if (basis == AllocationBasis::valor) return column(&Line::fob_clp);
        vector<Wide> weights;
        for (auto& item : input_.items) {
            auto each = basis == AllocationBasis::peso      ? item.weight_g
                        : basis == AllocationBasis::volumen ? item.volume_cm3
                                                            : 1;
            if (each.value_or(0) <= 0) {
                note(fmt::format("Falta el {} de algún producto: {} se repartió por valor.", text_of(basis),
                                 import_cost_kinds()[size_t(cost.kind)].with_article));
                return column(&Line::fob_clp);
            }
            weights.push_back(Wide(*each) * item.qty_milli);
        }
        return weights;
    }

    void spread(int64_t amount, const vector<Wide>& weights, Column into) {
        for (size_t i = 0; int64_t share : allocate_amount(amount, weights))
            lines_[i].*into = add(lines_[i].*into, share), ++i;
    }
    void spread_tax(const ImportCharge& tax, const vector<Wide>& weights, Column paid, Column in_cost) {
        spread(tax.amount_clp, weights, paid);
        if (tax.recoverable) recover(tax.amount_clp);
        else spread(tax.amount_clp, weights, in_cost);
    }
    void recover(int64_t amount) { sheet_.recoverable_clp = add(sheet_.recoverable_clp, amount); }
    void note(const string& text) {
        if (std::ranges::count(sheet_.notes, text) == 0) sheet_.notes.push_back(text);
    }
    bool has(ImportCostKind kind) const { return std::ranges::count(input_.costs, kind, &ImportCharge::kind) > 0; }
    vector<Wide> column(Column figure) const {
        vector<Wide> values;
        for (auto& line : lines_) values.push_back(line.*figure);
        return values;
    }
    int64_t sum(Column figure) const {
        int64_t total = 0;
        for (auto& line : lines_) total = add(total, line.*figure);
        return total;
    }
};

}  // namespace

LandedCostSheet landed_cost_sheet(const LandedCostInput& input) { return Costing(input).sheet(); }

vector<int64_t> allocate_amount(int64_t amount, vector<Wide> weights) {
    for (Wide& weight : weights) weight = not_below_zero(weight);
    Wide total = std::accumulate(weights.begin(), weights.end(), Wide(0));
    if (total == 0) std::ranges::fill(weights, 1), total = weights.size();

    vector<int64_t> shares;
    vector<std::pair<Wide, size_t>> claims;  // the remainder negated, and the line
    int64_t left = amount;
    for (Wide weight : weights) {
        Wide product;
        if (__builtin_mul_overflow(weight, amount, &product)) out_of_range();
        Wide share = divide(product, total, Rounding::floor);
        claims.emplace_back(share * total - product, shares.size());
        shares.push_back(int64_t(share));
        left -= int64_t(share);
    }
    std::ranges::sort(claims);
    for (auto& [remainder, line] : claims)
        if (left-- > 0) ++shares[line];
    return shares;
}

}  // namespace orvane
