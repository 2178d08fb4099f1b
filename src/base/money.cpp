#include "base/money.hpp"

#include "base/error.hpp"
#include "base/limits.hpp"

namespace orvane {

int64_t checked(Wide value) {
    if (value > INT64_MAX || value < INT64_MIN) out_of_range();
    return static_cast<int64_t>(value);
}

Wide divide(Wide value, Wide by, Rounding rounding) {
    Wide quotient = value / by, rest = value % by;
    if (rest == 0 || rounding == Rounding::down) return quotient;
    if (rounding == Rounding::floor) return (value < 0) == (by < 0) ? quotient : quotient - 1;
    Wide twice = (rest < 0 ? -rest : rest) * 2, whole = by < 0 ? -by : by;
    bool half_away = rounding == Rounding::nearest || quotient % 2 != 0;
    bool away = rounding == Rounding::up || twice > whole || (twice == whole && half_away);
    return away ? quotient + ((value < 0) == (by < 0) ? 1 : -1) : quotient;
}

int64_t mul_div(int64_t a, int64_t b, int64_t c, Rounding rounding) {
    if (c == 0) out_of_range();
    return checked(divide(Wide(a) * b, c, rounding));
}

int64_t add(int64_t a, int64_t b) { return checked(Wide(a) + b); }
int64_t multiply(int64_t a, int64_t b) { return checked(Wide(a) * b); }

int64_t power_of_ten(int decimals) {
    int64_t power = 1;
    while (decimals-- > 0) power = multiply(power, 10);
    return power;
}

int64_t to_clp(int64_t amount_minor, int decimals, int64_t rate_e6) {
    return checked(div_round(Wide(amount_minor) * rate_e6, Wide(power_of_ten(decimals)) * 1'000'000));
}

optional<int64_t> amount_in_clp(int64_t amount_minor, string_view currency_code, optional<int64_t> rate_e6) {
    if (currency_code == "CLP") return amount_minor;
    return rate_e6 ? optional(to_clp(amount_minor, 2, *rate_e6)) : nullopt;
}

string group_digits(int64_t amount) {
    string text = std::to_string(amount);
    if (amount < 0) text.erase(0, 1);
    for (int at = int(text.size()) - 3; at > 0; at -= 3) text.insert(at, ".");
    return amount < 0 ? "−" + text : text;
}

string format_pesos(int64_t amount) {
    string text = group_digits(amount);
    return text.insert(amount < 0 ? string_view("−").size() : 0, "$");
}

string qty_text(int64_t milli) {
    string text = (milli < 0 ? "−" : "") + group_digits(std::abs(milli / 1000));
    int64_t rest = std::abs(milli % 1000);
    if (rest == 0) return text;
    text += fmt::format(",{:03}", rest);
    return text.erase(text.find_last_not_of('0') + 1);
}

string decimal_text(int64_t value, int decimals) {
    string text = fmt::format("{:0{}}", std::abs(value), decimals + 1);
    text.insert(text.end() - decimals, ',');
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == ',') text.pop_back();
    return value < 0 ? "−" + text : text;
}

string plural(int64_t count, string_view one, string_view many) {
    return fmt::format("{} {}", group_digits(count), count == 1 ? one : many);
}

}  // namespace orvane
