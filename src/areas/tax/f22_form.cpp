#include "areas/tax/f22.hpp"
#include "store/page_table.hpp"

namespace orvane {

const vector<F22Code>& f22_codes() {
    constexpr int income = +1, expense = -1;
    static const vector<F22Code> codes = {
        {1400, "Ingresos del giro percibidos", income},
        {1817, "Ingresos devengados en años anteriores y percibidos en el año", income},
        {1401, "Rentas de fuente extranjera percibidas", income},
        {1587, "Ingresos de operaciones con empresas relacionadas del art. 14 A", income},
        {1588, "Otros ingresos percibidos o devengados", income},
        {1402, "Ingresos por intereses y reajustes", income},
        {1403, "Mayor valor percibido por rescate o enajenación de inversiones", income},
        {1410, "Total de ingresos anuales"},
        {1406, "Existencias al ingresar al régimen", expense},
        {1409, "Existencias, insumos y servicios del negocio, pagados", expense},
        {1818, "Existencias, insumos y servicios adeudados en años anteriores y pagados en el año", expense},
        {1411, "Remuneraciones pagadas", expense},
        {1412, "Honorarios pagados", expense},
        {1413, "Adquisición de bienes del activo fijo, pagados", expense},
        {1415, "Arriendos pagados", expense},
        {1419, "Intereses y reajustes pagados por préstamos", expense},
        {1422, "Partidas del art. 21 inc. 1° (impuestos, multas e intereses fiscales)", expense},
        {1424, "Otros gastos deducibles", expense},
        {1425, "Gastos de operaciones con empresas relacionadas del art. 14 A", expense},
        {1426, "Pérdida tributaria de años anteriores", expense},
        {1430, "Total de egresos anuales"},
        {1431, "Partidas del art. 21 inc. 1° (se agregan)"},
        {1729, "Base imponible antes del incentivo al ahorro"},
        {1432, "Incentivo al ahorro (art. 14 letra E)"},
        {1440, "Base imponible afecta a impuesto de primera categoría (o pérdida)"},
        {18, "Base imponible de primera categoría (línea 54)"},
        {19, "Rebajas al impuesto"},
        {20, "Impuesto de primera categoría"},
        {36, "Pagos provisionales mensuales reajustados"},
        {305, "Resultado de la liquidación anual"},
        {90, "Impuesto a pagar"},
        {85, "Saldo a favor"},
        {1445, "Capital propio tributario simplificado inicial"},
        {1705, "Base imponible afecta a impuesto de primera categoría"},
        {1726, "Retiros o dividendos percibidos en el año"},
        {1479, "Retiros o dividendos repartidos en el año"},
        {1708, "Partidas del art. 21 inc. 1°"},
        {1379, "Crédito por impuestos pagados en el exterior imputable a impuestos finales"},
        {1710, "Incentivo al ahorro (se suma de vuelta)"},
        {1545, "Capital propio tributario simplificado final"},
        {1703, "CPTS final"},
        {1704, "Retiros o dividendos repartidos en el año"},
        {1720, "Subtotal"},
        {1493, "Saldo del registro REX al término del año"},
        {1494, "Capital aportado histórico"},
        {1500, "Rentas afectas a impuestos finales (RAI) del año"},
        {1451, "RAI: remanente del año anterior"},
        {1459, "RAI: reverso del remanente"},
        {1463, "RAI: aumentos del año"},
        {1475, "RAI: retiros imputados"},
        {1484, "RAI: remanente para el año siguiente"},
        {1454, "REX: remanente del año anterior"},
        {1470, "REX: aumentos del año"},
        {1487, "REX: remanente para el año siguiente"},
    };
    return codes;
}

const PageTable f22_codes_for_page("F22_CODES", f22_codes);

const F22Code& f22_code(uint32_t code) {
    static const F22Code unknown{};
    auto known = std::ranges::find(f22_codes(), code, &F22Code::code);
    return known == f22_codes().end() ? unknown : *known;
}

}  // namespace orvane
