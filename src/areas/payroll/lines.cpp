#include "areas/payroll/calculation.hpp"
#include "base/money.hpp"

namespace orvane {

optional<uint32_t> lre_cause(TerminationCause cause) {
    // In the order of the causes. Article 160 has one for each of its numbers.
    constexpr optional<uint32_t> codes[] = {3, 4, 5, 6, 7, 18, 19, nullopt};
    return codes[size_t(cause)];
}

int64_t sum_of(const vector<PayLine>& lines) {
    int64_t sum = 0;
    for (auto& line : lines) sum = add(sum, line.amount);
    return sum;
}

optional<int64_t> uf_in_pesos(int64_t amount_uf_e4, int64_t uf_e2) {
    if (amount_uf_e4 <= 0 || uf_e2 <= 0) return nullopt;
    return mul_div(amount_uf_e4, uf_e2, 1'000'000);
}

void add_deductions(vector<PayLine>& lines, const vector<DeductionItem>& deductions) {
    for (auto& [label, amount, lre] : deductions)
        if (amount != 0) lines.push_back({"descuento", label, amount, lre});
}

}  // namespace orvane
