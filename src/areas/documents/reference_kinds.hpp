// What an outside document that a sale refers to can be. A business adds kinds of its own, which travel as "C:" and their name.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

struct BuiltinReferenceKind {
    const char* code;
    const char* label;
};

constexpr BuiltinReferenceKind builtin_reference_kinds[] = {
    {"801", "Orden de compra"},
    {"HES", "Hoja de entrada de servicio (HES)"},
    {"HEM", "Hoja de entrada de materiales (HEM)"},
    {"802", "Nota de pedido"},
    {"NV", "Nota de venta"},
    {"52", "Guía de despacho"},
    {"803", "Contrato"},
    {"805", "Proceso ChileCompra"},
    {"ML", "Marketplace en línea"},
    {"WEB", "Pedido de internet"},
    {"WSP", "Pedido por mensajería"},
    {"RRSS", "Pedido por redes sociales"},
    {"OTRO", "Otro"},
};

}  // namespace orvane
