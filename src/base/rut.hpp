// The Chilean tax number: digits and a check character counted modulo 11.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

struct Rut {
    uint32_t number;
    char check;

    string text() const;   // 12345678-5, as it is stored
    string shown() const;  // 12.345.678-5
};

char rut_check_digit(uint32_t number);
Rut normalize_rut(string_view text);                    // refuses what is no RUT
Rut require_rut(string_view label, string_view typed);  // the refusal begins with the label: "RUT del negocio: …"
optional<string> optional_rut(const optional<string>& typed);  // a form's field, as it is stored

}  // namespace orvane
