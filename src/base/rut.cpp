#include "base/rut.hpp"

#include "base/error.hpp"
#include "base/money.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {

string Rut::text() const { return fmt::format("{}-{}", number, check); }
string Rut::shown() const { return fmt::format("{}-{}", group_digits(number), check); }

char rut_check_digit(uint32_t number) {
    if (number == 0) return '0';
    int sum = 0;
    for (int weight = 2; number > 0; number /= 10, weight = weight == 7 ? 2 : weight + 1) sum += number % 10 * weight;
    return "0K987654321"[sum % 11];
}

Rut normalize_rut(string_view text) {
    string clean;
    for (char byte : text)
        if (byte != ' ' && byte != '.' && byte != '-') clean += 'a' <= byte && byte <= 'z' ? char(byte - 32) : byte;
    if (clean.empty()) refuse("el RUT está vacío");
    if (count_chars(clean) == 1) refuse("el número del RUT no es válido");
    char check = clean.back();
    clean.pop_back();
    if (!std::ranges::all_of(clean, is_digit) || (!is_digit(check) && check != 'K'))
        refuse("el RUT tiene caracteres no válidos");
    uint64_t number = 0;
    for (char byte : clean) number = std::min<uint64_t>(number * 10 + (byte - '0'), UINT32_MAX + 1ull);
    if (number == 0 || number > UINT32_MAX) refuse("el número del RUT no es válido");
    Rut rut{uint32_t(number), rut_check_digit(uint32_t(number))};
    if (rut.check != check) refuse("el dígito verificador no corresponde (debería ser {})", rut.check);
    return rut;
}

Rut require_rut(string_view label, string_view typed) try {
    return normalize_rut(trim(typed));
} catch (const Error& error) { refuse("{}: {}", label, error.text); }

optional<string> optional_rut(const optional<string>& typed) {
    auto text = optional_text(typed, 20, "el RUT");
    return text ? optional(require_rut("RUT", *text).text()) : nullopt;
}

}  // namespace orvane
