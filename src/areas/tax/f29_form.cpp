#include "areas/tax/f29.hpp"
#include "store/page_table.hpp"

namespace orvane {
namespace {

vector<F29Section> sections() {
    using enum F29BoxKind;
    return {
        {"Ventas y débito fiscal",
         {{585, "Exportaciones (cantidad)", count},
          {20, "Exportaciones (monto neto)"},
          {586, "Ventas exentas del giro (cantidad)", count},
          {142, "Ventas exentas del giro (neto)"},
          {714, "Ventas exentas no del giro (cantidad)", count},
          {715, "Ventas exentas no del giro (neto)"},
          {503, "Facturas emitidas (cantidad)", count},
          {502, "IVA de facturas emitidas"},
          {716, "Facturas no del giro (cantidad)", count},
          {717, "IVA de facturas no del giro"},
          {110, "Boletas (cantidad)", count},
          {111, "IVA de boletas"},
          {758, "Comprobantes de pago electrónico (cantidad)", count},
          {759, "IVA de comprobantes de pago electrónico"},
          {512, "Notas de débito emitidas (cantidad)", count},
          {513, "IVA de notas de débito emitidas"},
          {509, "Notas de crédito emitidas (cantidad)", count},
          {510, "IVA de notas de crédito emitidas", subtracted},
          {733, "Notas de crédito no del giro (cantidad)", count},
          {734, "IVA de notas de crédito no del giro", subtracted},
          {538, "Total débitos", total}}},
        {"Compras y crédito fiscal",
         {{564, "Compras sin derecho a crédito (cantidad)", count},
          {521, "Compras sin derecho a crédito (neto)"},
          {566, "Importaciones sin derecho a crédito (cantidad)", count},
          {560, "Importaciones sin derecho a crédito (neto)"},
          {584, "Compras exentas (cantidad)", count},
          {562, "Compras exentas (neto)"},
          {519, "Facturas recibidas del giro (cantidad)", count},
          {520, "IVA de facturas recibidas del giro"},
          {761, "Facturas de supermercados (cantidad)", count},
          {762, "IVA de facturas de supermercados"},
          {524, "Facturas de activo fijo (cantidad)", count},
          {525, "IVA de facturas de activo fijo"},
          {527, "Notas de crédito recibidas (cantidad)", count},
          {528, "IVA de notas de crédito recibidas", subtracted},
          {531, "Notas de débito recibidas (cantidad)", count},
          {532, "IVA de notas de débito recibidas"},
          {534, "Declaraciones de ingreso del giro (cantidad)", count},
          {535, "IVA de importaciones del giro"},
          {536, "Declaraciones de ingreso de activo fijo (cantidad)", count},
          {553, "IVA de importaciones de activo fijo"},
          {504, "Remanente del mes anterior (reajustado)"},
          {537, "Total créditos", total}}},
        {"IVA del mes", {{89, "IVA determinado", total}, {77, "Remanente para el mes siguiente", total}}},
        {"Retenciones e impuesto único",
         {{50, "Retención art. 20 N°2"},
          {48, "Impuesto único de segunda categoría"},
          {151, "Retención de honorarios"},
          {153, "Retención a directores"},
          {49, "Retención 3 % préstamo tasa 0 (trabajadores)"},
          {155, "Retención 3 % préstamo tasa 0 (honorarios)"}}},
        {"Pago provisional mensual (PPM)",
         {{30, "Pérdida tributaria (suspende el PPM)", flag},
          {563, "Base imponible del PPM"},
          {115, "Tasa del PPM", rate},
          {68, "Crédito imputable al PPM"},
          {62, "PPM neto determinado"},
          {156, "Aumento 3 % del PPM (préstamo tasa 0)"}}},
        {"Resultado", {{595, "Subtotal impuesto determinado", total}, {91, "Total a pagar dentro del plazo", total}}},
        {nullopt, {{547, "Total determinado", total}}},
    };
}

vector<F29Route> routes() {
    using enum TaxDirection;
    using enum F29Takes;
    return {
        {venta, {30, 33}, "no_giro", 716, 717, tax, 0, 715},
        {venta, {30, 33}, "", 503, 502, tax, +1, 142},
        {venta, {32, 34, 38, 41}, "no_giro", 714, 715, base},
        {venta, {32, 34, 38, 41}, "", 586, 142, base, +1},
        {venta, {35, 39}, "", 110, 111, tax, +1, 142},
        {venta, {48}, "", 758, 759, tax, +1, 142},
        {venta, {55, 56}, "", 512, 513, tax, +1},
        {venta, {60, 61}, "no_giro", 733, 734, tax},
        {venta, {60, 61}, "", 509, 510, tax, -1},
        {venta, {110, 111}, "", 585, 20, base, +1},
        {venta, {112}, "", 585, 20, less_base, -1},
        {compra, {30, 33}, "giro", 519, 520, tax},
        {compra, {30, 33}, "uso_comun", 519, 520, tax},
        {compra, {30, 33}, "supermercado", 761, 762, tax},
        {compra, {30, 33}, "activo_fijo", 524, 525, tax},
        {compra, {30, 33}, "sin_derecho", 564, 521, base},
        {compra, {32, 34}, "", 584, 562, base},
        {compra, {35, 38, 39, 41}, "", 0, 0, nothing},
        {compra, {55, 56}, "", 531, 532, tax},
        {compra, {60, 61}, "", 527, 528, tax},
        {compra, {914}, "activo_fijo", 536, 553, tax},
        {compra, {914}, "sin_derecho", 566, 560, base},
        {compra, {914}, "", 534, 535, tax},
    };
}

map<uint32_t, string> document_types() {
    return {
        {30, "Factura"},
        {32, "Factura exenta"},
        {33, "Factura electrónica"},
        {34, "Factura exenta electrónica"},
        {35, "Boleta"},
        {38, "Boleta exenta"},
        {39, "Boleta electrónica"},
        {41, "Boleta exenta electrónica"},
        {45, "Factura de compra"},
        {46, "Factura de compra electrónica"},
        {48, "Comprobante de pago electrónico"},
        {55, "Nota de débito"},
        {56, "Nota de débito electrónica"},
        {60, "Nota de crédito"},
        {61, "Nota de crédito electrónica"},
        {110, "Factura de exportación"},
        {111, "Nota de débito de exportación"},
        {112, "Nota de crédito de exportación"},
        {914, "Declaración de ingreso (DIN)"},
    };
}

const PageTable form_for_page("F29_FORM", f29_form);

}  // namespace

const F29Form& f29_form() {
    static const F29Form form{sections(), routes(), {48, 151, 49, 155, 50, 153, 156}, document_types(), {60, 61, 112}};
    return form;
}

}  // namespace orvane
